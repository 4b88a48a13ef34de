#include "sources/frames/AC3DTSSource.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/text/Files.h"
#include "sources/frames/FrameWrapping.h"
#include "sources/frames/SoundFrames.h"

namespace {

constexpr uint16_t dtsTag = 8;

// The first bytes tell, which spares every other file a thread of its own.
bool MayBeFrames(const QString& name)
{
    QFile file;
    return OpenFile(file, name, QIODevice::ReadOnly) && ParseSoundFrame(file.read(64));
}

class TAC3DTSStreamPin : public TFilePin {
public:
    TAC3DTSStreamPin(Filter& filter, std::shared_ptr<IByteSource> source)
        : TFilePin(filter, "AC3DTS Pin", std::move(source))
        , frames(*bytes)
    {
    }

    bool Open(bool isWave)
    {
        const bool isOpen = isWave ? frames.OpenWave() : frames.OpenRaw();
        if (isOpen)
            Duration = Stop = frames.Duration();
        return isOpen;
    }

    // Only decoders of that sound know what to do with DTS in another form than the published one.
    std::vector<MediaType> Types() const override
    {
        const TSoundFrame& frame = frames.First();
        const bool isDts = frame.Kind == TSoundFrame::Dts, isPlain = !isDts || frame.IsPlain;
        MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio,
            !isPlain    ? SubtypeOf(0x2001)
                : isDts ? MEDIASUBTYPE_DTS
                        : MEDIASUBTYPE_DOLBY_AC3);
        *type.Edit<WaveFormat>() = { isPlain ? WAVE_FORMAT_PCM : dtsTag, uint16_t(frame.Channels ? frame.Channels : 6),
            uint32_t(frame.SampleRate), uint32_t((frame.BitRate + 4) / 8), 0, 0, 0 };
        type.sampleSize = uint32_t(frame.Length);
        return isPlain ? WrappedTypesOf(type) : std::vector { type };
    }

    bool Accepts(const MediaType& type) const override
    {
        return IsWrapping(type.major) && type.subtype == Types().front().subtype;
    }

private:
    size_t LargestSample() const override
    {
        constexpr size_t longestWrapping = 70;
        return size_t(frames.LargestFrame()) + longestWrapping;
    }

    void OnThreadStartPlay() override
    {
        constexpr int framesToSettle = 2; // a decoder needs them before the one that is heard
        TFilePin::OnThreadStartPlay();
        number = std::max<int64_t>(frames.FrameAt(Start) - framesToSettle, 0);
    }

    Result MakeSample(Sample& sample, std::stop_token) override
    {
        const QByteArray frame = frames.ReadFrame(number);
        if (frame.isEmpty())
            return S_FALSE;
        const bool isDts = frames.First().Kind == TSoundFrame::Dts;
        const QByteArray all = WrappingOf(SharedType()->major, isDts, size_t(frame.size())) + frame;
        sample.Reserve(size_t(all.size()));
        sample.SetLength(size_t(all.size()));
        std::ranges::copy(std::as_bytes(std::span(all.constData(), size_t(all.size()))), sample.Buffer().begin());
        SetTimes(sample, frames.TimeOfFrame(number), frames.TimeOfFrame(number + 1));
        sample.syncPoint = true;
        Position = frames.TimeOfFrame(++number);
        return S_OK;
    }

    TSoundFrameFile frames;
    int64_t number = 0;
};

} // namespace

TAC3DTSSource::TAC3DTSSource()
    : TAC3DTSSource(CLSID_AC3DTSSource)
{
}

TAC3DTSSource::TAC3DTSSource(const Guid& classId)
    : TFilePinSource(classId)
{
}

bool TAC3DTSSource::Take(std::shared_ptr<IByteSource> bytes, bool isWave)
{
    auto pin = std::make_unique<TAC3DTSStreamPin>(*this, std::move(bytes));
    if (!pin->Open(isWave))
        return false;
    AddPin(std::move(pin));
    return true;
}

Result TAC3DTSSource::Load(const QString& name, const MediaType*)
{
    const auto file = MayBeFrames(name) ? Open(name) : nullptr;
    return file && Take(file, false) ? S_OK : E_FAIL;
}
