// The ways in which TAudioStreamResampler can work.
#pragma once

#include "audio/resampler/AudioStreamResampler.h"

struct TRateChange {
    size_t Channels;
    int InRate, OutRate;
};

class TResampleEngine {
public:
    virtual ~TResampleEngine() = default;
    // `in` must hold whole frames of the channels the engine was made for. What the engine still
    // needs of them it keeps itself, as the span may not outlive the call.
    virtual void Resample(std::span<const float> in, std::vector<float>& out) = 0; // appends
    // Forgets the stream so far, but keeps the engine ready for another.
    virtual void Flush() = 0;
};

std::unique_ptr<TResampleEngine> InternalEngine(const TRateChange& change, bool filters);
std::unique_ptr<TResampleEngine> FilterBankEngine(const TRateChange& change, TAudioStreamResampler::TQuality kernel);
std::unique_ptr<TResampleEngine> LibraryEngine(const TRateChange& change, int converter); // null: it isn't there
