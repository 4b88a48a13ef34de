#include "audio/speed/PitchScale.h"

#include "audio/dsp/Samples.h"

#include <numbers>

namespace {

constexpr float turn = 2 * std::numbers::pi_v<float>;

float WithinHalfATurn(float turns) { return std::isfinite(turns) ? turns - std::nearbyint(turns) : 0; }

} // namespace

TPitchScale::TPitchScale(const TSoundFormat& format)
    : channels(size_t(format.Channels))
{
    transform.Scale = false;
    for (size_t k = 0; k < size; k++)
        window[k] = ApplyWindow(int(k), size, wmBartlett, 1);
}

// How far a bin's phase has moved since the last hop tells its true frequency.
void TPitchScale::Analyse(TChannel& channel)
{
    const std::span<TComplex> values = transform.Complex();
    for (size_t k = 0; k < size; k++)
        values[k] = { channel.Input[k] * window[k], 0 };
    transform.FFT();
    for (size_t k = 0; k < bins; k++) {
        const float phase = std::atan2(-values[k].Im, values[k].Re) / turn;
        const float ahead =
            WithinHalfATurn(phase - std::exchange(channel.LastPhase[k], phase) - float(k) / oversampling);
        partials[k] = { 2 * ComplexMagnitude(values[k].Re, values[k].Im), float(k) + ahead * oversampling };
    }
    std::shift_left(channel.Input.begin(), channel.Input.end(), hop);
}

void TPitchScale::Synthesise(TChannel& channel, double pitch)
{
    const std::span<TComplex> values = transform.Complex();
    transform.Flush();
    TPartial partial;
    size_t count = 0;
    for (; count < bins; count++) {
        const size_t source = size_t(std::lrint(double(count) / pitch));
        if (source >= bins)
            break;
        if (partials[source].Magnitude > 0) // a bin without energy repeats the one below
            partial = { partials[source].Magnitude, float(partials[source].Frequency * pitch) };
        moved[count] = partial;
    }

    // The bins of one tone turn together, each half a turn from the next, as the window has them. Else they would put
    // each other out, for as long as the tone is held. What lies between two close tones belongs to neither.
    constexpr float sameTone = 0.3f; // bins
    for (size_t first = 0, end = 0; first < count; first = end) {
        size_t peak = first;
        while (peak + 1 < count && moved[peak + 1].Magnitude >= moved[peak].Magnitude)
            peak++;
        for (end = peak + 1; end < count && moved[end].Magnitude <= moved[end - 1].Magnitude;)
            end++;
        const float phase = channel.SumPhase[peak] + moved[peak].Frequency / oversampling;
        for (size_t k = first; k < end; k++) {
            const bool isOfPeak = std::abs(moved[k].Frequency - moved[peak].Frequency) < sameTone;
            channel.SumPhase[k] = WithinHalfATurn(isOfPeak ? phase + float(peak - first + k - first) / 2
                                                           : channel.SumPhase[k] + moved[k].Frequency / oversampling);
        }
    }
    for (size_t k = 0; k < count; k++) {
        const float phase = channel.SumPhase[k] * turn;
        values[k] = { moved[k].Magnitude * std::cos(phase), -moved[k].Magnitude * std::sin(phase) };
    }
    transform.IFFT();

    constexpr float scale = 3.0f / size / oversampling; // the window's square is a third on average
    for (size_t k = 0; k < size; k++)
        channel.Sum[k] += window[k] * scale * values[k].Re;
    std::copy_n(channel.Sum.begin(), hop, channel.Output.begin());
    std::fill(std::shift_left(channel.Sum.begin(), channel.Sum.end(), hop), channel.Sum.end(), 0);
}

void TPitchScale::Process(TSoundBlock& block, double pitch)
{
    WithSamples(block, [&](auto samples) {
        for (size_t number = 0; number < channels.size(); number++) {
            TChannel& channel = channels[number];
            for (size_t i = number; i < samples.size(); i += channels.size()) {
                channel.Input[latency + channel.Filled] = float(samples[i].Get());
                samples[i].Round(channel.Output[channel.Filled]);
                if (++channel.Filled == hop) {
                    channel.Filled = 0;
                    Analyse(channel);
                    Synthesise(channel, pitch);
                }
            }
        }
    });
}
