/*
 * Gathers the samples that decoders make of a packet, interleaves them and sends them on. Append
 * may be called several times, once for each block or frame; Give then sends the whole with its
 * time and empties the store. The count of samples to skip outlives a packet, until it's used up,
 * replaced or cleared by Reset.
 */
#include "codecs/audio/PacketSound.h"

#include "platform/filters/SoundSamples.h"

#include <QtEndian>

#include <algorithm>
#include <bit>

void TPacketSound::Append(int rate, std::span<const TSpeakerPlane> planes, size_t frames, size_t step)
{
    uint32_t mask = 0;
    for (const TSpeakerPlane& plane : planes)
        mask |= plane.Speaker;
    const size_t channels = planes.size();
    // A speaker that is 0 or named twice leaves fewer bits than channels, and then the given order
    // stands.
    const bool isKnown = size_t(std::popcount(mask)) == channels;
    // Give applies the last format to all that was gathered, so the calls for one packet must
    // agree in rate and speakers.
    format = { rate, int(channels), br32BitFloat, isKnown && channels > 2 ? mask : 0 };

    const size_t begin = samples.size();
    samples.resize(begin + frames * channels);
    for (size_t channel = 0; channel < channels; channel++) {
        const TSpeakerPlane& plane = planes[channel];
        // A channel's place is the number of lower bits in the mask: with left 1, right 2, centre
        // 4 and bass 8, the centre has two below it and comes third.
        float* out = samples.data() + begin + (isKnown ? size_t(std::popcount(mask & (plane.Speaker - 1))) : channel);
        for (size_t i = 0; i < frames; i++)
            out[i * channels] = Tamed(plane.Samples[i * step]);
    }
}

void TPacketSound::Append(int rate, std::span<const uint32_t> speakers, const float* from, size_t frames)
{
    const std::vector<float> silence(from ? 0 : frames);
    std::vector<TSpeakerPlane> planes;
    // The planes so far give the offset: with 256 frames the third channel starts at float 512.
    for (const uint32_t speaker : speakers)
        planes.push_back({ from ? from + planes.size() * frames : silence.data(), speaker });
    Append(rate, planes, frames);
}

void TPacketSound::Give(const AVPacket& packet, ISoundSink& sink)
{
    // How many to leave out from here on, and at this packet's end, each in four bytes.
    size_t size = 0, atEnd = 0;
    if (const uint8_t* skipped = av_packet_get_side_data(&packet, AV_PKT_DATA_SKIP_SAMPLES, &size); size >= 8) {
        toSkip = qFromLittleEndian<uint32_t>(skipped);
        atEnd = qFromLittleEndian<uint32_t>(skipped + 4);
    }
    // With 2000 to skip and packets of 1152, the first is dropped whole, and the next loses 848
    // and gives 304.
    const size_t frames = samples.size() / size_t(format.Channels), skip = std::min(toSkip, frames);
    const bool isWanted = !(packet.flags & AV_PKT_FLAG_DISCARD); // else it only readies the decoder for the next
    const size_t count = isWanted ? frames - skip - std::min(atEnd, frames - skip) : 0;
    toSkip -= skip;
    if (count > 0) {
        std::optional<int64_t> time;
        if (packet.pts != AV_NOPTS_VALUE) {
            const bool isTimed = packet.time_base.num > 0 && packet.time_base.den > 0;
            // The time is that of the first sample sent: 441 skipped at 44100 Hz move it by 10 ms.
            time = packet.pts + (isTimed ? av_rescale_q(int64_t(skip), { 1, format.Rate }, packet.time_base) : 0);
        }
        const auto bytes = std::as_bytes(std::span(samples));
        sink.TakeSound(format, bytes.subspan(skip * format.FrameBytes(), count * format.FrameBytes()), time);
    }
    samples.clear();
}

void TPacketSound::Reset()
{
    samples.clear();
    toSkip = 0;
}
