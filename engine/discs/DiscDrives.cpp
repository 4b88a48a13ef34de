/*
 * Finds a disc when the person has given no path, and hands it to the player. The openers work in
 * two steps: a first function reads the drives in the background, since that may take long, and a
 * second one then shows a problem or passes on what was found. A shared pointer carries the result
 * from one to the other. The list for menus doesn't wait for drives: it takes those of an earlier
 * look and adds the folders of mounted discs at each call.
 */
#include "engine/discs/DiscDrives.h"

#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/discs/DiscEntries.h"
#include "engine/discs/DvdOpening.h"
#include "engine/discs/DvdOptions.h"
#include "platform/disc/Drives.h"
#include "platform/disc/DvdContents.h"
#include "platform/disc/RawDisc.h"
#include "platform/threads/Background.h"
#include "playlist/PlayList.h"

#include <chrono>
#include <optional>

namespace {

constexpr TMessage notFoundVideoCD { "NotFoundVideoCD", "비디오 CD를 찾을 수 없습니다." };
constexpr TMessage noDvd { "NotFoundDVD", "드라이브에서 DVD를 찾을 수 없습니다." };

// The drives, and discs that are mounted from elsewhere.
QStringList PlacesWith(const QStringList& drives)
{
    QStringList places = drives;
    for (const MountedDisc& disc : MountedDiscs()) {
        // A disc whose device is in the list would otherwise appear twice, as a drive and as a
        // folder.
        if (!drives.contains(disc.Device))
            places += disc.Folder;
    }
    return places;
}

// Menus ask for it with each key.
QStringList LookForDrives()
{
    using TClock = std::chrono::steady_clock;
    constexpr auto lookAgain = std::chrono::seconds(5);
    static QStringList drives;
    static std::optional<TClock::time_point> lookedAt;
    if (!lookedAt || TClock::now() - *lookedAt > lookAgain) {
        // The time is noted before the search begins, so calls in the next five seconds don't
        // start another one while it runs. Until the first search has delivered, the list holds
        // mounted folders alone.
        lookedAt = TClock::now();
        const auto found = std::make_shared<QStringList>();
        RunInBackground([found] { *found = DiscDrives(); }, [found] { drives = *found; });
    }
    return PlacesWith(drives);
}

// What is to be opened for it.
QStringList VideoCDAt(const QString& place)
{
    if (!IsDrive(place))
        return VideoCDTracks(place);
    const auto disc = RawDisc::Open(place);
    // A drive stands for itself here, not for its files as a folder does. An audio CD has no films
    // and so counts as nothing found.
    return disc && !disc->Films().empty() ? QStringList(place) : QStringList();
}

} // namespace

std::function<QStringList()> DiscPlaces = LookForDrives;

void OpenDisc(TPlayer& player, QChar letter)
{
    const auto place = std::make_shared<QString>();
    // 'e' becomes 'E', and 'E' - 'D' is 1: the second place. The count runs on from the drives
    // into the mounted folders. A letter outside the list gives an empty name, which leads to the
    // message below.
    player.PlayList->InBackground(
        [place, letter] { *place = PlacesWith(DiscDrives()).value(letter.toUpper().unicode() - 'D'); },
        [place, &player] {
            if (place->isEmpty())
                player.Host->ShowProblem(Texts::DontOpenFile);
            else
                player.Queue->Open({ { *place } });
        });
}

// What plays goes on where there is none.
void OpenDvdDrive(TPlayer& player, TListRequest how)
{
    const TDvdOptions& options = player.Options<TDvdOptions>();
    // A chosen path is taken at its word: no drive is read then, and whether a DVD is there shows
    // when it is opened.
    const auto isThere = std::make_shared<bool>(options.DVDUsingPath == 1 && !QString(options.DVDPathName).isEmpty());
    player.PlayList->InBackground(
        [isThere] {
            const auto holdsDvd = [](const QString& drive) { return bool(ReadDvdContents(drive)); };
            *isThere = *isThere || std::ranges::any_of(DiscDrives(), holdsDvd);
        },
        [isThere, &player, how = std::move(how)] {
            if (!*isThere) {
                if (!player.Playback->EndsUnseen())
                    player.Host->ShowProblem(noDvd);
                return;
            }
            TOpenRequest request;
            request.FileName = AnyDvd;
            request.Start = how.Start;
            request.SubtitleFile = how.SubtitleFile;
            player.Opening->Open(std::move(request));
        });
}

void OpenVideoCD(TPlayer& player, TListRequest how)
{
    const auto names = std::make_shared<QStringList>();
    player.PlayList->InBackground(
        [names, places = DiscPlaces()]() mutable {
            for (const QString& drive : DiscDrives()) { // it may be the first who asks
                if (!places.contains(drive))
                    places += drive;
            }
            // The search ends at the first place that has something, so later drives aren't read.
            for (qsizetype i = 0; i < places.size() && names->isEmpty(); i++)
                *names = VideoCDAt(places[i]);
        },
        [names, &player, how = std::move(how)]() mutable {
            if (names->isEmpty()) {
                if (!player.Playback->EndsUnseen())
                    player.Host->ShowProblem(notFoundVideoCD);
                return;
            }
            how.Names = *names;
            how.FirstToPlay = names->first();
            player.Queue->Open(std::move(how));
        });
}
