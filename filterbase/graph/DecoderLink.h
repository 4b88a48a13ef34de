// filterbase/graph/DecoderLink.h
// Between one of the player's own picture decoders and the video transform straight behind it. The pictures themselves
// travel in samples, as between any two filters.
#pragma once

#include <QString>

#include <cstdint>

struct TDecoderFacts {
    QString Codec;
    QString Wrapper;   // the library that decodes it
    int64_t Bytes = 0; // decoded so far
    int64_t Frames = 0;
};

class IVideoDecoderObject {
public:
    virtual ~IVideoDecoderObject() = default;
    virtual void SetLinked(bool isLinked) = 0;      // while the graph is stopped
    virtual TDecoderFacts DecoderFacts() const = 0; // at once, from any thread
};
