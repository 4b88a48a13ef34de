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
        if (!TTranslator::IsBuiltIn())
            return {};
        const QString translated = QTranslator::translate(context, text, meaning, count);
        const bool isMissing = translated.isEmpty() && !qstrcmp(text, "Folder"); // what a file dialog calls each folder
        return isMissing ? "폴더" : translated;
    }
};

} // namespace

void TranslateToolkit()
{
    auto* texts = new TToolkitTexts(qApp);
    if (texts->load("qtbase_ko", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(texts);
}
