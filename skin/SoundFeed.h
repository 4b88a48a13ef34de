// skin/SoundFeed.h
// The sound that is being heard, for those who draw it: one block, replaced by the next.
#pragma once

#include <QElapsedTimer>

#include <mutex>
#include <span>
#include <vector>

class TSoundFeed {
public:
    void Put(std::span<const float> samples, int channels, int sampleRate); // interleaved; on any thread

    // What sounds at this moment, one row for each channel; empty before the first block.
    static constexpr int windowLength = 512;
    std::vector<std::vector<float>> Window() const;

private:
    mutable std::mutex lock; // guards what follows
    std::vector<float> block;
    int channels = 0, sampleRate = 0;
    QElapsedTimer sincePut;
};

// How strong each of 256 frequencies is, from 0 up; about 255 is loud. The logarithmic scale lifts the quiet ones.
std::vector<int> Spectrum(std::span<const float> window, bool isLogarithmic);
