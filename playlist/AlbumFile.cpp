#include "playlist/AlbumFile.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/AlbumStore.h"
#include "playlist/PlayListReader.h"

#include <QSet>

std::optional<TEntryList> ReadAlbumFile(const QString& name, const TPlayListSettings& settings)
{
    constexpr int largestEmptyList = 200; // bytes
    TEntryList entries;
    const auto file = LookAt(name);
    if (!file)
        return errno == ENOENT && !IsDiskAway(name) ? std::optional(std::move(entries)) : std::nullopt;
    RemoveUnfinished(name);
    std::optional<TListContent> content = ReadListFile(name);
    if (!content) {
        content = { settings.ReadList(name) }; // an archive, perhaps
        if (content->Entries.empty())
            return {};
    }
    if (content->Entries.empty() && file->Size > largestEmptyList)
        return {};
    entries.Insert(0, std::move(content->Entries), false);
    entries.Focus(content->CurrentIndex);
    entries.Select({ content->CurrentIndex });
    return entries;
}

bool KeepsWhatPlayed(const QString& file)
{
    const QString extension = ExtensionOfFile(file).toLower();
    return extension == u".vpl"
        || (extension == u".pls" && ReadFile(file).value_or(QByteArray()).contains("\nPlayed")); // written here
}

bool IsDiskAway(const QString& file)
{
    const QString folder = FolderOfFile(file);
    return folder != PlayListFolder() && ListFolder(folder).empty();
}

bool AddUnlisted(std::vector<TPlayListEntry>& entries, const QString& file)
{
    std::optional<TListContent> content = ReadListFile(file);
    if (!content)
        return false;
    QSet<QString> listed;
    for (const TPlayListEntry& entry : entries)
        listed += entry.StoredName();
    for (TPlayListEntry& entry : content->Entries) {
        entry.WasFocused = false;
        if (!listed.contains(entry.FileName))
            entries.push_back(std::move(entry));
    }
    return true;
}

bool MarkPlayed(std::vector<TPlayListEntry>& entries, const QString& file)
{
    std::optional<TListContent> content = ReadListFile(file);
    if (!content)
        return false;
    TEntryList theirs, played;
    theirs.Insert(0, std::move(content->Entries), false);
    played.Insert(0, entries, false);
    played.Focus(RowThatWasFocused(entries));
    theirs.TakeOver(played);
    entries = theirs.Copy();
    return true;
}

TFileSighting::TFileSighting(const QString& file)
    : File(file)
{
}

void TFileSighting::Note()
{
    const FileEntry now = LookAt(File).value_or(FileEntry());
    stamp.emplace(now.Size, now.Modified);
}

bool TFileSighting::IsOutdated() const
{
    const auto now = LookAt(File);
    return stamp && now && *stamp != std::pair(now->Size, now->Modified);
}
