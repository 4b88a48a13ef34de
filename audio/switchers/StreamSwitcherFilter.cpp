#include "audio/switchers/StreamSwitcherFilter.h"

TStreamSwitcherFilter::TStreamSwitcherFilter()
    : TSoundSwitcher("Audio Channel %1", "Out")
{
}

bool TStreamSwitcherFilter::CheckMediaType(const MediaType& type) const
{
    constexpr uint32_t leastRate = 4000;
    const auto* wave = type.As<WaveFormat>();
    return TSoundSwitcher::CheckMediaType(type) && wave->nChannels > 0 && wave->nSamplesPerSec >= leastRate;
}

SampleRef TStreamSwitcherFilter::Transform(SampleRef sample)
{
    const auto bytes = sample->Data();
    SampleRef copy = Output().GetBuffer(bytes.size());
    if (!copy)
        return nullptr;
    std::ranges::copy(bytes, copy->Buffer().begin());
    copy->SetLength(bytes.size());
    static_cast<SampleProperties&>(*copy) = *sample;

    const auto type = Output().SharedType();
    const WaveFormat& wave = *type->As<WaveFormat>();
    const size_t frames = bytes.size() / size_t(wave.wBitsPerSample / 8 * wave.nChannels);
    const auto length = Time(double(frames) * second / wave.nSamplesPerSec / Active().Rate());
    if (!copy->start) {
        copy->start = nextStart;
        copy->stop = nextStart + length;
    }
    nextStart = *copy->start + length;
    return copy;
}
