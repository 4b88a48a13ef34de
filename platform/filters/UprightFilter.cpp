#include "platform/filters/UprightFilter.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/graph/Formats.h"

#include <bit>
#include <cstring>

namespace {

template <class Byte> struct Rows {
    Byte* first;
    ptrdiff_t pitch;

    Byte* operator[](int row) const { return first + row * pitch; }
    Rows Reversed(int count) const { return { (*this)[count - 1], -pitch }; }
};
using From = Rows<const uint8_t>;
using To = Rows<uint8_t>;

// So many ones and as many zeros in turn, from the lowest bit.
constexpr uint64_t LowerHalves(int bits) { return ~uint64_t(0) / ((uint64_t(1) << bits) + 1); }

// A square of pixels whose rows are 64 bits each: halves change places across the diagonal, then quarters, and so on.
template <int bytes> void TransposeSquare(From from, To to)
{
    static_assert(std::endian::native == std::endian::little);
    constexpr int side = 8 / bytes;
    uint64_t rows[side];
#pragma GCC unroll 8
    for (int i = 0; i < side; i++)
        std::memcpy(&rows[i], from[i], 8);
#pragma GCC unroll 3
    for (int step = side / 2; step > 0; step /= 2) {
        const int bits = step * bytes * 8;
#pragma GCC unroll 8
        for (int i = 0; i < side; i++) {
            if (i & step)
                continue;
            const uint64_t difference = (rows[i] >> bits ^ rows[i + step]) & LowerHalves(bits);
            rows[i] ^= difference << bits;
            rows[i + step] ^= difference;
        }
    }
#pragma GCC unroll 8
    for (int i = 0; i < side; i++)
        std::memcpy(to[i], &rows[i], 8);
}

// `size` is that of the source. In bands, whose rows stay in the cache.
template <int bytes> void Transpose(From from, To to, QSize size)
{
    constexpr int side = 8 % bytes == 0 ? 8 / bytes : 1, band = 64;
    const int width = size.width() / side * side, height = size.height() / side * side;
    const auto copy = [&](int x, int y) { std::memcpy(to[x] + y * bytes, from[y] + x * bytes, bytes); };
    for (int top = 0; top < height; top += band) {
        for (int x = 0; x < width; x += side) {
            for (int y = top; y < std::min(top + band, height); y += side) {
                if constexpr (side > 1)
                    TransposeSquare<bytes>({ from[y] + x * bytes, from.pitch }, { to[x] + y * bytes, to.pitch });
                else
                    copy(x, y);
            }
        }
    }
    for (int y = 0; y < size.height(); y++) {
        for (int x = y < height ? width : 0; x < size.width(); x++)
            copy(x, y);
    }
}

// In words of 64 bits where pixels fill them: halves change places, then quarters, and so on.
template <int bytes> void MirrorRow(const uint8_t* from, uint8_t* to, int width)
{
    const int length = width * bytes;
    int at = 0;
    for (; 8 % bytes == 0 && at + 8 <= length; at += 8) {
        uint64_t word;
        std::memcpy(&word, from + length - 8 - at, 8);
#pragma GCC unroll 3
        for (int bits = 32; bits >= bytes * 8; bits /= 2)
            word = (word & LowerHalves(bits)) << bits | (word >> bits & LowerHalves(bits));
        std::memcpy(to + at, &word, 8);
    }
    for (; at < length; at += bytes)
        std::memcpy(to + at, from + length - bytes - at, bytes);
}

template <int bytes> void TurnPlane(From from, To to, QSize size, Orientation orientation)
{
    if (orientation.flipped)
        to = to.Reversed(orientation.transposed ? size.width() : size.height());
    if (orientation.transposed)
        return Transpose<bytes>(orientation.mirrored ? from.Reversed(size.height()) : from, to, size);
    for (int y = 0; y < size.height(); y++) {
        if (orientation.mirrored)
            MirrorRow<bytes>(from[y], to[y], size.width());
        else
            std::memcpy(to[y], from[y], size_t(size.width()) * bytes);
    }
}

// The index is the bytes of a pixel; null: there are no such.
constexpr void (*turnPlane[])(From, To, QSize, Orientation) = { nullptr, TurnPlane<1>, TurnPlane<2>, TurnPlane<3>,
    TurnPlane<4>, nullptr, TurnPlane<6>, nullptr, TurnPlane<8> };

// Every pixel of every plane has bytes of its own, and chroma is as fine across as down where the two change places.
bool CanTurn(AVPixelFormat format, Orientation orientation)
{
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(format);
    if (!about || (about->flags & (AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_BITSTREAM | AV_PIX_FMT_FLAG_BAYER)))
        return false;
    if (about->log2_chroma_w && !(about->flags & AV_PIX_FMT_FLAG_PLANAR))
        return false;
    const auto isWhole = [](const AVComponentDescriptor& one) {
        return size_t(one.step) < std::size(turnPlane) && turnPlane[one.step];
    };
    return std::all_of(about->comp, about->comp + about->nb_components, isWhole)
        && (!orientation.transposed || about->log2_chroma_w == about->log2_chroma_h);
}

void Turn(const Frame& from, const Frame& to, Orientation orientation)
{
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(from.format);
    int bytes[4];
    av_image_fill_max_pixsteps(bytes, nullptr, about);
    const QSize chroma(AV_CEIL_RSHIFT(from.size.width(), about->log2_chroma_w),
        AV_CEIL_RSHIFT(from.size.height(), about->log2_chroma_h));
    for (int i = 0; i < 4 && bytes[i]; i++) {
        turnPlane[bytes[i]]({ from.plane[i], from.pitch[i] }, { const_cast<uint8_t*>(to.plane[i]), to.pitch[i] },
            i == 1 || i == 2 ? chroma : from.size, orientation);
    }
}

} // namespace

UprightFilter::UprightFilter(Orientation orientation)
    : orientation(orientation)
{
}

Orientation UprightFilter::StillNeededAt(OutputPin& pin)
{
    for (OutputPin* above = &pin; above && !dynamic_cast<UprightFilter*>(&above->filter);) {
        if (const auto source = Query<IOrientedPictures>(above))
            return source->PictureOrientation();
        const auto inputs = InputsOf(above->filter);
        above = inputs.empty() ? nullptr : inputs.front()->Peer();
    }
    return {};
}

MediaType UprightFilter::Upright(const MediaType& type) const
{
    const QSize size = orientation.transposed ? PictureSizeOf(type).transposed() : PictureSizeOf(type);
    const QSize aspect = orientation.transposed ? AspectOf(type).transposed() : AspectOf(type);
    const QSize memory(FFALIGN(size.width(), 32), FFALIGN(size.height(), 2));
    MediaType upright = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, type.subtype);
    auto& header = *upright.Edit<VideoInfoHeader2>();
    header.rcSource = header.rcTarget = { 0, 0, size.width(), size.height() };
    header.AvgTimePerFrame = FrameTimeOf(type);
    header.dwPictAspectRatioX = uint32_t(aspect.width());
    header.dwPictAspectRatioY = uint32_t(aspect.height());
    header.dwControlFlags = ControlFlagsFor(ColourOf(type));
    BitmapInfoHeader& bitmap = header.bmiHeader = *BitmapOf(type);
    bitmap.biSize = sizeof bitmap;
    bitmap.biWidth = memory.width();
    bitmap.biHeight = bitmap.biCompression == BI_RGB ? -memory.height() : memory.height();
    bitmap.biSizeImage =
        uint32_t(std::max(av_image_get_buffer_size(PixelsOf(type), memory.width(), memory.height(), 1), 0));
    upright.fixedSizeSamples = true;
    upright.sampleSize = bitmap.biSizeImage;
    return upright;
}

bool UprightFilter::AcceptsInput(const MediaType& type) const
{
    if (!BitmapOf(type) || PictureSizeOf(type).isEmpty() || !CanTurn(PixelsOf(type), orientation))
        return false;
    const InputPin* below = Output().Peer();
    return !below || below->Accepts(Upright(type));
}

bool UprightFilter::AcceptsOutput(const MediaType& type) const { return CanTurn(PixelsOf(type), orientation); }

std::shared_ptr<Allocator> UprightFilter::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    constexpr int onTheirWay = 8; // one on the screen, the others due soon
    return offered ? offered : std::make_shared<Allocator>(onTheirWay, 0);
}

Result UprightFilter::Receive(SampleRef sample)
{
    const Frame from = FrameOf(sample);
    if (!from.plane[0] || sample->preroll)
        return S_OK;
    const MediaType type = Upright(*sample->type);
    if (type != Output().Type() && Failed(Output().ChangeType(type)))
        return VFW_E_TYPE_NOT_ACCEPTED;
    SampleRef upright = Output().GetBuffer(type.sampleSize);
    if (!upright)
        return S_FALSE;
    static_cast<SampleProperties&>(*upright) = *sample;
    upright->type = Output().SharedType();
    upright->SetLength(type.sampleSize);
    if (const Frame to = FrameOf(upright); to.plane[0])
        Turn(from, to, orientation);
    return Output().Deliver(std::move(upright));
}
