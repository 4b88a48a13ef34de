#include "engine/OpenRoutes.h"

#include "engine/EngineHost.h"
#include "engine/OpenJob.h"
#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/discs/DvdOpening.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/FolderNames.h"
#include "playlist/Albums.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

#include <QScopeGuard>
#include <QTimer>

constexpr TMessage photosLeftOutMsg { "PhotosLeftOutMsg", "목록에 넣지 않은 사진: %d장" };

void ResetToDefaultAlbum(TPlayer& player)
{
    player.Albums ? player.Albums->ResetToDefaultAlbum() : player.PlayList->Clear();
}

// The song of a CUE sheet that is heard at this place of its file. Without a name: none of them is in the list.
static TOpenRequest ListedSong(const TPlayList& list, const QString& file, Time position)
{
    constexpr Time rounding = 2 * TOpening::StoredUnit;
    TOpenRequest found;
    Time begins = -1;
    for (int i = 0; i < list.Count(); i++) {
        TOpenRequest song;
        song.FileName = list.GetEntryFileName(i);
        if (!song.FileName.startsWith(u'<') || !song.FileName.endsWith(file))
            continue;
        SplitRange(song);
        const bool isOver = song.RangeEnd > 0 && position >= song.RangeEnd;
        if (song.FileName == file && song.RangeStart > begins && song.RangeStart <= position + rounding && !isOver) {
            begins = song.RangeStart;
            found.FileName = list.GetEntryFileName(i);
            found.Start = std::max<Time>(position - begins, 0);
        }
    }
    return found;
}

// A stored album names what it was found behind. And "next" at its end has gone on with a neighbour of its last file,
// which isn't stored there: it comes back. A neighbour's own name is that of its file.
static QString StoredLast(TPlayer& player, const QString& name, const QString& ownName)
{
    TPlayList& list = *player.PlayList;
    for (int row = 0; !ownName.isEmpty() && row < list.Count(); row++) {
        if (AddressWithoutPassword(list.GetEntryFileName(row)) == ownName)
            return list.GetEntryFileName(row);
    }
    const QString last = list.GetEntryFileName(list.Count() - 1);
    const bool isStored = player.Albums && !player.Albums->Album().IsDefault();
    if (!isStored || ownName != name || !name.startsWith(u'/') || FolderOfFile(name) != FolderOfFile(last))
        return {};
    return list.GetEntryFileName(list.AddEntry({ .FileName = name, .CameAlong = true }));
}

bool PlayLastFile(TPlayer& player)
{
    const TSettingsKey identity = player.Settings->OpenIdentity();
    if (const QString disc = identity.ReadString("LastDisc"); !disc.isEmpty()) {
        if (disc == AnyDvd || player.PlayList->IndexOfFile(disc) >= 0) // that of a drive never takes the list's place
            player.Opening->PlayEntry(disc);
        else
            player.Queue->Open({ .Names = { disc } });
        return true;
    }
    const QString name = identity.ReadString("LastFileName");
    const Time position = identity.ReadInteger("LastPosition") * TOpening::StoredUnit;
    if (name.isEmpty())
        return false;
    if (player.PlayList->IndexOfFile(name) >= 0)
        player.Opening->PlayEntry(name, position);
    else if (const TOpenRequest song = ListedSong(*player.PlayList, name, position); !song.FileName.isEmpty())
        player.Opening->PlayEntry(song.FileName, song.Start);
    else if (const QString stored = StoredLast(player, name, identity.ReadString("LastOwnName")); !stored.isEmpty())
        player.Opening->PlayEntry(stored, position);
    else
        player.Queue->Open({ .Names = { name }, .Start = position });
    return true;
}

void SayIfItTakesLong(TPlayer& player, std::function<bool()> isWaiting)
{
    constexpr int aMoment = 700; // ms
    QTimer::singleShot(aMoment, [&player, isWaiting = std::move(isWaiting)] {
        if (!isWaiting() || player.Now.IsOpening)
            return;
        if (player.Playback->Graph())
            player.Host->ShowMessage(startPlay);
        else
            player.Host->ShowTitle(startPlay);
    });
}

void SayPhotosLeftOut(IEngineHost& host, int count)
{
    if (count > 0)
        host.ShowMessage(photosLeftOutMsg.With(count));
}

void OpenFolder(TPlayer& player, const QString& folder, bool withSubfolders, TFolderUse use)
{
    TPlayList& list = *player.PlayList;
    const auto entries = std::make_shared<std::vector<TPlayListEntry>>();
    const auto problem = std::make_shared<QString>();
    const auto leftOut = std::make_shared<int>();
    const QString musicTypes = player.Opening->FileTypes.Audio.Extensions;
    list.InBackground(
        [entries, problem, leftOut, folder, withSubfolders, musicTypes, lists = list.Settings()] {
            *entries = withSubfolders ? FolderTree(folder, lists) : FolderFiles(folder, lists);
            *leftOut = PhotosLeftOut(folder, *entries, musicTypes);
            if (entries->empty())
                *problem = WhyNothingPlaysIn(folder);
        },
        [entries, problem, leftOut, folder, &player, &list, use] {
            const auto tell = qScopeGuard([&] { SayPhotosLeftOut(*player.Host, *leftOut); });
            if (entries->empty()) {
                player.Host->ShowProblem(folder + '\n' + *problem);
                return;
            }
            if (use != TFolderUse::Enqueue)
                ResetToDefaultAlbum(player);
            list.AddEntries(std::move(*entries));
            if (use == TFolderUse::Enqueue || use == TFolderUse::Replace)
                return;
            list.Sort(TTextList::ByText);
            if (use == TFolderUse::PlayByMode) {
                list.RememberPlayedFile({}); // it may lie in this folder, which begins at its top
                list.PlayNext(true);
            } else {
                list.SelectRow(0);
                list.PlaySelected();
            }
        });
}

std::vector<FileEntry> ListForBrowsing(const QString& folder, const QString& mask)
{
    std::vector<FileEntry> entries;
    for (const FolderName& entry : NamesIn(folder)) {
        const QString name = NameInFolder(entry.Name);
        if (name.startsWith(u'.'))
            continue;
        if (const bool isFolder = entry.IsFolder(); isFolder || MatchesMask(name, mask))
            entries.push_back({ entry.Name, isFolder });
    }
    std::ranges::stable_sort(entries, [](const FileEntry& one, const FileEntry& other) {
        return one.IsFolder != other.IsFolder ? one.IsFolder : CompareNatural(one.Name, other.Name) < 0;
    });
    return entries;
}

void FindMissing(TPlayer& player, const QStringList& names, std::function<void(const QStringList&)> then)
{
    const auto missing = std::make_shared<QStringList>(names);
    player.PlayList->InBackground(
        [missing] {
            TMissingFiles files;
            missing->removeIf([&](const QString& name) { return !files.Has(name); });
        },
        [missing, then] { then(*missing); });
}
