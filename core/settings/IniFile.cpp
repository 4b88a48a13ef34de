#include "core/settings/IniFile.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "platform/text/Files.h"

#include <algorithm>
#include <cerrno>

namespace {

char16_t Folded(QChar character)
{
    const char16_t unit = character.unicode();
    if (unit < 128)
        return unit >= 'A' && unit <= 'Z' ? char16_t(unit + 32) : unit;
    return character.toCaseFolded().unicode();
}

// With \n, \r or both at its end.
template <typename TTake> void ForEachLine(QStringView text, TTake take)
{
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] != u'\n' && text[i] != u'\r')
            continue;
        take(text.sliced(start, i - start));
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            i++;
        start = i + 1;
    }
    if (start < text.size())
        take(text.sliced(start));
}

// No narrow text is full of zeros: that is a wide one whose mark is damaged or missing.
QString TextOfIniFile(const QByteArray& bytes)
{
    const bool hasMark = bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF");
    qsizetype wideLetters = 0;
    for (qsizetype i = 0; !hasMark && i + 1 < bytes.size(); i += 2)
        wideLetters += bytes[i] != 0 && bytes[i + 1] == 0;
    if (wideLetters <= bytes.size() / 8)
        return TextFromFile(bytes);
    const bool beginsWithText = bytes[1] == 0;
    return TextFromFile("\xFF\xFE" + bytes.sliced(beginsWithText ? 0 : 2));
}

QString WithoutLineBreaks(QString value)
{
    if (value.contains(u'\n') || value.contains(u'\r'))
        value.replace("\r\n", " ").replace(u'\n', u' ').replace(u'\r', u' ');
    return value;
}

} // namespace

TIniFile::TIniFile(const QString& fileName, bool trimValues)
    : fileName(fileName)
    , trimValues(trimValues)
{
    LoadValues();
}

QString TIniFile::ReadString(QStringView section, QStringView ident, const QString& standard) const
{
    const TLine* line = Find(section, ident);
    return line ? line->Value : standard;
}

int TIniFile::ReadInteger(QStringView section, QStringView ident, int standard) const
{
    return ParseInteger(ReadString(section, ident)).value_or(standard);
}

bool TIniFile::ReadBool(QStringView section, QStringView ident, bool standard) const
{
    return ReadInteger(section, ident, standard) != 0;
}

double TIniFile::ReadFloat(QStringView section, QStringView ident, double standard) const
{
    QString text = ReadString(section, ident);
    if (!text.contains(u'.'))
        text.replace(u',', u'.'); // as countries with a decimal comma write it
    bool ok = false;
    const double value = text.toDouble(&ok);
    return ok ? value : standard;
}

QByteArray TIniFile::ReadBinary(QStringView section, QStringView ident) const
{
    return BytesFromHex(ReadString(section, ident));
}

void TIniFile::WriteString(QStringView section, QStringView ident, const QString& value)
{
    const auto found = index.find(section);
    TSection& target = found == index.end() ? AddSection(section.toString()) : sections[found->second];
    const auto line = target.Index.find(ident);
    if (line == target.Index.end())
        target.Add(ident.toString(), value, true);
    else
        target.Lines[line->second].Value = value;
}

void TIniFile::WriteInteger(QStringView section, QStringView ident, int value)
{
    WriteString(section, ident, QString::number(value));
}

void TIniFile::WriteBool(QStringView section, QStringView ident, bool value) { WriteInteger(section, ident, value); }

void TIniFile::WriteFloat(QStringView section, QStringView ident, double value)
{
    WriteString(section, ident, QString::number(value, 'g', 15));
}

void TIniFile::WriteBinary(QStringView section, QStringView ident, QByteArrayView value)
{
    WriteString(section, ident, HexFromBytes(value));
}

bool TIniFile::SectionExists(QStringView section) const
{
    const TSection* found = Find(section);
    return found && !found->Lines.empty();
}

bool TIniFile::ValueExists(QStringView section, QStringView ident) const { return Find(section, ident); }

QStringList TIniFile::ReadSections() const
{
    QStringList names;
    for (const TSection& section : sections)
        names += section.Name;
    return names;
}

QStringList TIniFile::ReadSection(QStringView section) const
{
    QStringList names;
    if (const TSection* found = Find(section)) {
        for (const TLine& line : found->Lines)
            names += line.Name;
    }
    return names;
}

QStringList TIniFile::ReadSectionValues(QStringView section) const
{
    QStringList values;
    if (const TSection* found = Find(section)) {
        for (const TLine& line : found->Lines)
            values += line.HasValue ? line.Value : QString();
    }
    return values;
}

void TIniFile::EraseSection(QStringView section)
{
    if (!index.contains(section))
        return;
    std::erase_if(sections, [&](const TSection& each) { return TFoldedEqual()(each.Name, section); });
    index.clear();
    for (size_t i = 0; i < sections.size(); i++)
        index[sections[i].Name] = i;
}

void TIniFile::DeleteKey(QStringView section, QStringView ident)
{
    const auto found = index.find(section);
    if (found == index.end() || !sections[found->second].Index.contains(ident))
        return;
    TSection& target = sections[found->second];
    std::vector<TLine> old;
    old.swap(target.Lines);
    target.Index.clear();
    for (const TLine& line : old) {
        if (!line.HasValue || !TFoldedEqual()(line.Name, ident))
            target.Add(line.Name, line.Value, line.HasValue);
    }
}

void TIniFile::Clear()
{
    sections.clear();
    index.clear();
}

QStringList TIniFile::GetStrings() const
{
    QStringList lines;
    for (const TSection& section : sections) {
        lines += '[' + section.Name + ']';
        for (const TLine& line : section.Lines)
            lines += line.HasValue ? line.Name + '=' + WithoutLineBreaks(line.Value) : line.Value;
        lines += QString();
    }
    return lines;
}

void TIniFile::SetStrings(const QStringList& lines)
{
    Clear();
    for (const QString& line : lines)
        AddLine(line);
}

void TIniFile::AddLine(QStringView line)
{
    const QStringView trimmed = TrimBlanks(line);
    if (trimmed.isEmpty() || trimmed.startsWith(u';'))
        return;
    if (trimmed.startsWith(u'[') && trimmed.endsWith(u']')) {
        AddSection(TrimBlanks(trimmed.sliced(1).chopped(1)).toString());
        return;
    }
    if (sections.empty()) {
        hasStrayLines = true;
        return;
    }
    const QStringView text = trimValues ? trimmed : line;
    const qsizetype equals = text.indexOf(u'=');
    if (equals < 0) {
        sections.back().Add({}, text.toString(), false);
        return;
    }
    const QStringView value = text.sliced(equals + 1);
    sections.back().Add(
        TrimBlanks(text.first(equals)).toString(), (trimValues ? TrimBlanks(value) : value).toString(), true);
}

bool TIniFile::LoadValues()
{
    Clear();
    if (fileName.isEmpty())
        return true;
    const auto bytes = ReadFile(fileName);
    if (bytes)
        ForEachLine(TextOfIniFile(*bytes), [this](QStringView line) { AddLine(line); });
    return bytes || errno == ENOENT;
}

bool TIniFile::UpdateFile(QString* error) const
{
    QString text(QChar(0xFEFF));
    for (const QString& line : GetStrings())
        text += line + "\r\n";
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); i++) {
        bytes[2 * i] = char(text[i].cell());
        bytes[2 * i + 1] = char(text[i].row());
    }
    return WriteFile(fileName, bytes, error);
}

size_t TIniFile::TFoldedHash::operator()(QStringView name) const
{
    uint64_t hash = 0xCBF29CE484222325; // FNV-1a
    for (const QChar character : name)
        hash = (hash ^ Folded(character)) * 0x100000001B3;
    return hash;
}

bool TIniFile::TFoldedEqual::operator()(QStringView first, QStringView second) const
{
    return std::equal(first.begin(), first.end(), second.begin(), second.end(),
        [](QChar one, QChar other) { return one == other || Folded(one) == Folded(other); });
}

void TIniFile::TSection::Add(const QString& name, const QString& value, bool hasValue)
{
    if (hasValue)
        Index[name] = Lines.size();
    Lines.push_back({ name, value, hasValue });
}

const TIniFile::TSection* TIniFile::Find(QStringView section) const
{
    const auto found = index.find(section);
    return found == index.end() ? nullptr : &sections[found->second];
}

const TIniFile::TLine* TIniFile::Find(QStringView section, QStringView ident) const
{
    const TSection* found = Find(section);
    if (!found)
        return nullptr;
    const auto line = found->Index.find(ident);
    return line == found->Index.end() ? nullptr : &found->Lines[line->second];
}

TIniFile::TSection& TIniFile::AddSection(const QString& name)
{
    index[name] = sections.size();
    return sections.emplace_back(TSection { name, {}, {} });
}

QByteArray BytesFromHex(QStringView text)
{
    QByteArray bytes;
    bytes.reserve(text.size() / 2);
    for (qsizetype i = 0; i + 1 < text.size(); i += 2) {
        const int high = QByteArrayView("0123456789ABCDEF").indexOf(char(text[i].toUpper().toLatin1()));
        const int low = QByteArrayView("0123456789ABCDEF").indexOf(char(text[i + 1].toUpper().toLatin1()));
        bytes += char(high < 0 || low < 0 ? 0 : high * 16 + low);
    }
    return bytes;
}

QString HexFromBytes(QByteArrayView bytes) { return QString::fromLatin1(bytes.toByteArray().toHex().toUpper()); }
