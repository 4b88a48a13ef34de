// Turn a block of sound into curves that can be drawn: how strong each frequency is, and the wave itself.
// Each is used by one thread.
#pragma once

#include "audio/SoundBlock.h"
#include "audio/dsp/Fft.h"

#include <algorithm>
#include <functional>

// One row of points for each channel. Points that a block doesn't reach keep their values.
class TVisualBuffer {
public:
    static constexpr int mostChannels = 10, mostPoints = 8192;

    std::span<int> operator[](int channel) { return { &points[size_t(channel * mostPoints)], mostPoints }; }
    std::span<const int> operator[](int channel) const { return { &points[size_t(channel * mostPoints)], mostPoints }; }

private:
    std::vector<int> points = std::vector<int>(mostChannels * mostPoints);
};

using TVisualNotifyEvent =
    std::function<void(const TVisualBuffer& data, int minY, int maxY, int numSamples, int channels)>;

class TAnalyser {
public:
    int MinY = 0, MaxY = 100; // the range of the points
    bool MixChannels = true;  // all of them into row 0
    TVisualBuffer Buffer;

    int SampleSkip() const { return sampleSkip; }
    void SetSampleSkip(int frames) { sampleSkip = std::clamp(frames, 1, 255); }

private:
    int sampleSkip = 1;
};

// Gives half as many points as the transform has. Loud ones lie above MaxY.
class TSpectrum : public TAnalyser {
public:
    bool Logarithmic = true; // lifts the quiet ones
    TWindowMode WindowMode = wmRectangular;
    bool PreEmphesisEnabled = true; // without it the bass hides all else
    int PreEmphesis = 90;           // hundredths
    TVisualNotifyEvent OnSpectrumData;

    TFFTSize FFTSize() const { return size; }
    void SetFFTSize(TFFTSize newSize);

    void Process(const TSoundBlock& block);

private:
    void Analyse(std::span<int> bins);

    TFFTSize size = fts1024;
    TFFT fft { size };
};

// Silence lies in the middle of the range.
class TWaveform : public TAnalyser {
public:
    int NumSamples = 512; // the most points
    TVisualNotifyEvent OnWaveformData;

    void Process(const TSoundBlock& block);
};
