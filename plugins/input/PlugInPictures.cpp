#include "plugins/input/PlugInPictures.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <vantorel/plugins.h>

#include <algorithm>
#include <cstring>

struct TPlugInPixels {
    uint32_t Code;
    Guid Subtype;
    uint32_t Compression;
    int BitCount;
    enum TLayout { Packed, LowestFirst, Planes, ChromaPlanes16 } Layout;
};

namespace {

using enum TPlugInPixels::TLayout;

const TPlugInPixels formats[] = {
    { FourCC("YUY2"), MEDIASUBTYPE_YUY2, FourCC("YUY2"), 16, Packed },
    { FourCC("UYVY"), MEDIASUBTYPE_UYVY, FourCC("UYVY"), 16, Packed },
    { FourCC("YVU9"), SubtypeOfPixels(AV_PIX_FMT_YUV410P), FourCC("YVU9"), 9, ChromaPlanes16 },
    { FourCC("3BGR"), MEDIASUBTYPE_RGB32, BI_RGB, 32, LowestFirst },
    { FourCC("BGR "), MEDIASUBTYPE_RGB24, BI_RGB, 24, LowestFirst },
    { FourCC("6BGR"), MEDIASUBTYPE_RGB565, BI_BITFIELDS, 16, LowestFirst },
    { FourCC("5BGR"), MEDIASUBTYPE_RGB555, BI_BITFIELDS, 16, LowestFirst },
    { FourCC("TIB*"), SubtypeOfPixels(AV_PIX_FMT_GRAY8), BI_RGB, 8, LowestFirst }, // nobody gives it a palette
    // "YV12", "I420" and whatever is unknown: the planes are given one by one, so their order doesn't matter.
    { 0, MEDIASUBTYPE_YV12, FourCC("YV12"), 12, Planes },
};

constexpr int widest = 16384;
constexpr size_t mostFrames = 400;
constexpr size_t mostBytes = 64 << 20;

struct TPixelBuffer : SampleSource {
    explicit TPixelBuffer(size_t size)
        : Bytes(size + spare)
    {
    }
    static constexpr size_t spare = 64; // that the screen may read behind the picture
    std::vector<std::byte> Bytes;
};

// Room for a picture, as its subtype lays it out.
struct TPicture {
    TPicture(const TPlugInPixels& pixels, QSize size)
    {
        if (const int shift = pixels.Layout == ChromaPlanes16 ? 2 : pixels.Layout == Planes ? 1 : 0) {
            const int width = size.width() >> shift, height = size.height() >> shift;
            All.plane = { { { nullptr, size.width(), size.width(), size.height() }, { nullptr, width, width, height },
                { nullptr, width, width, height } } };
        } else {
            const int width = size.width() * pixels.BitCount / 8;
            All.plane[0] = { nullptr, width, width, size.height() };
        }
        size_t total = 0;
        for (const auto& plane : All.plane)
            total += size_t(plane.pitch * plane.rowCount);
        const auto buffer = std::make_shared<TPixelBuffer>(total);
        Bytes = std::span(buffer->Bytes).first(total);
        for (size_t at = 0; auto& plane : All.plane) {
            plane.rows = Bytes.data() + at;
            at += size_t(plane.pitch * plane.rowCount);
        }
        All.source = buffer;
    }

    void CopyPlane(size_t index, const uint8_t* from, intptr_t pitch, bool isLowestFirst)
    {
        const auto& plane = All.plane[index];
        std::byte* to = Bytes.data() + (plane.rows - Bytes.data());
        const size_t bytes = std::min<size_t>(size_t(plane.rowBytes), size_t(std::abs(pitch)));
        for (int row = 0; row < plane.rowCount; row++, to += plane.pitch)
            std::memcpy(to, from + pitch * (isLowestFirst ? plane.rowCount - 1 - row : row), bytes);
    }

    SamplePlanes All;
    std::span<std::byte> Bytes;
};

MediaType TypeOf(const TPlugInPixels& pixels, QSize size, double aspect)
{
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, pixels.Subtype);
    auto& info = *type.Edit<VideoInfoHeader2>();
    const uint32_t bytes = uint32_t(int64_t(size.width()) * size.height() * pixels.BitCount / 8);
    const bool isRgb = pixels.Layout == LowestFirst;
    info.bmiHeader = { sizeof(BitmapInfoHeader), size.width(), isRgb ? -size.height() : size.height(), 1,
        uint16_t(pixels.BitCount), pixels.Compression, bytes, 0, 0, 0, 0 };
    type.fixedSizeSamples = true;
    type.sampleSize = bytes;
    if (aspect > 0) {
        const double width = aspect >= 1 ? size.width() * aspect : size.width() / aspect;
        info.dwPictAspectRatioX = uint32_t(std::min(width, 1e6));
        info.dwPictAspectRatioY = uint32_t(size.height());
    }
    return type;
}

} // namespace

// ---- the plug-in's side ---------------------------------------------------------------------------

bool TPlugInPictures::Open(int width, int height, bool isUpsideDown, double aspect, uint32_t format)
{
    const auto& found = *std::ranges::find_if(
        formats, [format](const TPlugInPixels& one) { return one.Code == format || one.Code == 0; });
    const int whole = found.Layout == ChromaPlanes16 ? 4 : found.Layout == Planes ? 2 : 1; // half a pixel has no colour
    const QSize newSize(width - width % whole, height - height % whole);
    if (width <= 0 || height <= 0 || width > widest || height > widest || newSize.isEmpty())
        return false;
    std::lock_guard hold(lock);
    pixels = &found;
    size = newSize;
    isLowestFirst = isUpsideDown != (found.Layout == LowestFirst);
    type = std::make_shared<MediaType>(TypeOf(found, size, aspect));
    changed.notify_all();
    return true;
}

void TPlugInPictures::DeliverFrame(const void* drawn)
{
    std::unique_lock hold(lock);
    if (!type || !drawn)
        return;
    const size_t bytes = type->sampleSize;
    changed.wait(hold, [&] {
        return isClosed || !areTaken || frames.size() < 2
            || (frames.size() < mostFrames && frames.size() * bytes < mostBytes);
    });
    if (isClosed)
        return;
    // Only this thread opens it, so nothing of that changes while the lock is free.
    const TPlugInPixels& layout = *pixels;
    const QSize drawnSize = size;
    const bool turns = isLowestFirst;
    TFrame frame { .Planes = {}, .Type = type };
    hold.unlock();

    TPicture picture(layout, drawnSize);
    if (layout.Layout == Planes) {
        const auto* given = static_cast<const VTLPlane*>(drawn);
        for (const size_t i : { 0, 1, 2 }) {
            const VTLPlane& from = given[i > 0 ? 3 - i : 0]; // V comes before U
            picture.CopyPlane(i, from.base, from.pitch, turns);
        }
    } else {
        const auto* from = static_cast<const uint8_t*>(drawn);
        for (const size_t i : { 0, 2, 1 }) { // where there are three, V comes before U
            const auto& plane = picture.All.plane[i];
            picture.CopyPlane(i, from, plane.pitch, turns);
            from += plane.pitch * plane.rowCount;
        }
    }
    frame.Planes = std::move(picture.All);

    hold.lock();
    latest = frame;
    if (!areTaken)
        frames.clear();
    frames.push_back(std::move(frame));
    changed.notify_all();
}

// ---- the source's side ----------------------------------------------------------------------------

std::shared_ptr<const MediaType> TPlugInPictures::Type() const
{
    std::lock_guard hold(lock);
    return type;
}

void TPlugInPictures::SetTaken(bool are)
{
    std::lock_guard hold(lock);
    areTaken = are;
    changed.notify_all();
}

bool TPlugInPictures::WaitUntilOpen(std::stop_token stop, std::chrono::milliseconds atMost)
{
    std::unique_lock hold(lock);
    return changed.wait_for(hold, stop, atMost, [this] { return type || isClosed; });
}

std::optional<TPlugInPictures::TFrame> TPlugInPictures::Take(
    std::stop_token stop, std::optional<std::chrono::milliseconds> atMost)
{
    std::unique_lock hold(lock);
    const auto isOver = [this] { return isClosed || hasEnded || !frames.empty(); };
    if (atMost)
        changed.wait_for(hold, stop, *atMost, isOver);
    else
        changed.wait(hold, stop, isOver);
    if (isClosed || frames.empty())
        return {};
    TFrame frame = std::move(frames.front());
    frames.pop_front();
    changed.notify_all();
    return frame;
}

TPlugInPictures::TFrame TPlugInPictures::Latest() const
{
    std::lock_guard hold(lock);
    if (latest)
        return *latest;
    TPicture picture(*pixels, size);
    if (pixels->Layout == Packed) {
        const bool isLumaFirst = pixels->Code == FourCC("YUY2");
        for (size_t i = 0; i < picture.Bytes.size(); i++)
            picture.Bytes[i] = std::byte(i % 2 == (isLumaFirst ? 0 : 1) ? 16 : 128);
    } else if (pixels->Layout != LowestFirst) {
        const size_t luma = size_t(size.width() * size.height());
        std::ranges::fill(picture.Bytes.first(luma), std::byte(16));
        std::ranges::fill(picture.Bytes.subspan(luma), std::byte(128));
    }
    return { std::move(picture.All), type };
}

void TPlugInPictures::Clear()
{
    std::lock_guard hold(lock);
    frames.clear();
    hasEnded = false; // before the sound goes on there
    changed.notify_all();
}

void TPlugInPictures::SetEnded(bool is)
{
    std::lock_guard hold(lock);
    hasEnded = is;
    changed.notify_all();
}

bool TPlugInPictures::HasEnded() const
{
    std::lock_guard hold(lock);
    return isClosed || (hasEnded && frames.empty());
}

void TPlugInPictures::Close()
{
    std::lock_guard hold(lock);
    isClosed = true;
    frames.clear();
    changed.notify_all();
}
