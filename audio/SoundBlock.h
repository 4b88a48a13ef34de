// A piece of uncompressed sound on its way through the stages of the audio transform. It always knows its own
// format, and grows with what a stage makes of it.
#pragma once

#include "platform/graph/MediaType.h"

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

// 8 bits are unsigned, with silence at 128. 24 bits take three bytes. Floats are nominally -1 to 1.
enum TBitRate { br8BitInteger, br16BitInteger, br24BitInteger, br32BitInteger, br32BitFloat };

uint32_t DefaultSpeakers(int channels); // 0 for more than eight

struct TSoundFormat {
    int Rate = 48000;
    int Channels = 2;
    TBitRate Depth = br16BitInteger;
    uint32_t Speakers = 0; // a channel mask, whose bits are in the order of the channels; 0: the default one

    int Bits() const { return Depth == br32BitFloat ? 32 : 8 * (Depth + 1); }
    bool IsFloat() const { return Depth == br32BitFloat; }
    size_t FrameBytes() const { return size_t(Bits() / 8 * Channels); }
    uint32_t SpeakerOf(int channel) const;     // its bit; 0: the mask doesn't reach so far
    std::vector<uint32_t> EachSpeaker() const; // of the channels, in their order

    bool operator==(const TSoundFormat&) const = default;
};

std::optional<TSoundFormat> SoundFormatOf(const MediaType& type); // nothing: no raw sound of one of the five depths
MediaType MediaTypeOf(const TSoundFormat& format);

// Interleaved frames: one sample of every channel, then the next.
class TSoundBlock {
public:
    TSoundBlock() = default;
    TSoundBlock(const TSoundFormat& format, std::span<const std::byte> frames) { Assign(format, frames); }

    void Assign(const TSoundFormat& format, std::span<const std::byte> frames); // a broken last frame is dropped
    template <class T> void Assign(const TSoundFormat& format, const std::vector<T>& samples)
    {
        Assign(format, std::as_bytes(std::span(samples)));
    }
    // The bytes stay as far as they reach, and mean what the new format says. Memory is never given back.
    void Reshape(const TSoundFormat& format, size_t frames);
    void Resize(size_t frames) { Reshape(format, frames); }

    const TSoundFormat& Format() const { return format; }
    size_t Frames() const { return frames; }

    std::span<std::byte> Bytes() { return std::span(bytes).first(frames * format.FrameBytes()); }
    std::span<const std::byte> Bytes() const { return std::span(bytes).first(frames * format.FrameBytes()); }
    // T is the type of the block's depth: int16_t after ConvertTo(br16BitInteger), say.
    template <class T> std::span<T> Samples()
    {
        return { reinterpret_cast<T*>(bytes.data()), Bytes().size() / sizeof(T) };
    }

    // Rounds and saturates. Costs nothing when the block has that depth.
    void ConvertTo(TBitRate depth);

private:
    TSoundFormat format;
    size_t frames = 0;
    std::vector<std::byte> bytes;
    std::vector<std::byte> spare; // where a conversion writes
};
