// Sound that a decoder makes of a score. It has a SampleRate, Channels, a Type and a Duration, goes to a place with
// SeekTo, and gives so many sample frames with Read.
#pragma once

#include "filterbase/graph/SeekingPin.h"

template <class Decoder> class TScoreStream : public TSeekingPin {
public:
    TScoreStream(Filter& source, std::unique_ptr<Decoder> opened)
        : TSeekingPin(source, "Output")
        , decoder(std::move(opened))
    {
        Duration = Stop = decoder->Duration();
    }
    std::vector<MediaType> Types() const override { return { Decoder::Type() }; }

private:
    static constexpr int framesInSample = Decoder::SampleRate / 50;

    void OnThreadStartPlay() override
    {
        decoder->SeekTo(Start);
        played = 0;
        TSeekingPin::OnThreadStartPlay();
    }

    Result FillBuffer(Sample& sample, std::stop_token) override
    {
        const Time length = std::min<Time>(Stop, Duration) - Start;
        const int64_t left = length * Decoder::SampleRate / second - played;
        if (left <= 0)
            return S_FALSE;
        const auto numbers = size_t(std::min<int64_t>(framesInSample, left) * Decoder::Channels);
        sample.Reserve(numbers * sizeof(float));
        const size_t got = decoder->Read({ reinterpret_cast<float*>(sample.Buffer().data()), numbers });
        if (got == 0)
            return S_FALSE;
        sample.SetLength(got * Decoder::Channels * sizeof(float));
        sample.start = Time(double(TimeOf(played)) / Rate);
        played += int64_t(got);
        sample.stop = Time(double(TimeOf(played)) / Rate);
        sample.syncPoint = true;
        return S_OK;
    }

    static Time TimeOf(int64_t frames) { return frames * second / Decoder::SampleRate; }

    const std::unique_ptr<Decoder> decoder;
    int64_t played = 0; // since the start
};
