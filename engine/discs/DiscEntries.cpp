/*
 * Turns a disc, an image or a CUE sheet into playlist entries. A DVD is tried first and becomes
 * one entry; otherwise the raw disc is read, and its films win over its songs. The tracks of a
 * video CD that lies in a folder are found by their file names instead.
 */
#include "engine/discs/DiscEntries.h"

#include "platform/disc/DiscTrack.h"
#include "platform/disc/DvdContents.h"
#include "platform/disc/RawDisc.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QRegularExpression>

namespace {

QString TitleOf(const CDText& text)
{
    return text.Performer.isEmpty() || text.Title.isEmpty() ? text.Title : text.Performer + " - " + text.Title;
}

std::vector<TPlayListEntry> EntriesOfCD(const QString& place)
{
    std::vector<TPlayListEntry> films, songs;
    const auto disc = RawDisc::Open(place);
    if (!disc)
        return {};
    for (const CDFilm& film : disc->Films())
        films.push_back({ DiscTrack { place, 0, film.Place }.Name() });
    if (!films.empty())
        return films;
    for (const CDTrack& track : disc->Tracks()) {
        // Multiplying first keeps the milliseconds: at 75 sectors a second, 13510 sectors give
        // 180133 ms, not 180000.
        const int length = int((track.End - track.Start) * 1000 / RawDisc::SectorsOfSecond);
        if (track.IsSound)
            songs.push_back({ .FileName = DiscTrack { place, track.Number, {} }.Name(),
                .Title = TitleOf(disc->Text(track.Number)),
                .LengthMs = length });
    }
    return songs;
}

} // namespace

std::vector<TPlayListEntry> EntriesOfDisc(const QString& place)
{
    if (ReadDvdContents(place))
        return { { place, "DVD" } };
    return EntriesOfCD(place);
}

std::vector<TPlayListEntry> EntriesOfDiscSheet(const QString& fileName)
{
    constexpr int64_t longest = 1 << 20;
    // A line such as FILE "disc.bin" BINARY names a disc image; one that ends in WAVE or MP3 names
    // a song and doesn't match. A sheet that can't be read counts as empty and gives no entries.
    static const QRegularExpression image(R"(^\s*FILE\s.*\s(BINARY|MOTOROLA)\s*$)",
        QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    const QByteArray sheet = ReadFile(fileName, longest).value_or(QByteArray());
    return image.match(QString::fromLatin1(sheet)).hasMatch() ? EntriesOfCD(fileName) : std::vector<TPlayListEntry>();
}

QStringList VideoCDTracks(const QString& place)
{
    QStringList tracks;
    for (const QString kind : { "avseq??", "music??" }) {
        for (const char* folder : { "/mpegav", "/mpeg2" }) {
            const QString found = FindIgnoringCase(place + folder);
            const std::vector<FileEntry> entries = found.isEmpty() ? std::vector<FileEntry>() : ListFolder(found);
            for (const char* extension : { ".dat", ".mpg" }) {
                for (const FileEntry& entry : entries) {
                    if (MatchesPattern(NameInFolder(entry.Name), QString(kind + extension)))
                        tracks += entry.Name;
                }
            }
        }
    }
    return tracks;
}
