#include "audio/speed/PitchScale.h"

#include "audio/dsp/Samples.h"

#include <numbers>

namespace {

constexpr float turn = 2 * std::numbers::pi_v<float>;

float WithinHalfATurn(float turns) { return std::isfinite(turns) ? turns - std::nearbyint(turns) : 0; }

} // namespace

TDCPitchScale::TDCPitchScale(const TSoundFormat& format)
    : channels(size_t(format.Channels))
{
    transform.Scale = false;
    for (size_t k = 0; k < size; k++)
        window[k] = ApplyWindow(int(k), size, wmBartlett, 1);
}

// How far a bin's phase has moved since the last hop tells its true frequency.
void TDCPitchScale::Analyse(TChannel& channel)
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

void TDCPitchScale::Synthesise(TChannel& channel, double pitch)
{
    const std::span<TComplex> values = transform.Complex();
    transform.Flush();
    TPartial partial;
    for (size_t k = 0; k < bins; k++) {
        const size_t source = size_t(std::lrint(double(k) / pitch));
        if (source >= bins)
            break;
        if (partials[source].Magnitude > 0) // a bin without energy repeats the one below
            partial = { partials[source].Magnitude, float(partials[source].Frequency * pitch) };
        float& phase = channel.SumPhase[k];
        phase = WithinHalfATurn(phase + partial.Frequency / oversampling);
        values[k] = { partial.Magnitude * std::cos(phase * turn), -partial.Magnitude * std::sin(phase * turn) };
    }
    transform.IFFT();

    constexpr float scale = 2.0f / (size / 2) / 1.1f / oversampling;
    for (size_t k = 0; k < size; k++)
        channel.Sum[k] += window[k] * scale * values[k].Re;
    std::copy_n(channel.Sum.begin(), hop, channel.Output.begin());
    std::fill(std::shift_left(channel.Sum.begin(), channel.Sum.end(), hop), channel.Sum.end(), 0);
}

void TDCPitchScale::Process(TSoundBlock& block, double pitch)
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
