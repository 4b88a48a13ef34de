// A source of sound whose samples rise evenly from 0, so what is heard tells which moment it is.
#pragma once

#include "filterbase/graph/SeekingPin.h"
#include "platform/graph/Formats.h"

constexpr int risingRate = 48000;
constexpr double risePerSecond = 0.1;
constexpr Time risingLength = 5 * second;

class TRisingPin : public TSeekingPin {
public:
    explicit TRisingPin(Filter& filter)
        : TSeekingPin(filter, "Output")
    {
        Duration = risingLength;
        Stop = risingLength;
    }
    std::vector<MediaType> Types() const override { return { SoundType(2, risingRate, 32, true) }; }

protected:
    void OnThreadStartPlay() override
    {
        position = Start;
        time = 0;
        TSeekingPin::OnThreadStartPlay();
    }
    Result FillBuffer(Sample& sample, std::stop_token) override
    {
        constexpr int frames = risingRate / 10;
        constexpr Time length = second / 10;
        if (position >= Stop)
            return S_FALSE;
        sample.SetLength(frames * 2 * sizeof(float));
        auto* to = reinterpret_cast<float*>(sample.Data().data());
        for (int i = 0; i < frames; i++, to += 2)
            to[0] = to[1] = float((double(position) / second + double(i) / risingRate) * risePerSecond);
        sample.start = Time(double(time) / Rate);
        sample.stop = Time(double(time + length) / Rate);
        position += length;
        time += length;
        return S_OK;
    }

private:
    Time position = 0;
    Time time = 0;
};

template <class Made> class TRisingSource : public TThreadedSource {
public:
    TRisingSource()
        : TThreadedSource(NewGuid())
    {
        auto made = std::make_unique<Made>(*this);
        Output = made.get();
        AddPin(std::move(made));
    }
    Made* Output;
};
