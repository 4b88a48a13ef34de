#include "engine/StreamChoice.h"

#include "engine/Playback.h"
#include "engine/SoundTracks.h"
#include "filterbase/graph/GraphTools.h"

namespace {

struct TTrack {
    int Index;
    QStringList Names; // what it may be asked for by, in upper case
};

QString WithoutKind(QString name)
{
    for (const QStringView kind : { QStringView(u"SUBTITLE/"), QStringView(u"AUDIO/") }) {
        if (name.startsWith(kind))
            name.remove(0, kind.size());
    }
    return name;
}

TTrack TrackOf(int index, const QString& name, const QString& language)
{
    return { index, { WithoutKind(name.toUpper()), language.toUpper() } };
}

// The better wish decides; among equals a name that is just that goes before one that only holds it. -1: none.
int BestTrack(const std::vector<TTrack>& tracks, const QStringList& wishes)
{
    for (const QString& wish : wishes) {
        for (const bool exactly : { true, false }) {
            for (const TTrack& track : tracks) {
                const auto fits = [&](const QString& name) { return exactly ? name == wish : name.contains(wish); };
                if (std::any_of(track.Names.begin(), track.Names.end(), fits))
                    return track.Index;
            }
        }
    }
    return -1;
}

QStringList Upper(QStringList names)
{
    for (QString& name : names)
        name = name.toUpper();
    return names;
}

void ChooseSubtitles(IAMStreamSelect& streams, const QStringList& wishes)
{
    constexpr int subtitleGroup = 2;
    std::vector<TTrack> tracks;
    IAMStreamSelect::Stream stream;
    for (int i = 0; i < streams.Count(); i++) {
        if (streams.Info(i, stream) == S_OK && stream.group == subtitleGroup)
            tracks.push_back(TrackOf(i, stream.name, stream.language));
    }
    const int track = BestTrack(tracks, wishes);
    if (track >= 0 && streams.Info(track, stream) == S_OK && !stream.isEnabled)
        (void)streams.Enable(track);
}

} // namespace

void ChooseStreams(TPlayback& playback, const TStreamWishes& wishes)
{
    for (const auto& streams : ListFiltersByInterface<IAMStreamSelect>(*playback.Graph()))
        ChooseSubtitles(*streams, Upper(wishes.SubtitleLangs));

    std::vector<TTrack> tracks;
    std::vector<int> files; // the first track of each
    for (const TSoundTrack& track : playback.SoundTracks()) {
        if (track.IsFirstOfFile)
            files.push_back(int(tracks.size()));
        tracks.push_back(TrackOf(int(tracks.size()), track.Name, track.Language));
    }
    const bool isAdded = wishes.AddedFiles > 0 && files.size() > wishes.AddedFiles; // they come last
    const int best = isAdded ? files[files.size() - wishes.AddedFiles] : BestTrack(tracks, Upper(wishes.AudioLangs));
    playback.PlaySoundTrack(best >= 0 ? best
            : wishes.AudioIndex >= 0  ? wishes.AudioIndex
                                      : playback.RememberedSoundTrack);
}
