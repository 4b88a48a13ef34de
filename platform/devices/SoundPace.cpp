/*
 * Puts captured samples on the machine's clock. Take compares when a piece began with when it
 * should have begun by the frames given so far, smooths the difference and lets the resampler make
 * slightly more or fewer frames. Begin starts a new run, with a new resampler, when the two lie
 * too far apart.
 */
#include "platform/devices/SoundPace.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Time tooFar = 100 * millisecond;       // samples were lost
constexpr Time tooFarAtFirst = 20 * millisecond; // a device only finds out how late it is

// Single reports are off by milliseconds, so only their mean counts, and it is made up for slowly enough for every ear.
constexpr double meanOver = 2, madeUpIn = 4; // seconds
constexpr double mostStretch = 0.005;

} // namespace

SoundPace::SoundPace(int rate, int channels)
    : rate(rate)
    , channels(channels)
{
}

void SoundPace::Begin(Time from)
{
    AVChannelLayout layout {};
    av_channel_layout_default(&layout, channels);
    SwrContext* made = nullptr;
    (void)swr_alloc_set_opts2(&made, &layout, AV_SAMPLE_FMT_FLT, rate, &layout, AV_SAMPLE_FMT_FLT, rate, 0, nullptr);
    stretcher.reset(made);
    begin = from;
    given = 0;
    behind = 0;
}

PacketPtr SoundPace::Take(std::span<const float> samples, Time end)
{
    const int frames = int(samples.size()) / channels;
    const Time start = end - av_rescale(frames, second, rate);
    const Time farthest = given < rate ? tooFarAtFirst : tooFar;
    if (!begin || std::abs(start - *begin - av_rescale(given, second, rate)) > farthest)
        Begin(start);
    const Time next = *begin + av_rescale(given, second, rate);
    // A piece weighs by its length: 480 frames at 48000 Hz move the mean by 0.005 of the
    // difference.
    behind += (double(start - next) - behind) * std::min(double(frames) / rate / meanOver, 1.0);
    // If the mean is 4 ms, the stretch is 0.001, so 48 frames are added per 48000. The limit
    // allows 240.
    const double stretch = std::clamp(behind / double(second) / madeUpIn, -mostStretch, mostStretch);
    (void)swr_set_compensation(stretcher.get(), int(std::lround(stretch * rate)), rate);

    const int most = frames + frames / 50 + 64;
    PacketPtr packet(av_packet_alloc());
    if (av_new_packet(packet.get(), most * channels * int(sizeof(float))) < 0)
        return nullptr;
    const auto* from = reinterpret_cast<const uint8_t*>(samples.data());
    const int made = swr_convert(stretcher.get(), &packet->data, most, &from, frames);
    if (made <= 0)
        return nullptr;
    av_shrink_packet(packet.get(), made * channels * int(sizeof(float)));
    // The time follows from the frames given, not from `end`, so packets join without gaps.
    packet->pts = next;
    packet->duration = av_rescale(made, second, rate);
    packet->flags |= AV_PKT_FLAG_KEY | AV_PKT_FLAG_DISPOSABLE;
    given += made;
    return packet;
}
