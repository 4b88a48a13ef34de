// How a sample of each depth is read and written, so that an effect is written once for all five.
#pragma once

#include "audio/SoundBlock.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

constexpr int ClipInt8(int64_t value) { return int(std::clamp<int64_t>(value, -128, 127)); }
constexpr int16_t ClipInt16(int64_t value) { return int16_t(std::clamp<int64_t>(value, -32768, 32767)); }
constexpr int ClipInt24(int64_t value) { return int(std::clamp<int64_t>(value, -8388608, 8388607)); }
constexpr int ClipInt32(int64_t value) { return int(std::clamp<int64_t>(value, -2147483647, 2147483647)); }
constexpr int ClipWord(int64_t value) { return int(std::clamp<int64_t>(value, 0, 65535)); }
constexpr double ClipFloat(double value) { return std::clamp(value, -1.0, 1.0); }

constexpr int SignExtendInt24(uint32_t packed) { return int32_t(packed << 8) >> 8; }
constexpr void WriteInt24(int value, uint8_t* to)
{
    to[0] = uint8_t(value);
    to[1] = uint8_t(value >> 8);
    to[2] = uint8_t(value >> 16);
}

// To the nearest, ties to even, within the limits. What is no number becomes `least`. Free of calls, so that loops
// over it vectorise: the sum has no bits left for a fraction.
inline int RoundWithin(double value, double least, double most)
{
    constexpr double noFraction = 6755399441055744.0;
    value = value > least ? value : least;
    value = value < most ? value : most;
    return int(value + noFraction - noFraction);
}
inline int16_t RoundToInt16(float value)
{
    constexpr float noFraction = 12582912.0f;
    value = value > -32768.0f ? value : -32768.0f;
    value = value < 32767.0f ? value : 32767.0f;
    return int16_t(int(value + noFraction - noFraction));
}

// A sample as it lies in a block. `Get` gives its own number with silence at 0; `Set` takes such a number, and
// saturates; `Round` does so for a fraction. `TWide` holds sums and products of samples.
struct TSample8 {
    using TWide = int64_t;
    static constexpr double FullScale = 128;
    uint8_t Value;
    TWide Get() const { return Value - 128; }
    void Set(TWide value) { Value = uint8_t(ClipInt8(value) + 128); }
    void Round(double value) { Value = uint8_t(RoundWithin(value, -128, 127) + 128); }
};
struct TSample16 {
    using TWide = int64_t;
    static constexpr double FullScale = 32768;
    int16_t Value;
    TWide Get() const { return Value; }
    void Set(TWide value) { Value = ClipInt16(value); }
    void Round(double value) { Value = int16_t(RoundWithin(value, -32768, 32767)); }
};
struct TSample24 {
    using TWide = int64_t;
    static constexpr double FullScale = 8388608;
    uint8_t Bytes[3];
    TWide Get() const { return SignExtendInt24(uint32_t(Bytes[0] | Bytes[1] << 8 | Bytes[2] << 16)); }
    void Set(TWide value) { WriteInt24(ClipInt24(value), Bytes); }
    void Round(double value) { WriteInt24(RoundWithin(value, -8388608, 8388607), Bytes); }
};
struct TSample32 {
    using TWide = int64_t;
    static constexpr double FullScale = 2147483648;
    int32_t Value;
    TWide Get() const { return Value; }
    void Set(TWide value) { Value = ClipInt32(value); }
    void Round(double value) { Value = RoundWithin(value, -2147483647, 2147483647); }
};
struct TSampleFloat { // never clipped
    using TWide = float;
    static constexpr double FullScale = 1;
    float Value;
    TWide Get() const { return Value; }
    void Set(TWide value) { Value = value; }
    void Round(double value) { Value = float(value); }
};

// Calls `work` with a value of the type that the depth's samples have.
template <class Work> void WithSampleType(TBitRate depth, Work&& work)
{
    switch (depth) {
    case br8BitInteger:
        return work(TSample8 {});
    case br16BitInteger:
        return work(TSample16 {});
    case br24BitInteger:
        return work(TSample24 {});
    case br32BitInteger:
        return work(TSample32 {});
    case br32BitFloat:
        return work(TSampleFloat {});
    }
}

// Calls `work` with a span of all the block's samples.
template <class Work> void WithSamples(TSoundBlock& block, Work&& work)
{
    WithSampleType(block.Format().Depth, [&]<class Sample>(Sample) { work(block.Samples<Sample>()); });
}

// A filter's memory that has died away is cleared: the smallest floats are a hundred times slower to reckon with.
// So is one that a broken sample has spoilt.
template <class Float> void Settle(Float& memory)
{
    if (!std::isfinite(memory) || std::abs(memory) < Float(1e-20))
        memory = 0;
}
