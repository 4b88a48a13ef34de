/*
 * Joins the several images named by a CUE sheet into one row of sectors from which songs are read.
 * Open builds parts and tracks in one pass over the lines, and each line works on what those
 * before it left: the last part and the last track. ReadSound turns a sector of the whole into a
 * place in one of the files and keeps that file open for the next call. As openPart points into
 * the list of parts, that list has to stay as it is once Open is done.
 */
#include "platform/disc/SplitImage.h"

#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QRegularExpression>

#include <algorithm>

std::unique_ptr<SplitImage> SplitImage::Open(const QString& sheet)
{
    constexpr int64_t longest = 1 << 20;
    constexpr int secondsOfMinute = 60;
    static const QRegularExpression pattern(
        R"re(^\s*(\w+)\s+(?:"([^"]*)"|(\S+))(?:\s+(\S+))?)re", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression place(R"(^(\d+):(\d+):(\d+)$)");
    if (ExtensionOfFile(sheet).compare(u".cue", Qt::CaseInsensitive) != 0)
        return nullptr;
    auto image = std::make_unique<SplitImage>();
    std::vector<CDTrack>& tracks = image->tracks;
    for (const QString& line : TextFromFile(ReadFile(sheet, longest).value_or(QByteArray())).split('\n')) {
        const auto found = pattern.match(line);
        const QString word = found.captured(1).toUpper(), kind = found.captured(4).toUpper();
        const QString value = found.captured(2) + found.captured(3);
        // Chosen before a TRACK line adds its track, so a title goes to the track of the lines
        // above it, or to 0 if there is none yet. The reference holds, since a map doesn't move
        // its elements.
        CDText& text = image->texts[tracks.empty() ? 0 : tracks.back().Number];
        if (word == u"FILE") {
            // The name is sought from the sheet's own folder and without regard to case. One
            // missing image makes the whole sheet fail.
            const QString name = FindIgnoringCase(NameFromElsewhere(value, FolderOfFile(sheet)));
            if (kind != u"BINARY" || name.isEmpty() || !image->AddPart(name))
                return nullptr;
        } else if (image->parts.empty()) {
            // of the whole
        } else if (word == u"TRACK") {
            // At first a track takes up its whole part, which is right for an image with a single
            // song. A number that can't be read becomes 0, and the track is dropped at the end.
            tracks.push_back({ value.toInt(), kind == u"AUDIO", image->parts.back().Start, image->parts.back().End });
        } else if (const auto at = place.match(kind); word == u"INDEX" && value.toInt() == 1 && at.hasMatch()) {
            if (tracks.empty())
                return nullptr;
            const int seconds = at.captured(1).toInt() * secondsOfMinute + at.captured(2).toInt();
            CDTrack& track = tracks.back();
            // With a part that begins at sector 1000, INDEX 01 00:02:00 moves the track to 1000 +
            // 2 * 75 = 1150. The sectors before that then belong to no track if it is the first in
            // its part.
            track.Start = std::min(
                image->parts.back().Start + int64_t(seconds) * RawDisc::SectorsOfSecond + at.captured(3).toInt(),
                track.End);
            if (tracks.size() > 1) // it may have begun in the same part
                tracks[tracks.size() - 2].End = std::min(tracks[tracks.size() - 2].End, track.Start);
        }
        if (word == u"TITLE")
            text.Title = value;
        else if (word == u"PERFORMER")
            text.Performer = value;
    }
    std::erase_if(tracks, [](const CDTrack& track) { return track.Number < 1 || track.End <= track.Start; });
    // At least two images are needed; a sheet with a single one gives null even when it is in
    // order.
    return image->parts.size() > 1 && !tracks.empty() ? std::move(image) : nullptr;
}

bool SplitImage::AddPart(const QString& fileName)
{
    const auto entry = LookAt(fileName);
    if (!entry || entry->IsFolder)
        return false;
    const int64_t start = parts.empty() ? 0 : parts.back().End;
    // Counts whole sectors only: 5000 bytes make 2, and the 296 left over are never read.
    parts.push_back({ fileName, start, start + entry->Size / RawDisc::SectorSize });
    return true;
}

CDText SplitImage::Text(int track) const
{
    const auto found = texts.find(track);
    return found == texts.end() ? CDText() : found->second;
}

bool SplitImage::ReadSound(int64_t sector, std::span<std::byte> to)
{
    while (!to.empty()) {
        // Compares with the ends, which don't fall from part to part, as the search needs. A
        // sector at or after the last end gives no part, and the read fails.
        const auto part = std::ranges::upper_bound(parts, sector, {}, &Part::End);
        if (sector < 0 || part == parts.end())
            return false;
        if (openPart != &*part) {
            openPart = nullptr;
            file = std::make_unique<PatientFile>();
            if (Failed(file->Open(part->Name)))
                return false;
            openPart = &*part;
        }
        // Reads no further than the end of the part. Of 8 sectors from 7 on, with an end at 10, it
        // takes 3, and the next round takes 5 from the part after it.
        const int64_t count = std::min(part->End - sector, int64_t(to.size()) / RawDisc::SectorSize);
        const auto now = to.first(size_t(count) * RawDisc::SectorSize);
        size_t actual = 0;
        // A short read counts as a failure; what earlier rounds put in `to` stays there.
        if (now.empty() || Failed(file->Read((sector - part->Start) * RawDisc::SectorSize, now, actual))
            || actual < now.size())
            return false;
        to = to.subspan(now.size());
        sector += count;
    }
    return true;
}
