#include "audio/speakers/AudioLFEcrossover.h"

#include <cmath>

bool TAudioLFEcrossover::Process(int rate, TSpeakerBits speakers, const TSettings& settings, std::span<float> sound)
{
    const size_t channels = speakers.size();
    const auto find = [&](uint32_t speaker) { return size_t(std::ranges::find(speakers, speaker) - speakers.begin()); };
    const auto inFront = [&](uint32_t speaker) {
        return find(find(speaker) < channels ? speaker : SpeakerBit::Centre);
    };
    const size_t left = inFront(SpeakerBit::FrontLeft), right = inFront(SpeakerBit::FrontRight);
    const size_t lfe = find(SpeakerBit::Lfe);
    if (std::max({ left, right, lfe }) == channels)
        return false;

    if (rate != madeForRate || channels != madeForChannels || settings != madeFor) {
        constexpr size_t length = 256;
        madeForRate = rate;
        madeForChannels = channels;
        madeFor = settings;
        const double cutoff = 2.0 * settings.Cutoff / rate;
        lowTaps = DesignFir(length, { cutoff }, TFirType::LowPass, TFirWindow::Hamming);
        highTaps = DesignFir(length, { cutoff }, TFirType::HighPass, TFirWindow::Hamming);
        low = leftLine = rightLine = TDelayLine(highTaps.size());
    }
    const auto gain = float(std::pow(10, settings.Gain / 2000.0));
    for (size_t i = 0; i + channels <= sound.size(); i += channels) {
        float* frame = &sound[i];
        low.Push((frame[left] + frame[right]) / 2);
        frame[lfe] = low.Filter(lowTaps) * gain;
        if (!settings.HighPassMains)
            continue;
        leftLine.Push(frame[left]);
        rightLine.Push(frame[right]);
        frame[left] = leftLine.Filter(highTaps);
        frame[right] = rightLine.Filter(highTaps);
    }
    return true;
}

void TAudioLFEcrossover::Flush()
{
    for (TDelayLine* line : { &low, &leftLine, &rightLine })
        line->Clear();
}
