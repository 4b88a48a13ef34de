#include "engine/BookmarkFile.h"

#include "core/settings/SettingsFile.h"

#include <algorithm>

bool TBookmarkFile::Load(const QString& path)
{
    Clear();
    TIniFile stored(path, true);
    if (stored.IsEmpty() && !stored.LoadValues())
        return false;
    TLines* lines = nullptr;
    for (const QString& line : stored.GetStrings()) {
        if (line.startsWith(u'[')) // the marks under a damaged name are nobody's
            lines = line.endsWith(u']') ? &Section(KeyOfSection(line.sliced(1).chopped(1))) : nullptr;
        else if (const qsizetype equals = line.indexOf(u'='); lines && equals > 0)
            (*lines)[line.first(equals)] = line.sliced(equals + 1);
    }
    std::erase_if(sections, [](const TSection& each) { return each.File.isEmpty() || each.Lines.empty(); });
    return true;
}

bool TBookmarkFile::Save(const QString& path) const
{
    QStringList text;
    for (const TSection& section : sections) {
        text += '[' + SectionOf(section.File) + ']';
        for (const auto& [key, value] : section.Lines)
            text += key + '=' + value;
    }
    TIniFile stored(path);
    stored.SetStrings(text);
    return stored.UpdateFile();
}

QStringList TBookmarkFile::Files() const
{
    QStringList files;
    for (const TSection& section : sections)
        files += section.File;
    return files;
}

TBookmarkFile::TLines TBookmarkFile::LinesOf(const QString& file) const
{
    const auto found = std::ranges::find(sections, file, &TSection::File);
    return found == sections.end() ? TLines() : found->Lines;
}

TBookmarkFile::TLines& TBookmarkFile::Section(const QString& file)
{
    const auto found = std::ranges::find(sections, file, &TSection::File);
    return (found == sections.end() ? sections.emplace_back(TSection { file, {} }) : *found).Lines;
}

void TBookmarkFile::MakeYoungest(const QString& file)
{
    std::ranges::stable_partition(sections, [&](const TSection& each) { return each.File != file; });
}

void TBookmarkFile::Erase(const QString& file, const QString& key)
{
    TLines& lines = Section(file);
    lines.erase(key);
    if (lines.empty())
        Erase(file);
}

void TBookmarkFile::Erase(const QString& file)
{
    std::erase_if(sections, [&](const TSection& each) { return each.File == file; });
}
