#include "engine/StreamChoice.h"

#include "audio/SoundOutlets.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/FileTypes.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "engine/SoundTracks.h"
#include "engine/renderers/RendererSetup.h"

constexpr TMessage keepsSoundTrackMsg { "KeepsSoundTrackMsg",
    "실시간 방송을 녹화하는 동안에는 오디오 트랙을 바꿀 수 없습니다." };

static TrackFacts FactsOf(const TSoundTrack& track)
{
    const QString kind = "Audio/";
    const QString title = track.Name.startsWith(kind) ? track.Name.mid(kind.size()) : track.Name;
    return { title, track.Language, track.Flags };
}

void ChooseStreams(TPlayback& playback, const TStreamWishes& wishes)
{
    std::vector<TrackFacts> tracks;
    std::vector<int> files; // the first track of each
    const auto sounds = playback.SoundTracks();
    for (const TSoundTrack& track : sounds) {
        if (track.IsFirstOfFile)
            files.push_back(int(tracks.size()));
        tracks.push_back(FactsOf(track));
    }
    const bool isAdded = wishes.AddedFiles > 0 && files.size() > wishes.AddedFiles; // they come last
    const int best = isAdded          ? files[files.size() - wishes.AddedFiles]
        : wishes.AudioLangs.isEmpty() ? -1
                                      : ChooseTrack(tracks, wishes.AudioLangs);
    const int wished = best >= 0 ? best : wishes.AudioIndex;
    const bool isLate = wished >= 0 && wished < std::ssize(sounds) && sounds[size_t(wished)].BeginsLater;
    if (!isLate || wishes.MayBeginLater)
        playback.PlaySoundTrack(wished);
}

void RememberSoundTrack(TPlayer& player, int index)
{
    player.Playback->RememberedSoundTrack = index;
    const auto tracks = player.Playback->SoundTracks();
    if (index >= std::ssize(tracks))
        return;
    player.Playback->RememberedPlace = PlaceInLanguage(tracks, index);
    auto& chosen = player.Opening->Options.AudioChosenLang;
    std::vector<TrackFacts> facts;
    std::ranges::transform(tracks, std::back_inserter(facts), FactsOf);
    // A film that doesn't tell its languages says nothing against the one chosen before.
    const QString& language = tracks[size_t(index)].Language;
    if (!language.isEmpty() || ChooseTrack(facts, SplitNames(chosen)) >= 0)
        chosen.Set(language);
}

bool ChangeSoundTrack(TPlayer& player, int index)
{
    const TSoundOutlets& outlets = player.Renderers->Effects.Outlets();
    const bool isRecorded = outlets.IsTapped(TSoundTap::BeforeProcess) || outlets.IsTapped(TSoundTap::AfterProcess);
    // It can't go back to where that track wasn't read. A recording would end with it.
    const bool isAskedAnew = player.Playback->IsStation();
    if (isAskedAnew && isRecorded) {
        player.Host->ShowMessage(keepsSoundTrackMsg);
        return false;
    }
    player.Playback->PlaySoundTrack(index);
    RememberSoundTrack(player, index);
    if (isAskedAnew)
        player.Opening->ReopenMedia();
    return true;
}
