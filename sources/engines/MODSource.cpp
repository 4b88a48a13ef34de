#include "sources/engines/MODSource.h"

#include "core/archives/RARReader.h"
#include "core/streams/UnZipManager.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/SeekingStream.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "sources/engines/MODDecoder.h"

namespace {

constexpr int64_t largestModule = 10 << 20;
constexpr int framesInSample = TMODDecoder::SampleRate / 50;

class TMODSourceStream : public TBCSeekingStream {
public:
    TMODSourceStream(Filter& source, std::unique_ptr<TMODDecoder> opened)
        : TBCSeekingStream(source, "Output")
        , decoder(std::move(opened))
    {
        Duration = Stop = decoder->Duration();
    }
    std::vector<MediaType> Types() const override { return { TMODDecoder::Type() }; }

private:
    void OnThreadStartPlay() override
    {
        decoder->SeekTo(Start);
        played = 0;
        TBCSeekingStream::OnThreadStartPlay();
    }

    Result FillBuffer(Sample& sample, std::stop_token) override
    {
        const Time length = std::min<Time>(Stop, Duration) - Start;
        const int64_t left = length * TMODDecoder::SampleRate / second - played;
        if (left <= 0)
            return S_FALSE;
        const auto numbers = size_t(std::min<int64_t>(framesInSample, left) * TMODDecoder::Channels);
        sample.Reserve(numbers * sizeof(float));
        const size_t got = decoder->Read({ reinterpret_cast<float*>(sample.Buffer().data()), numbers });
        if (got == 0)
            return S_FALSE;
        sample.SetLength(got * TMODDecoder::Channels * sizeof(float));
        sample.start = Time(double(TimeOf(played)) / Rate);
        played += int64_t(got);
        sample.stop = Time(double(TimeOf(played)) / Rate);
        sample.syncPoint = true;
        return S_OK;
    }

    static Time TimeOf(int64_t frames) { return frames * second / TMODDecoder::SampleRate; }

    const std::unique_ptr<TMODDecoder> decoder;
    int64_t played = 0; // since the start
};

// Empty: none, or one that is too large.
QByteArray ModuleIn(const QString& name)
{
    const QString extension = ExtensionOfFile(name).toLower();
    if (extension == ".zip") {
        TUnZipManager archive;
        return archive.Open(name) ? archive.Extract(0, largestModule) : QByteArray();
    }
    if (extension == ".rar") {
        TRARReader archive;
        return archive.OpenArchive(name) ? archive.ExtractFileByIndex(0, largestModule) : QByteArray();
    }
    return ReadFile(name, largestModule).value_or(QByteArray());
}

} // namespace

TMODSource::TMODSource()
    : TBCSource(CLSID_MODSource)
{
}

Result TMODSource::Load(const QString& name, const MediaType*)
{
    if (!fileName.isEmpty())
        return VFW_E_ALREADY_CONNECTED;
    if (IsWebAddress(name))
        return E_FAIL;
    auto decoder = std::make_unique<TMODDecoder>(ModuleIn(name));
    if (!*decoder)
        return E_FAIL;
    AddPin(std::make_unique<TMODSourceStream>(*this, std::move(decoder)));
    fileName = name;
    return S_OK;
}
