#include "platform/disc/RawDisc.h"

#include "platform/disc/Drives.h"
#include "platform/disc/IsoFolder.h"
#include "platform/disc/SplitImage.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <cdio/cdio.h>
#include <cdio/logging.h>

#include <QRegularExpression>
#include <QTemporaryDir>

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <limits>

struct RawDisc::Handle {
    std::unique_ptr<QTemporaryDir> Links; // null: none were needed
    std::unique_ptr<CdIo_t, decltype(&cdio_destroy)> Disc { nullptr, cdio_destroy };
    std::unique_ptr<SplitImage> Split; // in place of it
};

namespace {

// Folders and names of a video CD's films, and of one with songs.
constexpr const char* filmFolders[] = { "MPEGAV", "MPEG2" };
constexpr const char* filmMasks[] = { "avseq??.dat;avseq??.mpg", "music??.dat;music??.mpg" };

bool HasRoom(int64_t sector, std::span<std::byte> to)
{
    return sector >= 0 && sector + int64_t(to.size()) / RawDisc::SectorSize <= std::numeric_limits<lsn_t>::max();
}

// The image that a CUE sheet names, beside it. Empty: there is none, or no single one.
QString ImageOfSheet(const QString& sheet)
{
    constexpr int64_t longest = 1 << 20;
    static const QRegularExpression line(R"re(^[ \t]*FILE[ \t]+(?:"([^"]*)"|(\S+)))re",
        QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    const QString text = TextFromFile(ReadFile(sheet, longest).value_or(QByteArray()));
    QStringList names;
    for (const auto& found : line.globalMatch(text))
        names += found.captured(1) + found.captured(2);
    return names.size() == 1 ? FindIgnoringCase(NameFromElsewhere(names.front(), FolderOfFile(sheet))) : QString();
}

// libcdio looks for the image under the sheet's own name, so where it has another, links stand for both.
std::unique_ptr<QTemporaryDir> LinksFor(const QString& sheet, const QString& image)
{
    if (image.isEmpty() || image == sheet || image == WithExtension(sheet, u".bin"))
        return nullptr;
    auto folder = std::make_unique<QTemporaryDir>();
    const QByteArray place = folder->path().toLocal8Bit();
    const bool isDone = folder->isValid() && symlink(NativeName(sheet), place + "/disc.cue") == 0
        && symlink(NativeName(image), place + "/disc.bin") == 0;
    return isDone ? std::move(folder) : nullptr;
}

} // namespace

std::unique_ptr<RawDisc> RawDisc::Open(const QString& place)
{
    cdio_log_set_handler([](cdio_log_level_t, const char*) {}); // it would write to the terminal, or end the program
    const auto entry = LookAt(place);
    if (!entry || entry->IsFolder)
        return nullptr;
    if (auto split = SplitImage::Open(place)) {
        auto handle = std::make_unique<Handle>();
        handle->Split = std::move(split);
        return std::unique_ptr<RawDisc>(new RawDisc(std::move(handle)));
    }
    const bool isSheet = ExtensionOfFile(place).compare(u".cue", Qt::CaseInsensitive) == 0;
    const QString image = isSheet ? ImageOfSheet(place) : place;
    if (IsPipe(image))
        return nullptr;
    auto links = LinksFor(place, image);
    const QByteArray name = links ? links->path().toLocal8Bit() + "/disc.cue" : NativeName(place);
    auto handle = std::make_unique<Handle>(std::move(links),
        decltype(Handle::Disc)(
            cdio_open(name, place.startsWith(u"/dev/") ? DRIVER_DEVICE : DRIVER_UNKNOWN), cdio_destroy));
    if (!handle->Disc)
        return nullptr;
    std::unique_ptr<RawDisc> disc(new RawDisc(std::move(handle)));
    return disc->tracks.empty() ? nullptr : std::move(disc);
}

RawDisc::RawDisc(std::unique_ptr<Handle> given)
    : handle(std::move(given))
{
    if (handle->Split) {
        tracks = handle->Split->Tracks();
        return;
    }
    const CdIo_t* disc = handle->Disc.get();
    const int first = cdio_get_first_track_num(disc), count = cdio_get_num_tracks(disc);
    if (first < 1 || first > CDIO_CD_MAX_TRACKS || count > CDIO_CD_MAX_TRACKS)
        return;
    for (int number = first; number < first + count && number <= CDIO_CD_MAX_TRACKS; number++) {
        const lsn_t start = cdio_get_track_lsn(disc, track_t(number)),
                    last = cdio_get_track_last_lsn(disc, track_t(number));
        const bool isSound = cdio_get_track_format(disc, track_t(number)) == TRACK_FORMAT_AUDIO;
        if (start >= 0 && last >= start)
            tracks.push_back({ number, isSound, start, int64_t(last) + 1 });
    }
}

RawDisc::~RawDisc() = default;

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
    if (handle->Split)
        return handle->Split->Text(track);
    const cdtext_t* text = cdio_get_cdtext(handle->Disc.get());
    const auto field = [&](cdtext_field_t which) {
        const char* found = text ? cdtext_get_const(text, which, track_t(track)) : nullptr;
        return found ? TextFromBytes(found).trimmed() : QString();
    };
    return { field(CDTEXT_FIELD_TITLE), field(CDTEXT_FIELD_PERFORMER) };
}

std::vector<CDFilm> RawDisc::Films()
{
    std::vector<CDFilm> films;
    if (tracks.front().IsSound || handle->Split)
        return films;
    const int64_t end = tracks.back().End;
    const ReadIsoSector read = [&](int64_t sector, std::span<std::byte> to) {
        return sector < end
            && cdio_read_data_sectors(handle->Disc.get(), to.data(), lsn_t(sector), uint16_t(IsoSector), 1)
            == DRIVER_OP_SUCCESS;
    };
    const std::vector<IsoEntry> folders = EntriesOfIso(read, RootOfIso(read));
    for (const char* mask : filmMasks) {
        for (const char* place : filmFolders) {
            const auto folder = std::ranges::find(folders, QLatin1StringView(place), &IsoEntry::Name);
            if (folder == folders.end() || !folder->IsFolder)
                continue;
            for (const IsoEntry& file : EntriesOfIso(read, *folder)) {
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
    if (handle->Split)
        return handle->Split->ReadSound(sector, to);
    return HasRoom(sector, to)
        && cdio_read_audio_sectors(handle->Disc.get(), to.data(), lsn_t(sector), uint32_t(to.size() / SectorSize))
        == DRIVER_OP_SUCCESS;
}

bool RawDisc::ReadFilm(int64_t sector, std::span<std::byte> to)
{
    constexpr size_t place = SectorSize - M2RAW_SECTOR_SIZE;
    if (!HasRoom(sector, to) || handle->Split)
        return false;
    for (size_t at = 0; at + SectorSize <= to.size(); at += SectorSize, sector++) {
        if (cdio_read_mode2_sector(handle->Disc.get(), to.data() + at + place, lsn_t(sector), true)
            != DRIVER_OP_SUCCESS)
            return false;
    }
    return true;
}
