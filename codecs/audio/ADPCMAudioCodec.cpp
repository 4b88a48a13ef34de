/*
 * Turns packets of 34-byte IMA ADPCM blocks into interleaved 16-bit sound. Opening checks the
 * codec and the wave format and fixes the output format, which decoding relies on. A packet holds
 * one block per channel in turn, and all its samples go to the sink in one piece. Every block's
 * header sets the predictor anew, so nothing is carried from packet to packet.
 */
#include "codecs/audio/ADPCMAudioCodec.h"

#include "platform/graph/Formats.h"

#include <QtEndian>

#include <algorithm>

namespace {

// The sizes are for one channel. https://developer.apple.com/library/archive/technotes/tn1081/_index.html
constexpr int blockBytes = 34, headerBytes = 2, blockFrames = 2 * (blockBytes - headerBytes);

constexpr int indexSteps[8] = { -1, -1, -1, -1, 2, 4, 6, 8 }; // the highest bit of a code is its sign
constexpr int stepSizes[89] = { 7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60,
    66, 73, 80, 88, 97, 107, 118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544, 598,
    658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499, 2749, 3024, 3327, 3660, 4026,
    4428, 4871, 5358, 5894, 6484, 7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385,
    24623, 27086, 29794, 32767 };
constexpr int lastStep = int(std::size(stepSizes)) - 1;

void DecodeBlock(const uint8_t* block, int16_t* out, int channels)
{
    // The upper nine bits are the predictor, the lower seven the index: 0x1234 gives 0x1200 and
    // 52. Seven bits reach 127, past the table's end, hence the limit.
    const auto header = qFromBigEndian<uint16_t>(block);
    int predictor = int16_t(header & 0xFF80), index = std::min(header & 0x7F, lastStep);
    for (int i = 0; i < blockFrames; i++) {
        const int code = block[headerBytes + i / 2] >> (i % 2 * 4) & 15;
        const int step = stepSizes[index];
        // With step 16 and code 5 this is 2 + 16 + 4 = 22; code 13 gives -22.
        int difference = step / 8;
        for (int bit = 0; bit < 3; bit++)
            difference += code & 4 >> bit ? step >> bit : 0;
        predictor = std::clamp(predictor + (code & 8 ? -difference : difference), -32768, 32767);
        index = std::clamp(index + indexSteps[code & 7], 0, lastStep);
        out[i * channels] = int16_t(predictor);
    }
}

} // namespace

bool TADPCMAudioCodec::Open(int codecId, const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    if (codecId != audioImaQuickTime || !wave || !wave->nChannels || int(wave->nSamplesPerSec) <= 0)
        return false;
    format = { int(wave->nSamplesPerSec), wave->nChannels, br16BitInteger, 0 };
    return true;
}

bool TADPCMAudioCodec::Decode(const AVPacket* packet, ISoundSink& sink)
{
    // Bytes after the last whole group are left out: 140 bytes of stereo make two groups of 68.
    const int channels = format.Channels, blocks = packet ? packet->size / (blockBytes * channels) : 0;
    // At the end nothing is held back, so that is fine; a packet without one whole group is
    // broken.
    if (!blocks)
        return !packet;
    samples.resize(size_t(blocks * blockFrames * channels));
    const uint8_t* block = packet->data;
    for (int group = 0; group < blocks; group++) {
        for (int channel = 0; channel < channels; channel++, block += blockBytes)
            DecodeBlock(block, samples.data() + group * blockFrames * channels + channel, channels);
    }
    sink.TakeSound(format, std::as_bytes(std::span(samples)),
        packet->pts == AV_NOPTS_VALUE ? std::nullopt : std::optional(packet->pts));
    return true;
}
