/*
 * Follows the level sample by sample and steers one gain by it: Level gives a sliding root mean
 * square, and Process moves the gain toward its goal, down with the attack and up with the decay,
 * before it scales the sample.
 */
#include "audio/effects/Compressor.h"

#include "audio/dsp/Samples.h"

#include <numbers>

TCompressor::TCompressor(const TSoundFormat& format)
    : rate(format.Rate)
    , squares(size_t(std::max(1.0, format.Rate * 0.002 + 0.5)))
{
}

double TCompressor::Level(double sample)
{
    // An infinity or NaN would spoil the running sum, which also must not round to below zero
    // before the root.
    const double square = std::isfinite(sample) ? sample * sample : 0;
    sum = std::max(0.0, sum + square - std::exchange(squares[position], square));
    if (++position == squares.size())
        position = 0;
    return std::sqrt(sum / double(squares.size()) * 2);
}

void TCompressor::Process(TSoundBlock& block)
{
    const auto smoothing = [&](double time) {
        return time > 0 ? 1 - std::exp(-std::numbers::ln10 / (rate * time)) : 1;
    };
    const double attack = smoothing(AttackTime), decay = smoothing(DecayTime);
    const double threshold = std::pow(10, ThresholdDB / 20.0), makeUp = std::pow(10, GainDB / 20.0);
    // A ratio of 2 gives 0.5, so a level four times the threshold aims at a gain of 0.5.
    const float slope = Ratio > 0 ? 1 - 1 / Ratio : 0;
    WithSamples(block, [&]<class Sample>(std::span<Sample> samples) {
        for (Sample& sample : samples) {
            const double x = double(sample.Get()) / Sample::FullScale, level = Level(x);
            if (level > threshold)
                gain += (std::pow(float(threshold / level), slope) - gain) * attack;
            else
                gain += (1 - gain) * decay;
            sample.Round(ClipFloat(x * makeUp * gain) * Sample::FullScale);
        }
    });
    Settle(gain);
}
