// Each track of a sheet becomes an entry for a range of its file: "<240,481.52>" and the name, in seconds.
#include "playlist/ListBuilder.h"

#include "platform/text/Files.h"

namespace {

struct TCueIndex {
    int Number = 0;
    double Seconds = 0;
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

// In quotes, or all of it. Nobody escapes those inside: "Song (12" Mix)".
QString TextIn(QStringView line)
{
    const qsizetype end = line.startsWith(u'"') ? line.lastIndexOf(u'"') : 0;
    return (end == 0 ? line : line.sliced(1, end - 1)).toString();
}

// Its type stands behind it: "a.wav WAVE".
QString FileIn(QStringView line)
{
    const qsizetype blank = line.endsWith(u'"') ? -1 : std::max(line.lastIndexOf(u' '), line.lastIndexOf(u'\t'));
    return TextIn(blank < 0 ? line : line.first(blank).trimmed());
}

// "minutes:seconds:frames"
double Seconds(QStringView time)
{
    constexpr double framesInSecond = 75;
    const auto parts = time.split(u':');
    return parts.size() < 2 ? 0
                            : parts[0].toUInt() * 60.0 + parts[1].toUInt() + parts.value(2).toUInt() / framesInSecond;
}

QString Written(double seconds) { return QString::number(std::round(seconds * 1000) / 1000, 'g', 15); }

std::vector<TCueTrack> ReadTracks(const std::vector<QStringView>& lines, const TListBuilder& list)
{
    std::vector<TCueTrack> tracks;
    QString file, albumPerformer;
    for (QStringView line : lines) {
        const QString word = TakeWord(line).toString().toUpper();
        if (word == u"FILE") {
            if (const QString name = FileIn(line); !name.isEmpty()) {
                file = list.Resolve(name);
                if (const QString found = file.startsWith(u'/') ? FindIgnoringCase(file) : QString(); !found.isEmpty())
                    file = found; // by its true name the next track finds it open
            }
        } else if (word == u"TRACK") {
            tracks.push_back({ {}, albumPerformer, {} });
        } else if (word == u"PERFORMER") {
            (tracks.empty() ? albumPerformer : tracks.back().Performer) = TextIn(line);
        } else if (word == u"TITLE" && !tracks.empty()) {
            tracks.back().Title = TextIn(line);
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
        double end = 0; // the file's own
        if (i + 1 < tracks.size() && tracks[i + 1].Indexes.front().File == start.File)
            end = tracks[i + 1].Indexes.front().Seconds;
        QStringList title { tracks[i].Performer, tracks[i].Title };
        title.removeAll(QString());
        list.Entries.push_back({ QStringLiteral("<%1,%2>").arg(Written(start.Seconds), Written(end)) + start.File,
            title.join(QStringLiteral(" - ")) });
    }
}
