/*
 * Maps a tree of keys with named, tagged entries onto the sections and lines of an INI file, and
 * back, so that text which such a line can't hold survives too. Reading, writing and deleting turn
 * the key into a section with SectionOf, then FindLine tells which of two spellings, plain or
 * escaped, the value has there. Write picks the spelling from the text itself and removes a line
 * found under the other one. Keys have no record of their own: the questions about them are
 * answered from the section names.
 */
#include "core/settings/SettingsFile.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/Files.h"

#include <QRegularExpression>
#include <QSet>

#include <cerrno>

namespace {

const QString nameless = "@";
const QString escapedTag = "esc:";

// Blanks matter at the ends, ";" and "[" at the start; elsewhere they stay readable. "a=b" becomes
// "a%3Db". The percent sign is encoded too, or Unescape couldn't tell it from a code. A text that
// is just "@" becomes "%40", as the bare sign stands for the nameless value.
QString Escape(const QString& text)
{
    if (text == nameless)
        return "%40";
    QString escaped;
    for (qsizetype i = 0; i < text.size(); i++) {
        const QChar character = text[i];
        const bool first = i == 0, last = i + 1 == text.size();
        if (character < u' ' || character == u'%' || character == u'=' || (character == u' ' && (first || last))
            || (first && (character == u';' || character == u'[')))
            escaped += QString::asprintf("%%%02X", character.unicode());
        else
            escaped += character;
    }
    return escaped;
}

QString Unescape(const QString& text)
{
    QString plain;
    for (qsizetype i = 0; i < text.size(); i++) {
        bool isCode = false;
        // A percent sign without a hex number after it is kept, so "50%" stays "50%".
        const uint code = text[i] == u'%' ? QStringView(text).mid(i + 1, 2).toUInt(&isCode, 16) : 0;
        plain += isCode ? QChar(char16_t(code)) : text[i];
        if (isCode)
            i += 2;
    }
    return plain;
}

bool SurvivesInALine(const QString& text)
{
    return TrimBlanks(text).size() == text.size() && !text.contains(u'\n') && !text.contains(u'\r');
}

bool FitsInALine(const QString& name, const QString& entry)
{
    // "[a" with the entry "str:b]" would make the line "[a=str:b]", which looks like a section. Of
    // names with a percent sign, "a%3Db" doesn't fit, because it is what Escape makes of "a=b";
    // "50%" does, as Escape would make it "50%25".
    return SurvivesInALine(name) && SurvivesInALine(entry) && !name.contains(u'=') && !name.startsWith(u';')
        && !(name.startsWith(u'[') && entry.endsWith(u']'))
        && name != nameless
        // A name that looks escaped would be taken for the one that it stands for.
        && !(name.contains(u'%') && Escape(Unescape(name)).compare(name, Qt::CaseInsensitive) == 0);
}

// A value as its section holds it.
struct TLine {
    QString Name, Entry;
};

// The plain spelling is tried first, except for a value really named "@", whose plain line belongs
// to the nameless one. An escaped line counts only with the "esc:" tag, and an empty entry counts
// as no value.
std::optional<TLine> FindLine(const TIniFile& ini, const QString& section, const QString& name)
{
    const QString plain = name.isEmpty() ? nameless : name;
    QString entry = ini.ReadString(section, plain);
    if (name != nameless && !entry.isEmpty() && !entry.startsWith(escapedTag))
        return TLine { plain, entry };
    const QString escaped = Escape(name);
    if (escaped != plain)
        entry = ini.ReadString(section, escaped);
    return entry.startsWith(escapedTag) ? std::optional(TLine { escaped, entry }) : std::nullopt;
}

} // namespace

QString SectionOf(const QString& key) { return SurvivesInALine(key) ? key : escapedTag + Escape(key); }

QString KeyOfSection(const QString& section)
{
    return section.startsWith(escapedTag) ? Unescape(section.sliced(escapedTag.size())) : section;
}

TSettingsFile::TSettingsFile(const QString& fileName)
    : ini(fileName, true)
{
    // errno has to be used right after the failed loading, before another call changes it.
    if (ini.IsEmpty() && !ini.LoadValues())
        problem = fileName + ": " + qt_error_string(errno);
}

// "Width=int:-12" is kept, "Width=int:12x" is dropped. Stray lines are asked about before
// SetStrings puts in new content, and they count as damage even when each listed line is sound.
bool TSettingsFile::DropDamage()
{
    static const QRegularExpression sound("^(|\\[.*\\]|[^=]*=(str:[^\\x00]*|int:-?\\d+|bin:[0-9A-Fa-f]*|esc:.*))$");
    QStringList lines = ini.GetStrings();
    const bool hadStrayLines = ini.HasStrayLines();
    const auto isDamaged = [](const QString& line) { // names that aren't UTF-8 are no text to an expression
        return !sound.match(QString::fromLatin1(line.toLatin1())).hasMatch();
    };
    if (lines.removeIf(isDamaged) == 0)
        return hadStrayLines;
    ini.SetStrings(lines);
    return true;
}

std::optional<QString> TSettingsFile::Read(const QString& key, const QString& name) const
{
    const auto line = FindLine(ini, SectionOf(key), name);
    if (!line)
        return {};
    return line->Entry.startsWith(escapedTag) ? Unescape(line->Entry.sliced(escapedTag.size())) : line->Entry;
}

void TSettingsFile::Write(const QString& key, const QString& name, const QString& entry)
{
    const QString section = SectionOf(key);
    const bool fits = name.isEmpty() ? SurvivesInALine(entry) : FitsInALine(name, entry);
    // The name "a=b" with the entry "str:1" gives the line "a%3Db=esc:str:1".
    const QString line = !fits ? Escape(name) : name.isEmpty() ? nameless : name;
    const auto old = FindLine(ini, section, name);
    // The same value can change its spelling: "50%" fits with a short text but becomes "50%25"
    // once the text has a line break. A plain line left behind would be found first and hide the
    // new entry.
    if (old && old->Name != line)
        ini.DeleteKey(section, old->Name);
    ini.WriteString(section, line, fits ? entry : escapedTag + Escape(entry));
}

bool TSettingsFile::Delete(const QString& key, const QString& name)
{
    const QString section = SectionOf(key);
    const auto line = FindLine(ini, section, name);
    if (line)
        ini.DeleteKey(section, line->Name);
    if (line && !ini.SectionExists(section))
        ini.EraseSection(section);
    return line.has_value();
}

QStringList TSettingsFile::ValueNames(const QString& key) const
{
    const QString section = SectionOf(key);
    QStringList names = ini.ReadSection(section);
    const QStringList entries = ini.ReadSectionValues(section);
    // Names and entries run in parallel. The tag decides whether a name is decoded: "%41=str:1" is
    // a value really named "%41".
    for (qsizetype i = 0; i < names.size(); i++) {
        if (entries[i].startsWith(escapedTag))
            names[i] = Unescape(names[i]);
        else if (names[i] == nameless)
            names[i].clear();
    }
    names.removeAll(QString());
    return names;
}

bool TSettingsFile::KeyExists(const QString& key) const
{
    const QStringList keys = Keys();
    return std::any_of(keys.begin(), keys.end(), [&](const QString& each) { return IsSameOrBelow(each, key); });
}

void TSettingsFile::DeleteKey(const QString& key)
{
    for (const QString& section : ini.ReadSections()) {
        if (IsSameOrBelow(KeyOfSection(section), key))
            ini.EraseSection(section);
    }
}

QStringList TSettingsFile::KeyNames(const QString& key) const
{
    QStringList names;
    QSet<QString> known;
    for (const QString& each : Keys()) {
        // The key itself is skipped by its size, which also keeps the slice below within the text.
        // For "\A", the path "\A\B\C" gives "B"; of spellings that differ in case, the first is
        // kept.
        if (each.size() == key.size() || !IsSameOrBelow(each, key))
            continue;
        const QString name = each.sliced(key.size() + 1).section(u'\\', 0, 0);
        if (!known.contains(name.toCaseFolded()))
            names += name;
        known.insert(name.toCaseFolded());
    }
    return names;
}

QStringList TSettingsFile::Keys() const
{
    QStringList keys;
    for (const QString& section : ini.ReadSections()) {
        if (ini.SectionExists(section))
            keys += KeyOfSection(section);
    }
    return keys;
}

bool IsSameOrBelow(const QString& key, const QString& parent)
{
    // The backslash keeps "\A\Bc" from passing as a key below "\A\B".
    return key.startsWith(parent, Qt::CaseInsensitive) && (key.size() == parent.size() || key[parent.size()] == u'\\');
}
