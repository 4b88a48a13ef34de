/*
 * Reads a CUE sheet and the images it names as one CD of raw sectors. Open goes through the sheet
 * line by line: FILE lines add parts, which lie end to end, TRACK lines add tracks that span the
 * current part, and INDEX lines narrow them. Read then finds the part a sector lies in, opens its
 * file when it isn't the one in use, and goes on into the next part where one ends. The parts must
 * not change after Open, as openPart points into them.
 */
#include "platform/disc/SheetImage.h"

#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr int mostTracks = 99;

} // namespace

std::unique_ptr<SheetImage> SheetImage::Open(const QString& sheet)
{
    constexpr int64_t longest = 1 << 20;
    constexpr int64_t secondsOfMinute = 60;
    // The groups are the word, a quoted or a bare value, and what follows it. FILE "My disc.bin"
    // BINARY gives the value My disc.bin and the kind BINARY; INDEX 01 03:10:20 has the time as
    // its kind.
    static const QRegularExpression pattern(
        R"re(^\s*(\w+)\s+(?:"([^"]*)"|(\S+))(?:\s+(\S+))?)re", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression place(R"(^(\d+):(\d+):(\d+)$)");
    if (ExtensionOfFile(sheet).compare(u".cue", Qt::CaseInsensitive) != 0)
        return nullptr;
    auto image = std::make_unique<SheetImage>();
    std::vector<CDTrack>& tracks = image->tracks;
    // A sheet that can't be read counts as an empty one: it yields no tracks, and so null.
    for (const QString& line : TextFromFile(ReadFile(sheet, longest).value_or(QByteArray())).split('\n')) {
        const auto found = pattern.match(line);
        const QString word = found.captured(1).toUpper(), kind = found.captured(4).toUpper();
        const QString value = found.captured(2) + found.captured(3);
        // Stays 0 until the first TRACK, so that titles before it go to the whole disc.
        const int last = tracks.empty() ? 0 : tracks.back().Number;
        if (word == u"FILE") {
            if (!image->AddPart(value, kind, sheet))
                return nullptr;
        } else if (word == u"TITLE") {
            image->texts[last].Title = value;
        } else if (word == u"PERFORMER") {
            image->texts[last].Performer = value;
        } else if (image->parts.empty()) {
            // of the whole
        } else if (word == u"TRACK") {
            const int number = value.toInt();
            // Numbers must rise from at least 1, which keeps 0 free for the texts of the whole and
            // rules out duplicates.
            if (number <= last || number > mostTracks)
                return nullptr;
            tracks.push_back({ number, kind == u"AUDIO", image->parts.back().Start, image->parts.back().End });
        } else if (const auto at = place.match(kind); word == u"INDEX" && value.toInt() == 1 && at.hasMatch()) {
            if (tracks.empty())
                return nullptr;
            const int64_t seconds = at.captured(1).toInt() * secondsOfMinute + at.captured(2).toInt();
            CDTrack& track = tracks.back();
            // The time counts from the beginning of the part, not of the disc: 03:10:20 is 190 *
            // 75 + 20 = 14270 sectors into it. It can't pass the end of the part.
            track.Start = std::min(
                image->parts.back().Start + seconds * RawDisc::SectorsOfSecond + at.captured(3).toInt(), track.End);
            if (tracks.size() > 1) // it may have begun in the same part
                tracks[tracks.size() - 2].End = std::min(tracks[tracks.size() - 2].End, track.Start);
        }
    }
    std::erase_if(tracks, [](const CDTrack& track) { return track.End <= track.Start; });
    return tracks.empty() ? nullptr : std::move(image);
}

// A sheet that was renamed together with its image still has the old name in it.
bool SheetImage::AddPart(const QString& name, const QString& kind, const QString& sheet)
{
    QString found = FindIgnoringCase(NameFromElsewhere(name, FolderOfFile(sheet)));
    // Only the first part may be sought under the sheet's own name; for later ones this would find
    // the same image again.
    if (found.isEmpty() && parts.empty())
        found = FindIgnoringCase(WithExtension(sheet, u".bin"));
    const auto entry = found.isEmpty() ? std::nullopt : LookAt(found);
    if (!entry || entry->IsFolder || (kind != u"BINARY" && kind != u"MOTOROLA") || parts.size() >= mostTracks)
        return false;
    const int64_t start = parts.empty() ? 0 : parts.back().End;
    // Bytes after the last whole sector are left out. Images of 10 and 5 sectors become 0 to 10
    // and 10 to 15.
    parts.push_back({ found, kind == u"MOTOROLA", start, start + entry->Size / RawDisc::SectorSize });
    return true;
}

CDText SheetImage::Text(int track) const
{
    const auto found = texts.find(track);
    return found == texts.end() ? CDText() : found->second;
}

bool SheetImage::Read(int64_t sector, std::span<std::byte> to)
{
    while (!to.empty()) {
        // The first part that ends after the sector: with ends at 10 and 15, sector 10 lies in the
        // second. Parts without sectors are passed over.
        const auto part = std::ranges::upper_bound(parts, sector, {}, &Part::End);
        if (sector < 0 || part == parts.end())
            return false;
        if (openPart != &*part) {
            // Forgotten before the file is replaced, so that after a failed opening the next call
            // tries again.
            openPart = nullptr;
            file = std::make_unique<PatientFile>();
            file->PassOverSpots();
            if (Failed(file->Open(part->Name)))
                return false;
            openPart = &*part;
        }
        const int64_t count = std::min(part->End - sector, int64_t(to.size()) / RawDisc::SectorSize);
        const auto now = to.first(size_t(count) * RawDisc::SectorSize);
        size_t actual = 0;
        // Less than a sector of room gives an empty span, and without this check the loop would
        // never end.
        if (now.empty() || Failed(file->Read((sector - part->Start) * RawDisc::SectorSize, now, actual))
            || actual < now.size())
            return false;
        // Swaps the bytes of each sample, so that the low one goes first as in other images. Whole
        // sectors have an even size.
        for (size_t i = 0; part->IsSwapped && i < now.size(); i += 2)
            std::swap(now[i], now[i + 1]);
        to = to.subspan(now.size());
        sector += count;
    }
    return true;
}
