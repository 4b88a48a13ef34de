#include "sources/archives/ISOStream.h"

#include <QStringList>

namespace {

constexpr int sectorData = 2048;
constexpr int firstDescriptor = 16; // the sector where a disc describes itself

} // namespace

// https://www.ecma-international.org/publications-and-standards/standards/ecma-119/ section 8
std::optional<TSectorLayout> FindSectors(IByteSource& image)
{
    constexpr struct {
        int FrameSize, Header;
    } layouts[] = { { 2048, 0 }, { 2352, 16 }, { 2352, 24 }, { 2336, 8 }, { 2448, 16 }, { 2448, 24 } };
    constexpr QByteArrayView mark = "\1CD001";
    for (const auto& layout : layouts) {
        std::byte start[6] {};
        image.ReadAt(int64_t(firstDescriptor) * layout.FrameSize + layout.Header, start);
        if (QByteArrayView(start, sizeof start) == mark)
            return TSectorLayout { layout.Header, layout.FrameSize };
    }
    return {};
}

TISOStream::TISOStream(
    std::shared_ptr<IByteSource> image, const TSectorLayout& layout, int64_t firstSector, int64_t size)
    : image(std::move(image))
    , layout(layout)
    , firstSector(firstSector)
    , size(size)
{
}

size_t TISOStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    if (position < 0 || position >= size)
        return 0;
    const auto wanted = size_t(std::min<int64_t>(size - position, int64_t(to.size())));
    size_t had = 0;
    while (had < wanted) {
        const int64_t at = position + int64_t(had), within = at % sectorData;
        const bool isPlain = layout.FrameSize == sectorData;
        const size_t part = isPlain ? wanted - had : std::min(wanted - had, size_t(sectorData - within));
        const int64_t place = layout.Start + (firstSector + at / sectorData) * layout.FrameSize + within;
        const size_t got = image->ReadAt(place, to.subspan(had, part));
        had += got;
        if (got < part)
            break; // the image was cut short
    }
    return had;
}

bool IsVCDVideoPath(const QString& path)
{
    static const QStringList parts { "mpegav/avseq", "mpeg2/avseq", "mpegav/music", "mpeg2/music", ".avi", ".mpg" };
    const QString place = path.toLower().replace(u'\\', u'/');
    return std::ranges::any_of(parts, [&](const QString& part) { return place.contains(part); });
}
