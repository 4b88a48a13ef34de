// Each track of a sheet becomes an entry for a range of its file: "<240,481>" and the name, in seconds.
#include "playlist/ListBuilder.h"

namespace {

struct TCueIndex {
    int Number = 0;
    int Seconds = 0;
    QString File; // the one in force
};

struct TCueTrack {
    QString Title, Performer;
    std::vector<TCueIndex> Indexes;
};

QStringView TakeWord(QStringView& line)
{
    line = line.trimmed();
    const qsizetype end = std::find_if(line.begin(), line.end(), [](QChar c) { return c.isSpace(); }) - line.begin();
    const QStringView word = line.first(end);
    line = line.sliced(end).trimmed();
    return word;
}

QString TakeQuoted(QStringView& line)
{
    const qsizetype end = line.startsWith(u'"') ? line.indexOf(u'"', 1) : -1;
    if (end < 0)
        return {};
    const QString text = line.sliced(1, end - 1).toString();
    line = line.sliced(end + 1);
    return text;
}

// "minutes:seconds:frames"
int Seconds(QStringView time)
{
    const auto parts = time.split(u':');
    return parts.size() < 2 ? 0 : int(std::min(parts[0].toUInt() * 60ll + parts[1].toUInt(), 0x7FFFFFFFll));
}

std::vector<TCueTrack> ReadTracks(const std::vector<QStringView>& lines, const TListBuilder& list)
{
    std::vector<TCueTrack> tracks;
    QString file, albumPerformer;
    for (QStringView line : lines) {
        const QString word = TakeWord(line).toString().toUpper();
        if (word == u"FILE") {
            if (const QString name = TakeQuoted(line); !name.isEmpty() && !line.trimmed().isEmpty()) // and its type
                file = list.Resolve(name);
        } else if (word == u"TRACK") {
            tracks.push_back({ {}, albumPerformer, {} });
        } else if (word == u"PERFORMER") {
            (tracks.empty() ? albumPerformer : tracks.back().Performer) = TakeQuoted(line);
        } else if (word == u"TITLE" && !tracks.empty()) {
            tracks.back().Title = TakeQuoted(line);
        } else if (word == u"INDEX" && !tracks.empty() && !file.isEmpty()) {
            const int number = TakeWord(line).toInt();
            tracks.back().Indexes.push_back({ number, Seconds(TakeWord(line)), file });
        }
    }
    std::erase_if(tracks, [](const TCueTrack& track) { return track.Indexes.empty(); });
    return tracks;
}

} // namespace

// A track starts at its index 1; index 0 before it is the pause, where the track before it ends.
void ReadCueSheet(const std::vector<QStringView>& lines, TListBuilder& list)
{
    const std::vector<TCueTrack> tracks = ReadTracks(lines, list);
    for (size_t i = 0; i < tracks.size(); i++) {
        const std::vector<TCueIndex>& indexes = tracks[i].Indexes;
        const auto first = std::find_if(indexes.begin(), indexes.end(), [](const auto& x) { return x.Number == 1; });
        const TCueIndex& start = first == indexes.end() ? indexes.front() : *first;
        int end = 0; // the file's own
        if (i + 1 < tracks.size() && tracks[i + 1].Indexes.front().File == start.File)
            end = tracks[i + 1].Indexes.front().Seconds;
        QStringList title { tracks[i].Performer, tracks[i].Title };
        title.removeAll(QString());
        list.Entries.push_back(
            { QStringLiteral("<%1,%2>").arg(start.Seconds).arg(end) + start.File, title.join(QStringLiteral(" - ")) });
    }
}
