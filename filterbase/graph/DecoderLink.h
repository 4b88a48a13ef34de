// Between one of the player's own picture decoders and the video transform straight behind it. The pictures themselves
// travel in samples, as between any two filters.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

struct TDecoderFacts {
    QString Codec;
    QString Wrapper;   // the library that decodes it
    int64_t Bytes = 0; // decoded so far
    int64_t Frames = 0;
};

// How coarsely each block of 16 x 16 pixels was coded, row by row. Empty where a codec's aren't on MPEG's scale.
struct TDecoderQuantisers {
    int Columns = 0;
    bool InHalves = false; // as in MPEG-2
    std::vector<uint8_t> Values;
};

class IVideoDecoderObject {
public:
    virtual ~IVideoDecoderObject() = default;
    virtual void SetLinked(bool isLinked) = 0;                   // while the graph is stopped
    virtual TDecoderFacts DecoderFacts() const = 0;              // at once, from any thread
    virtual TDecoderQuantisers Quantisers() const { return {}; } // of the picture that it delivers, on that thread
};
