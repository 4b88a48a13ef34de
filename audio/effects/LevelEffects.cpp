/*
 * Changes the level of samples in place, or mixes and moves them between channels, with no memory
 * from one block to the next. What goes through ForEachPair works on 16-bit stereo and leaves
 * other sound as it is; the rest goes through WithSamples. Fade and Add together can make a
 * cross-fade of two blocks.
 */
#include "audio/effects/LevelEffects.h"

#include "audio/dsp/Samples.h"

namespace {

void Amplify(TSoundBlock& block, size_t first, size_t step, int volume)
{
    if (volume == TAmplify::unity)
        return;
    WithSamples(block, [&]<class Sample>(std::span<Sample> samples) {
        using TWide = typename Sample::TWide;
        // Multiplied in the wide type before it is divided: in whole numbers a volume below unity
        // would otherwise divide to 0.
        for (size_t i = first; i < samples.size(); i += step)
            samples[i].Set(samples[i].Get() * TWide(volume) / TAmplify::unity);
    });
}

template <class Work> void ForEachPair(TSoundBlock& block, Work work)
{
    if (block.Format().Channels != 2 || block.Format().Depth != br16BitInteger)
        return;
    const auto samples = block.Samples<int16_t>();
    for (size_t i = 0; i < samples.size(); i += 2)
        work(samples[i], samples[i + 1]);
}

} // namespace

void TAmplify::Process(TSoundBlock& block, int volume) { Amplify(block, 0, 1, volume); }

void TAmplify::Process(TSoundBlock& block, int channel, int volume)
{
    Amplify(block, size_t(channel), size_t(block.Format().Channels), volume);
}

void TDownMix::Process(TSoundBlock& block)
{
    const size_t channels = size_t(block.Format().Channels);
    WithSamples(block, [&]<class Sample>(std::span<Sample> samples) {
        using TWide = typename Sample::TWide;
        for (size_t i = 0; i < samples.size(); i += channels) {
            TWide sum = 0;
            for (const Sample& sample : samples.subspan(i, channels))
                sum += sample.Get();
            for (Sample& sample : samples.subspan(i, channels))
                sample.Set(sum / TWide(channels));
        }
    });
}

void TPhaseInvert::Process(TSoundBlock& block)
{
    WithSamples(block, [](auto samples) {
        for (auto& sample : samples)
            sample.Set(-sample.Get());
    });
}

void TSound3D::Process(TSoundBlock& block, int volume)
{
    if (block.Format().Channels != 2)
        return;
    // The distance from the middle is multiplied by (1 + width) / 2. At volume 0, 3000 and 1000
    // become 2500 and 1500; a volume of about 1526 gives a width of 1 and changes nothing.
    const double width = volume / 10000.0 * 6.5536;
    WithSamples(block, [&](auto samples) {
        for (size_t i = 0; i < samples.size(); i += 2) {
            const double left = double(samples[i].Get()), right = double(samples[i + 1].Get());
            const double mid = (left + right) / 2;
            samples[i].Round((left + mid + (left - mid) * width) / 2);
            samples[i + 1].Round((right + mid + (right - mid) * width) / 2);
        }
    });
}

void Fade(TSoundBlock& block, TFade fade)
{
    const size_t channels = size_t(block.Format().Channels);
    WithSamples(block, [&](auto samples) {
        for (size_t i = 0; i < samples.size(); i++) {
            // Reckoned by frames, so that the channels of a frame share one factor. Over four
            // frames In gives 0, 0.25, 0.5, 0.75 and Out the rest to 1.
            const double done = double(i / channels) / double(block.Frames());
            samples[i].Round(double(samples[i].Get()) * (fade == TFade::In ? done : 1 - done));
        }
    });
}

void Add(TSoundBlock& block, TSoundBlock& other)
{
    // This changes other itself. Only the depth is brought into line; with another rate, channel
    // count or length, block stays as it is.
    other.ConvertTo(block.Format().Depth);
    if (other.Format() != block.Format() || other.Frames() != block.Frames())
        return;
    WithSamples(block, [&]<class Sample>(std::span<Sample> samples) {
        const auto more = other.Samples<Sample>();
        for (size_t i = 0; i < samples.size(); i++)
            samples[i].Set(samples[i].Get() + more[i].Get());
    });
}

void RemoveChannel(TSoundBlock& block, TSide side)
{
    ForEachPair(block, [&](int16_t& left, int16_t& right) { (side == TSide::Left ? left : right) = 0; });
}

void CopyChannel(TSoundBlock& block, TSide to)
{
    // The side named is the one overwritten: Left puts the right channel on both.
    ForEachPair(block, [&](int16_t& left, int16_t& right) { left = right = to == TSide::Left ? right : left; });
}

void SwapChannels(TSoundBlock& block)
{
    ForEachPair(block, [](int16_t& left, int16_t& right) { std::swap(left, right); });
}

void RemoveVoice(TSoundBlock& block)
{
    ForEachPair(block, [](int16_t& left, int16_t& right) {
        // What is the same on both sides cancels out. 1000 and 400 become -600 and 600; the
        // difference can reach 65535, hence the clipping.
        const int difference = right - left;
        left = ClipInt16(difference);
        right = ClipInt16(-difference);
    });
}
