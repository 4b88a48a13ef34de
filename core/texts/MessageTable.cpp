#include "core/texts/MessageTable.h"

#include "core/settings/MemWideIniFile.h"
#include "core/texts/CharacterSets.h"
#include "core/texts/SharedTexts.h"
#include "platform/text/CodePage.h"

#include <QHash>
#include <QReadWriteLock>

namespace {

// What language files said so far, by folded key. Written on the interface thread, read on any.
QHash<QString, QString> translations;
QReadWriteLock translationsLock;

TLanguageFonts fonts;

constexpr QStringView messages = u"InternalMessage";

void TakeMessage(const TMemWideIniFile& file, const QString& key)
{
    const QString text = file.ReadString(messages, key).replace("#13", "\n");
    QWriteLocker locker(&translationsLock);
    translations.insert(key.toCaseFolded(), text);
}

} // namespace

QString TMessage::Key() const
{
    const QString name = QString::fromLatin1(key);
    return index < 0 ? name : name + QString::number(index);
}

QString TMessage::Text() const
{
    QReadLocker locker(&translationsLock);
    const auto found = translations.constFind(Key().toCaseFolded());
    return found == translations.constEnd() ? QString::fromUtf8(standard) : *found;
}

const TLanguageFonts& LanguageFonts() { return fonts; }

void LoadLanguageMessages(const TMemWideIniFile& file)
{
    fonts.GlobalFontSize = file.ReadInteger(u"Info", u"GlobalFontSize", 0);
    fonts.GlobalFontName = file.ReadString(u"Info", u"GlobalFontName");
    fonts.DefaultCharSet = file.ReadInteger(messages, u"DefaultCharSet", fonts.DefaultCharSet);

    // 0 is no code page, so it stands for "not said".
    const int number = file.ReadInteger(messages, u"DefaultCodePage", 0);
    const QByteArray codePage = number < 0 ? CodePageOfLocale() : CodePageByNumber(number);
    if (!codePage.isEmpty())
        SetProcessCodePage(codePage);

    for (const QString& key : file.ReadSection(messages)) {
        if (!key.isEmpty())
            TakeMessage(file, key);
    }
}

void ForgetLanguageMessages()
{
    fonts = {};
    QWriteLocker locker(&translationsLock);
    translations.clear();
}

void LoadUrlOverrides(const TMemWideIniFile& file)
{
    for (const TMessage& address :
        { Texts::AutoUpdateVerUrl2, Texts::AutoUpdateHomeUrl, Texts::VTLHelpUrl, Texts::OnlineCodecSearchUrl }) {
        if (file.ValueExists(messages, address.Key()))
            TakeMessage(file, address.Key());
    }
}
