/*
 * Keeps the texts and font settings that language files supply and hands them out under one lock.
 * The loaders fill the table through TakeMessage; TMessage::Text looks in it on each call and
 * falls back to the built-in text. Web addresses share the table, but come in only through
 * LoadUrlOverrides.
 */
#include "core/texts/MessageTable.h"

#include "core/settings/IniFile.h"
#include "core/texts/CharacterSets.h"
#include "core/texts/SharedTexts.h"
#include "platform/text/CodePage.h"

#include <QHash>
#include <QReadWriteLock>

namespace {

// What language files said so far; the texts by folded key. Written on the interface thread, read on any.
QReadWriteLock translationsLock;
QHash<QString, QString> translations;
TLanguageFonts fonts;

constexpr QStringView messages = u"InternalMessage";

// Reads the file before it takes the lock, so readers wait only for the insertion. The key is
// folded here and in Text alike; otherwise a different case of letters would miss.
void TakeMessage(const TIniFile& file, const QString& key)
{
    const QString text = file.ReadString(messages, key).replace("#13", "\n");
    QWriteLocker locker(&translationsLock);
    translations.insert(key.toCaseFolded(), text);
}

// One list for both loaders: LoadLanguageMessages skips these keys, LoadUrlOverrides takes nothing
// else.
QStringList AddressKeys()
{
    return { Texts::AutoUpdateVerUrl2.Key(), Texts::AutoUpdateHomeUrl.Key(), Texts::VTLHelpUrl.Key(),
        Texts::OnlineCodecSearchUrl.Key() };
}

} // namespace

QString TMessage::Key() const
{
    const QString name = QString::fromLatin1(key);
    // A key "Name" with index 3 is "Name3"; -1 marks a text outside an array.
    return index < 0 ? name : name + QString::number(index);
}

QString TMessage::Text() const
{
    QReadLocker locker(&translationsLock);
    const auto found = translations.constFind(Key().toCaseFolded());
    return found == translations.constEnd() ? QString::fromUtf8(standard) : *found;
}

TLanguageFonts LanguageFonts()
{
    QReadLocker locker(&translationsLock);
    return fonts;
}

void LoadLanguageMessages(const TIniFile& file)
{
    // Changes a copy and stores it in one step, so no reader sees half of the new settings.
    // LanguageFonts locks for itself, so it can't be called under the write lock.
    TLanguageFonts said = LanguageFonts();
    said.GlobalFontSize = file.ReadInteger(u"Info", u"GlobalFontSize", 0);
    said.GlobalFontName = file.ReadString(u"Info", u"GlobalFontName");
    said.DefaultCharSet = file.ReadInteger(messages, u"DefaultCharSet", said.DefaultCharSet);
    {
        QWriteLocker locker(&translationsLock);
        fonts = said;
    }

    // 0 is no code page, so it stands for "not said".
    const int number = file.ReadInteger(messages, u"DefaultCodePage", 0);
    // A negative number asks for the code page of the system's locale.
    const QByteArray codePage = number < 0 ? CodePageOfLocale() : CodePageByNumber(number);
    if (!codePage.isEmpty())
        SetProcessCodePage(codePage);

    const QStringList addresses = AddressKeys(); // a translation, perhaps a stranger's, brings only words
    for (const QString& key : file.ReadSection(messages)) {
        if (!key.isEmpty() && !addresses.contains(key, Qt::CaseInsensitive))
            TakeMessage(file, key);
    }
}

// Drops the web addresses too, so LoadUrlOverrides has to be called again afterwards. The code
// page of the process stays as it was set.
void ForgetLanguageMessages()
{
    QWriteLocker locker(&translationsLock);
    fonts = {};
    translations.clear();
}

void LoadUrlOverrides(const TIniFile& file)
{
    for (const QString& key : AddressKeys()) {
        if (file.ValueExists(messages, key))
            TakeMessage(file, key);
    }
}
