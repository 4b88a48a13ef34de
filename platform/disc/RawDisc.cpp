/*
 * Gives the tracks, texts, films and raw sectors of a CD, either from a drive through libcdio or
 * from a SheetImage. Open fills just one of the two in the handle, and the methods that read ask
 * which it is. The constructor lists the tracks once; FindSound and Films work from that list.
 * Films reads the disc's file system through IsoFolder to learn where each film lies, and its
 * sectors are then meant for ReadFilm.
 */
#include "platform/disc/RawDisc.h"

#include "platform/disc/Drives.h"
#include "platform/disc/IsoFolder.h"
#include "platform/disc/SheetImage.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"

#include <cdio/cdio.h>
#include <cdio/logging.h>

#include <algorithm>
#include <cstring>
#include <limits>

struct RawDisc::Handle {
    std::unique_ptr<SheetImage> Image;
    std::unique_ptr<CdIo_t, decltype(&cdio_destroy)> Drive { nullptr, cdio_destroy }; // in place of it
};

namespace {

// Folders and names of a video CD's films, and of one with songs.
constexpr const char* filmFolders[] = { "MPEGAV", "MPEG2" };
constexpr const char* filmMasks[] = { "avseq??.dat;avseq??.mpg", "music??.dat;music??.mpg" };

// libcdio counts sectors in a narrower type than int64_t, and a larger number would be cut to a
// wrong one in the cast. This is asked before the casts in ReadSound and ReadFilm.
bool HasRoom(int64_t sector, std::span<std::byte> to)
{
    return sector >= 0 && sector + int64_t(to.size()) / RawDisc::SectorSize <= std::numeric_limits<lsn_t>::max();
}

// The data of a raw sector: the byte before says where they begin.
// https://ecma-international.org/publications-and-standards/standards/ecma-130/ section 14
bool ReadData(SheetImage& image, int64_t sector, std::span<std::byte> to)
{
    constexpr size_t mode = 15, plainData = 16, filmData = 24;
    std::array<std::byte, RawDisc::SectorSize> raw;
    if (!image.Read(sector, raw))
        return false;
    // Copies the 2048 bytes of one sector, however large `to` is, so it must have room for them.
    // In mode 2 they begin at 24, after a subheader, else at 16.
    std::copy_n(raw.begin() + (raw[mode] == std::byte(2) ? filmData : plainData), IsoSector, to.begin());
    return true;
}

} // namespace

std::unique_ptr<RawDisc> RawDisc::Open(const QString& place)
{
    auto handle = std::make_unique<Handle>();
    if (IsDrive(place)) {
        cdio_log_set_handler(
            [](cdio_log_level_t, const char*) {}); // it would write to the terminal, or end the program
        handle->Drive.reset(cdio_open(NativeName(place), DRIVER_DEVICE));
    } else {
        handle->Image = SheetImage::Open(place);
    }
    if (!handle->Drive && !handle->Image)
        return nullptr;
    std::unique_ptr<RawDisc> disc(new RawDisc(std::move(handle)));
    // A disc without tracks is refused here, and Films relies on that when it takes the first and
    // the last one.
    return disc->tracks.empty() ? nullptr : std::move(disc);
}

RawDisc::RawDisc(std::unique_ptr<Handle> given)
    : handle(std::move(given))
{
    if (handle->Image) {
        tracks = handle->Image->Tracks();
        return;
    }
    const CdIo_t* disc = handle->Drive.get();
    const int first = cdio_get_first_track_num(disc), count = cdio_get_num_tracks(disc);
    // The numbers by which libcdio reports a failure lie outside these bounds; the list then stays
    // empty, and Open returns null.
    if (first < 1 || first > CDIO_CD_MAX_TRACKS || count > CDIO_CD_MAX_TRACKS)
        return;
    for (int number = first; number < first + count && number <= CDIO_CD_MAX_TRACKS; number++) {
        const lsn_t start = cdio_get_track_lsn(disc, track_t(number)),
                    last = cdio_get_track_last_lsn(disc, track_t(number));
        const bool isSound = cdio_get_track_format(disc, track_t(number)) == TRACK_FORMAT_AUDIO;
        // End is the sector after the last: a track from 0 to 14999 ends at 15000, which is 200
        // seconds. A track whose place is unknown has a negative start and is left out.
        if (start >= 0 && last >= start)
            tracks.push_back({ number, isSound, start, int64_t(last) + 1 });
    }
}

RawDisc::~RawDisc() = default;

// Steps over at most four data tracks: if 1 to 4 hold data and 5 has sound, asking for 1 gives 5,
// but if 5 holds data too, it gives null. A number that isn't in the list gives null as well. The
// pointer leads into the list and lives as long as the disc.
const CDTrack* RawDisc::FindSound(int number) const
{
    constexpr int mostDataTracks = 4;
    auto found = std::ranges::find(tracks, number, &CDTrack::Number);
    for (int passed = 0; found != tracks.end() && !found->IsSound && passed < mostDataTracks; passed++)
        found++;
    return found == tracks.end() || !found->IsSound ? nullptr : &*found;
}

CDText RawDisc::Text(int track) const
{
    if (handle->Image)
        return handle->Image->Text(track);
    const cdtext_t* text = cdio_get_cdtext(handle->Drive.get());
    const auto field = [&](cdtext_field_t which) {
        // Without CD-Text, or without this field, the string is empty.
        const char* found = text ? cdtext_get_const(text, which, track_t(track)) : nullptr;
        return found ? TextFromBytes(found).trimmed() : QString();
    };
    return { field(CDTEXT_FIELD_TITLE), field(CDTEXT_FIELD_PERFORMER) };
}

std::vector<CDFilm> RawDisc::Films()
{
    std::vector<CDFilm> films;
    if (tracks.front().IsSound)
        return films;
    const int64_t end = tracks.back().End;
    // Gives IsoFolder one sector of 2048 bytes at a time, from either source.
    const ReadIsoSector read = [&](int64_t sector, std::span<std::byte> to) {
        if (handle->Image)
            return ReadData(*handle->Image, sector, to);
        return sector < end
            && cdio_read_data_sectors(handle->Drive.get(), to.data(), lsn_t(sector), uint16_t(IsoSector), 1)
            == DRIVER_OP_SUCCESS;
    };
    const std::vector<IsoEntry> folders = EntriesOfIso(read, RootOfIso(read));
    // The masks are the outer loop, so films called "avseq" from both folders come before those
    // called "music". Within a folder they keep the order of its records.
    for (const char* mask : filmMasks) {
        for (const char* place : filmFolders) {
            const auto folder = std::ranges::find(folders, QLatin1StringView(place), &IsoEntry::Name);
            if (folder == folders.end() || !folder->IsFolder)
                continue;
            for (const IsoEntry& file : EntriesOfIso(read, *folder)) {
                // A sector begun counts as a whole one: 2049 bytes take two. A size that leads
                // past the last track is cut to its end.
                const int64_t last = file.Sector + (file.Size + IsoSector - 1) / IsoSector;
                if (!file.IsFolder && file.Sector < end && MatchesMask(file.Name, QString(mask)))
                    films.push_back({ QString("/%1/%2").arg(place, file.Name), file.Sector, std::min(last, end) });
            }
        }
    }
    return films;
}

bool RawDisc::ReadSound(int64_t sector, std::span<std::byte> to)
{
    if (handle->Image)
        return handle->Image->Read(sector, to);
    return HasRoom(sector, to)
        && cdio_read_audio_sectors(handle->Drive.get(), to.data(), lsn_t(sector), uint32_t(to.size() / SectorSize))
        == DRIVER_OP_SUCCESS;
}

bool RawDisc::ReadFilm(int64_t sector, std::span<std::byte> to)
{
    // 2352 less the 2336 bytes that the drive gives leaves 16. Each sector is put that far into
    // its place, so that its data lie where they do in a raw one from an image.
    constexpr size_t place = SectorSize - M2RAW_SECTOR_SIZE;
    if (handle->Image)
        return handle->Image->Read(sector, to);
    if (!HasRoom(sector, to))
        return false;
    // Goes sector by sector, because the gap of 16 bytes comes before each. After a failure those
    // already read remain in `to`.
    for (size_t at = 0; at + SectorSize <= to.size(); at += SectorSize, sector++) {
        if (cdio_read_mode2_sector(handle->Drive.get(), to.data() + at + place, lsn_t(sector), true)
            != DRIVER_OP_SUCCESS)
            return false;
    }
    return true;
}
