// Closing an item, and the state in which nothing plays.
#include "core/settings/SettingsStore.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/NextSong.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/SeamlessOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/text/FileName.h"
#include "playlist/MountedShares.h"
#include "playlist/PlayList.h"

namespace {

constexpr int mostPositions = 100;

// The graph ends when it can; the screen, on which its last picture stays, is free for the next item at once.
void LetGo(std::shared_ptr<FilterGraph> graph)
{
    for (const auto& target : ListFiltersByInterface<IPictureTarget>(*graph))
        target->SetScreen(nullptr);
    FilterGraph::LetGo(std::move(graph));
}

// Parts that were joined for once play by themselves later.
TJoinedPart StoredPart(const TPlayer& player)
{
    TJoinedPart stored { player.Now.FileName };
    if (player.Options<TSeamlessOptions>().SeamlessCondition < TSeamlessOptions::Never)
        return stored;
    for (const TJoinedPart& part : player.Now.Parts)
        stored = part.Start <= player.Playback->GetMediaPosition() ? part : stored;
    return stored;
}

} // namespace

void TOpening::CloseMedia()
{
    Abandon();
    itemEnds.request_stop();
    nextSong->Drop();
    placeTimer.stop();
    if (player.Playback->Graph()) {
        player.Listeners.Tell(&TPlayerListener::ItemCloses);
        StorePosition();
        player.Playback->StoreLevels();
        player.Renderers->Forget();
        LetGo(player.Playback->Detach());
    }
    ForgetItem();
    player.Subtitles->Clear();
    RestoreOptions();
}

void TOpening::NotePlace()
{
    const Time place = player.Playback->GetMediaPosition();
    if (std::exchange(notedPlace, place) != place) // a paused film lets the disk sleep
        StorePosition();
}

void TOpening::StorePosition()
{
    const QString name = AddressWithoutPassword(player.Now.FileName);
    const bool isStation = !player.Now.CanSeek && IsWebAddress(name) && !player.Now.IsTelevision;
    if (name.isEmpty() || !(player.Now.CanSeek || isStation || player.Now.IsDisc))
        return;
    const TSettingsKey identity = settings.OpenIdentity();
    identity.DeleteValue("LastDisc");
    identity.WriteString("LastDisc", player.Now.IsDisc ? name : QString()); // also over that of another window
    if (player.Now.IsDisc) // it has a bookmark of its own, and nobody looks for films beside it
        return;
    const int position = isStation ? 0 : int(player.Playback->GetMediaPosition() / StoredUnit);
    const int duration = int(player.Playback->GetMediaDuration() / StoredUnit);
    const TJoinedPart part = StoredPart(player);
    const QString last = AddressWithoutPassword(part.FileName);
    for (const char* value : { "LastFileName", "LastIsMusic", "LastOwnName", "LastPosition" })
        identity.DeleteValue(value);
    identity.WriteString("LastFileName", last);
    identity.WriteBool("LastIsMusic", player.Playback->IsSound());
    const TPlayList& list = *player.PlayList;
    const TPlayListEntry& entry = list.At(list.IndexOfFile(entryName));
    identity.WriteString("LastOwnName", entry.CameAlong ? last : AddressWithoutPassword(entry.FoundBehind()));
    identity.WriteInteger("LastPosition", position + int((player.Playback->RangeStart() - part.Start) / StoredUnit));
    if (isStation || !IsResumed() || player.Playback->HasRange())
        return;

    const TSettingsKey positions = identity.Open("LastPosition");
    const QString kept = LastingName(name);
    if (position <= 0 || position >= duration - int(EndMargin / StoredUnit)) {
        positions.DeleteValue(kept);
        return;
    }
    positions.DeleteValue(kept); // so that it becomes the newest
    const QStringList stored = positions.GetValueNames();
    for (qsizetype i = 0; i < stored.size() - mostPositions; i++)
        positions.DeleteValue(stored[i]);
    positions.WriteInteger(kept, position);
}

// The name stays until another item takes its place, or none does.
void TOpening::ForgetItem()
{
    TNowPlaying& now = player.Now;
    TNowPlaying empty;
    empty.FileName = now.FileName;
    empty.Title = now.Title;
    empty.IsFilm = now.IsFilm;
    empty.ShowsCover = now.ShowsCover;
    empty.HasPicture = now.HasPicture;
    empty.Rate = now.Rate;
    now = std::move(empty);
    joinedParts.clear();
    number.reset();
}

void TOpening::EnterIdleState(bool keepsFullScreen)
{
    StopRetrying();
    failures.Forget();
    BecomeIdle(keepsFullScreen ? Broken : Ended);
}

void TOpening::BecomeIdle(TWhy why)
{
    failures.IsLatest = false;
    CloseMedia();
    if (!entryName.isEmpty())
        player.PlayList->SetEntryState(entryName, false);
    entryName.clear();
    const int rate = player.Now.Rate;
    player.Now = {};
    player.Now.Rate = rate;
    if (player.Renderers->PictureScreen)
        player.Renderers->PictureScreen->Clear();
    host.ShowTitle({});
    const bool staysFull = why == Broken && host.IsFullScreen(); // the next key goes on to another channel
    player.Listeners.Tell(&TPlayerListener::BecameIdle, Options.RestoreNormal && !staysFull);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TOpening::ReopenMedia(bool keepGraph)
{
    if (keepGraph && player.Renderers->Transforms().Video) {
        player.Renderers->SetUpAgain();
        return;
    }
    if (!player.Playback->Graph()) {
        EnterIdleState();
        return;
    }
    TOpenRequest request;
    request.FileName = entryName;
    request.JoinedParts = joinedParts;
    if (!player.Playback->IsStation()) // which goes on with what is sent now
        request.Start = player.Playback->GetMediaPosition();
    request.IsReopened = true;
    if (player.Now.IsPaused)
        request.Then = [&player = player](bool) { player.Playback->PausePlayback(); };
    request.SearchSubtitles = discoveryOptions != DiscoveryOptions(settings);
    if (!request.SearchSubtitles)
        keptSubtitles = player.Subtitles->Release();
    Open(std::move(request));
}
