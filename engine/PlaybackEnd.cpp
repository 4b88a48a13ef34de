// What the graph says while it plays, and what follows the end of an item.
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/GraphReport.h"
#include "engine/NextSong.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/StreamFacts.h"
#include "engine/builder/PlugInSources.h"
#include "engine/visual/Visualization.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/devices/DeviceRoles.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/text/FileName.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "video/VideoOptions.h"

namespace {

constexpr TMessage sourceIsGone { "SourceIsGoneMsg",
    "재생이 끊겼습니다. 파일이 있는 디스크나 서버가 응답하지 않습니다." };
constexpr TMessage cannotPlayTrack { "CannotPlayTrackMsg", "그 트랙은 재생할 수 없어 이전 트랙을 계속 재생합니다." };

} // namespace

void TPlayback::GraphNotify()
{
    for (auto playing = graph; playing && playing == graph;) { // an event may close the item
        const auto event = playing->NextEvent();
        if (!event)
            break;
        switch (event->code) {
        case EC_COMPLETE:
            if (IsStill())
                standsSince = MachineTime();
            else if (!player.Now.IsTelevision) // a device has no end, only no signal
                ItemComplete();
            break;
        case EC_SOUND_ENDING:
            if (player.Opening->NextSong().GoesRound())
                PlaybackEnded(); // the rest of it is heard meanwhile
            else
                player.Opening->NextSong().LookAhead();
            break;
        case EC_LENGTH_CHANGED:
            player.Now.Duration = GetMediaDuration();
            break;
        case EC_VIDEO_SIZE_CHANGED: {
            TNowPlaying facts = player.Now;
            ReadStreamFacts(*graph, facts);
            // The renderer is being replaced, and the next one tells its size again; or it is a cover that isn't seen.
            if (!facts.HasPicture || (player.Visuals && player.Visuals->IsRunning()))
                break;
            player.Now = std::move(facts);
            player.Listeners.Tell(&TPlayerListener::PictureChanged);
            break;
        }
        case EC_TITLE_CHANGED:
            for (const auto& source : ListFiltersByInterface<IStreamTitle>(*graph))
                player.Opening->SetTitle(source->StreamTitle());
            break;
        case EC_STREAM_ERROR_STOPPED:
            host.ShowMessage(cannotDecode);
            break;
        case EC_STREAM_ERROR_STILLPLAYING:
            host.ShowMessage(cannotPlayTrack);
            break;
        case EC_ERRORABORT: {
            const bool isSound = event->first == int32_t(VFW_E_NO_AUDIO_HARDWARE);
            const TMessage& why = event->first == int32_t(VFW_E_TIMEOUT) ? sourceIsGone : Texts::DontOpenFile;
            const QString problem = !player.Now.IsTelevision ? player.Now.FileName + '\n' + why
                : isSound                                    ? Texts::DontFindWDMAudio.Text() // it was pulled out
                                                             : Texts::DontFindWDMVideo.Text();
            if (GetDirPlayMode() >= ExitAfterItem)
                PlaybackEnded();
            else
                player.Opening->BreakOff(problem);
            break;
        }
        }
    }
}

bool TPlayback::IsStill() const
{
    const TNowPlaying& now = player.Now;
    const Time length = transport->Duration(); // 0: unknown
    return now.IsFilm && now.Sound.Type.isEmpty() && length > 0 && now.FrameRate > 0
        && length * now.FrameRate < 1.5 * second;
}

// It ends when a photo would have had its time.
void TPlayback::CheckStill()
{
    if (standsSince && !player.Now.IsRunning)
        standsSince = MachineTime();
    if (!standsSince || MachineTime() - *standsSince < player.Options<TVideoOptions>().SVPersistTime * second)
        return;
    standsSince.reset();
    const TPlayList& list = *player.PlayList;
    if (IsPhoto(player.Now.FileName) && list.Count() > 1 && list.HasOnlyNeighbours()) // somebody leafs through them
        return;
    ItemComplete();
}

void TPlayback::ItemComplete()
{
    // A disc's clock may rest a little before its end.
    const Time left = transport->Duration() - transport->Position();
    const bool isOvertaken = player.Now.IsDisc ? wantedPlace && left > second : left > 0;
    if (player.Now.CanSeek && isOvertaken) // by a seek
        return;
    endWaits = player.Opening->IsUnderWay();
    if (endWaits) // what a person has chosen comes next; the list goes on if it isn't there
        return;
    if (!HasRepeatEnd() || !RepeatPart())
        PlaybackEnded();
    player.Opening->NextSong().Drop(); // unless its turn has come
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TPlayback::OpeningEnded()
{
    if (std::exchange(endWaits, false))
        ItemComplete();
}

void TPlayback::PlaybackEnded()
{
    if (player.Opening->IsUnderWay())
        return;
    hasEnded = true;
    player.Listeners.Tell(&TPlayerListener::ItemEnded);
    TPlayList& list = *player.PlayList;
    list.SetEntryState(list.LastPlayedFile(), true);
    const TDirPlayMode mode = GetDirPlayMode();
    if (mode == ExitAfterItem || mode == PowerOffAfterItem) {
        player.Opening->EnterIdleState();
        host.CloseProgram(mode == PowerOffAfterItem);
    } else if (!list.PlayNext(true)) {
        ListEnded();
    }
}

void TPlayback::ListEnded()
{
    player.PlayList->ClearEntryStates();
    if (host.AskForNextDisc()) {
        player.Opening->EnterIdleState(); // nothing of the old one stays open
        return;
    }
    const TAlbumPlayMode mode = GetAlbumPlayMode();
    switch (mode) {
    case NextAlbum:
        player.PlayList->GoToStart();
        if (!host.PlayNextAlbum())
            RestAtStart();
        break;
    case RepeatAlbum:
        if (!player.PlayList->PlayNext(true))
            RestartItem();
        break;
    case StopAtEnd:
        RestAtStart();
        break;
    case ExitAtEnd:
    case PowerOffAtEnd:
        // Who starts the player with the last file, which he has seen, would see it vanish each time.
        if (WasSeen && !(IsAmongMusic() ? Options.AudioCompOperation : Options.VideoCompOperation).IsHeld()) {
            RestAtStart();
            break;
        }
        player.Opening->EnterIdleState();
        host.CloseProgram(mode == PowerOffAtEnd);
        break;
    case CloseAtEnd:
        player.Opening->EnterIdleState();
        break;
    }
}

bool TPlayback::EndsProgram(bool ofMusic) const
{
    const int mode = ofMusic ? Options.AudioCompOperation : Options.VideoCompOperation;
    return mode == ExitAtEnd || mode == PowerOffAtEnd;
}

bool TPlayback::EndsUnseen()
{
    const bool ofMusic = IsAmongMusic();
    const TOption<int>& mode = ofMusic ? Options.AudioCompOperation : Options.VideoCompOperation;
    if (graph || !EndsProgram(ofMusic) || !mode.IsHeld())
        return false;
    ListEnded();
    return true;
}

bool TPlayback::ComesBack() const { return player.Now.CanSeek && !IsPlayedByPlugIn(*graph); }

bool TPlayback::RestartItem()
{
    if (!graph)
        return false;
    if (!ComesBack()) {
        player.Opening->PlayEntry(player.PlayList->LastPlayedFile());
        return true;
    }
    MoveTo(rangeStart);
    ResumePlayback();
    return true;
}

// The last picture stays. Whoever presses play sees the item again.
void TPlayback::RestAtStart()
{
    if (player.Visuals && player.Visuals->IsSlideShow())
        return PausePlayback();
    if (!ComesBack()) {
        player.Opening->EnterIdleState();
        return;
    }
    (void)graph->Stop();
    MoveTo(rangeStart);
    ShowState(Paused);
}

// ---- the modes ------------------------------------------------------------------------------------

bool TPlayback::IsSound() const { return !player.Now.FileName.isEmpty() && !player.Now.IsFilm; }

bool TPlayback::IsAmongMusic() const { return IsSound() || player.Now.IsAfterMusic; }

TPlayback::TDirPlayMode TPlayback::GetDirPlayMode() const
{
    return TDirPlayMode(int(IsAmongMusic() ? Options.AudioPlayNextMode : Options.VideoPlayNextMode));
}

TPlayback::TAlbumPlayMode TPlayback::GetAlbumPlayMode() const
{
    return TAlbumPlayMode(int(IsAmongMusic() ? Options.AudioCompOperation : Options.VideoCompOperation));
}

// What is chosen while nothing is open holds for whatever comes.
std::vector<TOption<int>*> TPlayback::ModesToSet(TOption<int>& ofMusic, TOption<int>& ofFilms) const
{
    if (player.Now.FileName.isEmpty())
        return { &ofMusic, &ofFilms };
    return { IsSound() ? &ofMusic : &ofFilms };
}

void TPlayback::SetDirPlayMode(TDirPlayMode mode)
{
    for (TOption<int>* option : ModesToSet(Options.AudioPlayNextMode, Options.VideoPlayNextMode)) {
        option->Set(mode);
        if (mode >= ExitAfterItem)
            option->Hold();
    }
}

void TPlayback::SetAlbumPlayMode(TAlbumPlayMode mode)
{
    for (TOption<int>* option : ModesToSet(Options.AudioCompOperation, Options.VideoCompOperation)) {
        option->Set(mode);
        if (mode == PowerOffAtEnd)
            option->Hold();
    }
}
