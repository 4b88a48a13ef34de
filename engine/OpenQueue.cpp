#include "engine/OpenQueue.h"

#include "core/Extensions.h"
#include "core/archives/ArchiveEntry.h"
#include "engine/Errand.h"
#include "engine/MediaLibraries.h"
#include "engine/OpenJob.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/FindNames.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

#include <QMimeDatabase>

#include <algorithm>

namespace {

// Pages, programs, papers: what the desktop opens elsewhere. Their bytes go before their names: "film.old" is a film.
// What no desktop knows may be a rare film.
bool IsForOthers(const QString& name)
{
    const auto found = LookAt(name);
    QFile file;
    if (!found || found->IsFolder || found->Size == 0) // devices have no size
        return false;
    if (IsOfTypes(name, "ARIA2;CRDOWNLOAD")) // of films that are still on their way
        return true;
    if (!OpenFile(file, name, QIODevice::ReadOnly))
        return false;
    QMimeType type = QMimeDatabase().mimeTypeForData(&file);
    if (type.isDefault())
        type = QMimeDatabase().mimeTypeForFile(NameInFolder(name), QMimeDatabase::MatchExtension);
    static const QStringList films { "application/mxf", "application/ogg", "application/vnd.ms-asf",
        "application/vnd.rn-realmedia", "application/x-matroska", "application/x-riff" };
    const QString kind = type.name();
    const bool isMedia = kind.startsWith(u"audio/") || kind.startsWith(u"image/") || kind.startsWith(u"video/");
    return !type.isDefault() && !isMedia && !films.contains(kind);
}

bool IsArchiveOfOthers(const QString& name, const TPlayListSettings& lists)
{
    return IsOfTypes(name, "RAR;ZIP") && IsForOthers(name) && lists.ReadList(name).empty()
        && !lists.IsSubtitleArchive(name);
}

// A sticker, which FFmpeg can't read: https://developers.google.com/speed/webp/docs/riff_container#extended_file_format
bool IsMovingWebP(const QString& name)
{
    constexpr int flagsAt = 20, moves = 2;
    QFile file;
    if (!IsOfTypes(name, "WEBP") || !OpenFile(file, name, QIODevice::ReadOnly))
        return false;
    const QByteArray head = file.read(flagsAt + 1);
    return head.size() > flagsAt && head.sliced(8, 8) == "WEBPVP8X" && head[flagsAt] & moves;
}

// Who marks all that a folder of downloads holds wants the films. What is chosen without any is still tried.
void LeaveOutOtherFiles(QStringList& names, const TPlayListSettings& lists, const QString& subtitleTypes)
{
    if (names.size() < 2)
        return;
    const bool hasMedia = std::ranges::any_of(names, [&](const QString& name) {
        return IsMediaFile(name, lists.MediaFileMask) && !IsPhoto(name) && !IsOfTypes(name, "RAR;ZIP");
    });
    QStringList kept;
    for (const QString& name : std::as_const(names)) {
        const bool isPoster = IsPhoto(name) && IsPoster(name); // between songs it would be a silence
        // Phones keep these among the films. Many machines have no decoder for them.
        const bool isOddPhoto = IsOfTypes(name, "HEIC;HEIF") || IsMovingWebP(name);
        if (hasMedia && (isPoster || isOddPhoto || IsArchiveOfOthers(name, lists)))
            continue;
        const bool isKnown = IsWebAddress(name) || IsMediaFile(name, lists.MediaFileMask) || IsPhoto(name)
            || IsOfTypes(name, subtitleTypes) || IsPlaylistFile(name, true, lists) || MayBeDiscImage(name)
            || IsSkinFile(name);
        if (isKnown || !IsForOthers(name))
            kept += name;
    }
    if (!std::ranges::all_of(kept, [&](const QString& name) { return IsOfTypes(name, subtitleTypes); }))
        names = kept;
}

} // namespace

// One request's place in the row.
class TOpenQueue::TTurn {
public:
    void Then(std::function<void()> step) // at once, when this turn is over
    {
        next = std::move(step);
        if (isOver)
            End();
    }
    void End()
    {
        isOver = true;
        if (next)
            std::exchange(next, {})();
    }

private:
    bool isOver = false;
    std::function<void()> next;
};

void TOpenQueue::Open(TListRequest request)
{
    const auto turn = last = std::make_shared<TTurn>();
    const auto names = std::make_shared<QStringList>(request.Names);
    const auto errand = TErrand::Current();
    if (const auto before = std::exchange(opening, errand).lock(); before && before != errand)
        before->Cancel();
    player.PlayList->InBackground(
        [names, lists = player.PlayList->Settings(),
            subtitleTypes = QString(player.Opening->FileTypes.Subtitle.Extensions)] {
            LoadMediaLibraries();
            *names = FindNames(*names);
            LeaveOutOtherFiles(*names, lists, subtitleTypes);
        },
        [this, turn, names, request, number = ++asked]() mutable {
            if (number < opened) { // a later one was quicker
                turn->End();
                return;
            }
            opened = number;
            request.Names = *names;
            request.Then = [turn] { turn->End(); };
            player.Opening->OpenList(std::move(request));
        });
    SayIfItTakesLong(
        player, [this, alive = std::weak_ptr(alive), number = asked] { return !alive.expired() && opened < number; });
}

void TOpenQueue::Add(const QStringList& names, bool alone)
{
    TPlayList& list = *player.PlayList;
    const auto turn = std::make_shared<TTurn>();
    const auto listing = player.Opening->JobForNames(names);
    listing->AddCompanions &= !alone;
    if (listing->Names.isEmpty() && player.Playback->Graph()) { // subtitles are no entries: they join what plays
        Open({ names });
        return;
    }
    const auto add = [&list, listing, turn, errand = TErrand::Current()] {
        const TErrand::TStep goesOn(errand);
        list.AddEntries(std::move(listing->Entries));
        turn->End();
    };
    list.InBackground(
        [listing] {
            LoadMediaLibraries();
            listing->Names = FindNames(listing->Names);
            LeaveOutOtherFiles(listing->Names, listing->Lists, listing->SubtitleMask);
            listing->Run();
        },
        [add, before = std::exchange(last, turn)] { before ? before->Then(add) : add(); });
}
