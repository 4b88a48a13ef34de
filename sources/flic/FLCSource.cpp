#include "sources/flic/FLCSource.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"
#include "platform/text/Files.h"
#include "sources/flic/FlicFile.h"

#include <QtEndian>

#include <cstring>

namespace {

constexpr int bitsOfPixel = 32;

// The first bytes tell, which spares every other film a thread of its own.
bool MayBeFlic(const QString& name)
{
    QFile file;
    const QByteArray start = OpenFile(file, name, QIODevice::ReadOnly) ? file.read(6) : QByteArray();
    return start.size() == 6 && (start.endsWith("\x11\xAF") || start.endsWith("\x12\xAF"));
}

class TFLCStreamPin : public TFilePin {
public:
    TFLCStreamPin(Filter& filter, std::shared_ptr<IByteSource> source)
        : TFilePin(filter, "FLC Pin", std::move(source))
        , flic(*bytes)
    {
    }

    bool Open()
    {
        const bool isOpen = flic.Open();
        Duration = Stop = flic.FrameTime() * flic.FrameCount();
        return isOpen;
    }

    std::vector<MediaType> Types() const override
    {
        MediaType type = TypeWith<VideoInfoHeader>(MEDIATYPE_Video, MEDIASUBTYPE_RGB32);
        auto* header = type.Edit<VideoInfoHeader>();
        header->AvgTimePerFrame = flic.FrameTime();
        header->bmiHeader = { sizeof(BitmapInfoHeader), flic.Width(), -flic.Height(), 1, bitsOfPixel, BI_RGB,
            uint32_t(LargestSample()), 0, 0, 0, 0 };
        type.sampleSize = uint32_t(LargestSample());
        return { type };
    }

    // Rows may be longer than the picture.
    bool Accepts(const MediaType& type) const override
    {
        const BitmapInfoHeader* bitmap = BitmapOf(type);
        return type.major == MEDIATYPE_Video && type.subtype == MEDIASUBTYPE_RGB32 && bitmap
            && bitmap->biBitCount == bitsOfPixel && bitmap->biWidth >= flic.Width()
            && bitmap->biHeight == -flic.Height();
    }

private:
    size_t LargestSample() const override { return size_t(flic.Width()) * size_t(flic.Height()) * sizeof(uint32_t); }

    Result MakeSample(Sample& sample, std::stop_token stop) override
    {
        const int number = int(std::min<Time>(Position / flic.FrameTime(), flic.FrameCount() - 1));
        flic.Decode(number, [&] { return stop.stop_requested(); });
        Draw(sample);
        const Time start = number * flic.FrameTime();
        SetTimes(sample, start, start + flic.FrameTime());
        sample.syncPoint = true;
        Position = start + flic.FrameTime();
        return S_OK;
    }

    void Draw(Sample& sample)
    {
        if (const auto wanted = Pool()->Wanted(); wanted && Accepts(*wanted))
            sample.type = wanted;
        const MediaType& type = sample.type ? *sample.type : *SharedType();
        const BitmapInfoHeader* bitmap = BitmapOf(type);
        const auto stride = size_t(bitmap ? bitmap->biWidth : flic.Width());
        const size_t size = stride * size_t(flic.Height()) * sizeof(uint32_t);
        sample.Reserve(size);
        sample.SetLength(size);
        auto* row = reinterpret_cast<uint32_t*>(sample.Buffer().data());
        for (int y = 0; y < flic.Height(); y++, row += stride)
            std::ranges::transform(flic.Row(y), row, [&](uint8_t pixel) { return flic.Palette()[pixel]; });
    }

    TFlicFile flic;
};

} // namespace

TFLCSource::TFLCSource()
    : TFilePinSource(CLSID_FLCSource)
{
}

Result TFLCSource::Load(const QString& name, const MediaType*)
{
    const auto file = MayBeFlic(name) ? Open(name) : nullptr;
    if (!file)
        return E_FAIL;
    auto pin = std::make_unique<TFLCStreamPin>(*this, file);
    if (!pin->Open())
        return E_FAIL;
    AddPin(std::move(pin));
    return S_OK;
}
