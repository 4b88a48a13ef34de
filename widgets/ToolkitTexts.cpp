#include "widgets/ToolkitTexts.h"

#include "widgets/Translator.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QTranslator>

namespace {

// It asks for the language with each text, so it can stay when a person chooses another one.
class TToolkitTexts : public QTranslator {
public:
    using QTranslator::QTranslator;

    QString translate(const char* context, const char* text, const char* meaning, int count) const override
    {
        return TTranslator::IsBuiltIn() ? QTranslator::translate(context, text, meaning, count) : QString();
    }
};

} // namespace

void TranslateToolkit()
{
    auto* texts = new TToolkitTexts(qApp);
    if (texts->load("qtbase_ko", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(texts);
}
