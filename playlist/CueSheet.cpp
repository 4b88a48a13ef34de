// Each track of a sheet becomes an entry for a range of its file: "<240,481.52>" and the name, in seconds.
#include "playlist/ListBuilder.h"

#include "platform/text/FileName.h"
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

// Behind the file's name stands its type: "a.wav WAVE".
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

// Finds the file by its true name, so that the next track finds it open. A sheet is mostly written before the sound is
// packed, and on another machine: another extension will do, and a place beside the sheet; for the only file also the
// sheet's own name.
QString FindSound(const QString& file, const QString& sheet, bool isOnly)
{
    const QString beside = FolderOfFile(sheet) + NameInFolder(file);
    QStringList names { file, beside };
    for (const QString& name : { file, beside, isOnly ? sheet : beside }) {
        for (const char16_t* extension : { u".flac", u".ape", u".wv", u".tta", u".tak", u".m4a", u".mp3", u".ogg",
                 u".opus", u".mpc", u".wma", u".wav", u".aiff" })
            names += WithExtension(name, extension);
    }
    names.removeDuplicates();
    for (const QString& name : names) {
        if (const QString found = FindIgnoringCase(name); !found.isEmpty())
            return found;
    }
    return file;
}

std::vector<TCueTrack> ReadTracks(const std::vector<QStringView>& lines, const TListBuilder& list)
{
    constexpr size_t mostTracks = 99; // as a CD has them; each may have a file, which is looked for
    size_t files = 0;
    std::vector<TCueTrack> tracks;
    const auto namesFile = [](QStringView line) { return TakeWord(line).compare(u"FILE", Qt::CaseInsensitive) == 0; };
    const bool isOnly = std::ranges::count_if(lines, namesFile) == 1;
    QString file, albumPerformer;
    for (QStringView line : lines) {
        const QString word = TakeWord(line).toString().toUpper();
        if ((word == u"FILE" && ++files > mostTracks) || (word == u"TRACK" && tracks.size() >= mostTracks))
            break;
        if (word == u"FILE") {
            if (const QString name = FileIn(line); !name.isEmpty()) {
                file = list.Resolve(name);
                if (file.startsWith(u'/'))
                    file = FindSound(file, list.Name, isOnly);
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

const TCueIndex& StartOf(const TCueTrack& track)
{
    const auto first = std::ranges::find(track.Indexes, 1, &TCueIndex::Number);
    return first == track.Indexes.end() ? track.Indexes.front() : *first;
}

} // namespace

// A track starts at its index 1. What stands before it, from index 0 on, is heard with the track before: a pause, or
// the applause of a concert. Where each track has a file, it stands at the end of that one's.
void ReadCueSheet(const std::vector<QStringView>& lines, TListBuilder& list)
{
    const std::vector<TCueTrack> tracks = ReadTracks(lines, list);
    for (size_t i = 0; i < tracks.size(); i++) {
        const TCueIndex& start = StartOf(tracks[i]);
        double end = 0; // the file's own
        if (i + 1 < tracks.size() && StartOf(tracks[i + 1]).File == start.File)
            end = StartOf(tracks[i + 1]).Seconds;
        QStringList title { tracks[i].Performer, tracks[i].Title };
        title.removeAll(QString());
        list.Entries.push_back({ QStringLiteral("<%1,%2>").arg(Written(start.Seconds), Written(end)) + start.File,
            title.join(QStringLiteral(" - ")) });
    }
}
