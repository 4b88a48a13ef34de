#include "engine/StreamChoice.h"

#include "platform/graph/FilterGraph.h"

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

void Enable(IAMStreamSelect& streams, int track)
{
    IAMStreamSelect::Stream stream;
    if (Succeeded(streams.Info(track, stream)) && !stream.isEnabled)
        (void)streams.Enable(track);
}

} // namespace

void ChooseStreams(const FilterGraph& graph, const TStreamWishes& wishes)
{
    std::shared_ptr<IAMStreamSelect> streams;
    for (const auto& filter : graph.Filters()) {
        if ((streams = Query<IAMStreamSelect>(filter)))
            break;
    }
    if (!streams || streams->Count() < 2)
        return;
    constexpr int sound = 1, subtitles = 2;
    std::vector<TTrack> tracks[3];
    for (int i = 0; i < streams->Count(); i++) {
        IAMStreamSelect::Stream stream;
        if (Succeeded(streams->Info(i, stream)) && stream.group >= 0 && stream.group <= subtitles)
            tracks[stream.group].push_back({ i, { WithoutKind(stream.name.toUpper()), stream.language.toUpper() } });
    }
    if (const int track = BestTrack(tracks[subtitles], Upper(wishes.SubtitleLangs)); track >= 0)
        Enable(*streams, track);
    int track = BestTrack(tracks[sound], Upper(wishes.AudioLangs));
    if (track < 0 && wishes.AudioIndex >= 0 && size_t(wishes.AudioIndex) < tracks[sound].size())
        track = tracks[sound][size_t(wishes.AudioIndex)].Index;
    if (track >= 0)
        Enable(*streams, track);
}
