/*
 * Finds the raw sectors of a video CD's film and lays a TCDXAStream over them, which gives out the
 * film's own bytes. The sectors come from a drive through TDiscFilm, from a copied track, or from
 * a part of a disc image. FilmIn is the last step of each way and checks that there is a film.
 * Whatever can't be opened ends in EOpenFailed, never in a null result.
 */
#include "sources/discs/CDXAReader.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/disc/DiscTrack.h"
#include "platform/disc/RawDisc.h"
#include "sources/archives/ISOStream.h"
#include "sources/archives/ImageFiles.h"
#include "sources/discs/CDXAStream.h"

namespace {

// A film on a disc, as raw sectors. A drive reads many at once as fast as one.
class TDiscFilm : public IByteSource {
public:
    TDiscFilm(std::unique_ptr<RawDisc> disc, const CDFilm& film)
        : disc(std::move(disc))
        , film(film)
    {
    }

    int64_t Size() override { return (film.End - film.Start) * RawDisc::SectorSize; }
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { isInterrupted = interrupted; }

    // Short only at the film's end: a place that can't be read gives zeros, while an interruption
    // throws and drops what was gathered.
    size_t ReadAt(int64_t position, std::span<std::byte> to) override
    {
        std::lock_guard hold(lock);
        size_t had = 0;
        while (had < to.size() && position >= 0 && position + int64_t(had) < Size()) {
            const int64_t at = position + int64_t(had);
            Fill(at / RawDisc::SectorSize);
            const auto from = std::span(block).subspan(size_t(at - blockStart * RawDisc::SectorSize));
            const size_t count = std::min(from.size(), to.size() - had);
            std::copy_n(from.begin(), count, to.begin() + ptrdiff_t(had));
            had += count;
        }
        return had;
    }

private:
    void Fill(int64_t sector)
    {
        constexpr int64_t sectorsAtOnce = 16;
        // The block's size is also the count of sectors held, so the empty block at the start
        // matches nothing.
        if (sector >= blockStart && sector < blockStart + int64_t(block.size()) / RawDisc::SectorSize)
            return;
        // Asked only before the drive is used; sectors already in the block are still given out.
        if (isInterrupted)
            throw EReadFailed("interrupted");
        // At sector 90 of a film of 100 this tries 10 sectors, then sector 90 alone. If that fails
        // too, the block still stands for this one sector, so ReadAt moves on.
        for (const int64_t count : { std::min(film.End - film.Start - sector, sectorsAtOnce), int64_t(1) }) {
            blockStart = sector;
            block.assign(size_t(count) * RawDisc::SectorSize, std::byte(0));
            if (disc->ReadFilm(film.Start + sector, block))
                return;
        }
    }

    const std::unique_ptr<RawDisc> disc;
    const CDFilm film;
    std::atomic<bool> isInterrupted { false };

    std::mutex lock;              // guards what follows
    std::vector<std::byte> block; // a sector that can't be read is empty
    int64_t blockStart = 0;
};

std::shared_ptr<IByteSource> OpenDiscFilm(const DiscTrack& track)
{
    auto disc = RawDisc::Open(track.Drive);
    if (!disc)
        return nullptr;
    const std::vector<CDFilm> films = disc->Films();
    // The list is a copy, so the film found in it stays valid when the disc is moved into
    // TDiscFilm.
    const auto film = std::ranges::find_if(
        films, [&](const CDFilm& each) { return each.Place.compare(track.Film, Qt::CaseInsensitive) == 0; });
    return film == films.end() ? nullptr : std::make_shared<TDiscFilm>(std::move(disc), *film);
}

std::shared_ptr<IByteSource> FilmIn(std::shared_ptr<IByteSource> sectors)
{
    auto stream = std::make_shared<TCDXAStream>();
    if (!sectors || !stream->Open(std::move(sectors)))
        throw EOpenFailed(E_FAIL);
    return stream;
}

} // namespace

Guid TCDXAReader::ClassId() const { return CLSID_CDXAReader; }

std::shared_ptr<IByteSource> TCDXAReader::Open(const QString& name)
{
    if (const auto track = FindDiscTrack(name); track && !track->Film.isEmpty())
        return FilmIn(Guard(OpenDiscFilm(*track)));
    const auto file = Guard(std::make_shared<TFileSection>());
    if (const Result opened = file->Open(name); Failed(opened))
        throw EOpenFailed(opened);
    std::array<std::byte, 12> start {};
    constexpr QByteArrayView riff = "RIFF", kind = "CDXA";
    // A file shorter than 12 bytes leaves zeros at the end and so fails the test for the kind.
    file->ReadAt(0, start);
    const QByteArrayView text(start.data(), qsizetype(start.size()));
    if (!text.startsWith(riff) || !text.endsWith(kind))
        throw EOpenFailed(E_FAIL);
    // The header stays in front, as TCDXAStream recognises it and passes over it.
    return FilmIn(file);
}

Guid TISOCDXAReader::ClassId() const { return CLSID_ISOCDXAReader; }

std::shared_ptr<IByteSource> TISOCDXAReader::Open(const QString& name)
{
    const auto image = Guard(std::make_shared<TFileSection>());
    if (const Result opened = image->Open(name); Failed(opened))
        throw EOpenFailed(opened);
    const auto layout = FindSectors(*image);
    // The stream needs whole raw sectors with their subheaders; an image that holds only the data
    // of each has none.
    if (!layout || layout->FrameSize != RawDisc::SectorSize)
        throw EOpenFailed(E_FAIL);
    const auto film = FindFilmInImage(*image, *layout);
    if (!film)
        throw EOpenFailed(E_FAIL);
    constexpr int64_t sectorData = 2048; // as the directory counts
    // The directory's size must be turned into raw sectors, rounded up: 5000 bytes are 3 sectors,
    // each taken with all its raw bytes.
    image->Narrow(
        film->FirstSector * RawDisc::SectorSize, (film->Size + sectorData - 1) / sectorData * RawDisc::SectorSize);
    return FilmIn(image);
}
