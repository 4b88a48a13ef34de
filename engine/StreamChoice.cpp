#include "engine/StreamChoice.h"

#include "engine/Playback.h"
#include "engine/SoundTracks.h"

void ChooseStreams(TPlayback& playback, const TStreamWishes& wishes)
{
    std::vector<TrackFacts> tracks;
    std::vector<int> files; // the first track of each
    for (const TSoundTrack& track : playback.SoundTracks()) {
        if (track.IsFirstOfFile)
            files.push_back(int(tracks.size()));
        const QString kind = "Audio/";
        const QString title = track.Name.startsWith(kind) ? track.Name.mid(kind.size()) : track.Name;
        tracks.push_back({ title, track.Language, track.Flags });
    }
    const bool isAdded = wishes.AddedFiles > 0 && files.size() > wishes.AddedFiles; // they come last
    const int best = isAdded          ? files[files.size() - wishes.AddedFiles]
        : wishes.AudioLangs.isEmpty() ? -1
                                      : ChooseTrack(tracks, wishes.AudioLangs);
    playback.PlaySoundTrack(best >= 0 ? best
            : wishes.AudioIndex >= 0  ? wishes.AudioIndex
                                      : playback.RememberedSoundTrack);
}
