// An audio transform between a hand that feeds it and a renderer that keeps all it gets.
#pragma once

#include "audio/transform/AudioTransform.h"
#include "core/EqualizerBands.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/RendererFilter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

class TEffectBench {
public:
    struct TPiece {
        TSoundBlock Block;
        Time Start, Stop;
        double Speed; // of the renderer
    };
    using TSignal = std::function<double(double seconds, int channel)>;

    explicit TEffectBench(const TSoundFormat& format, double rate = 1, bool inPlace = false)
        : Format(format)
        , Transform(std::make_shared<TAudioTransform>(Link, inPlace))
    {
        Options.AudioUseAutoGain_2.Use(false);
        ApplyEqualizerBands({});
        hand->Out.Offered = MediaTypeOf(format);
        for (const std::shared_ptr<Filter>& filter : std::vector<std::shared_ptr<Filter>> { hand, Transform, keeper })
            (void)graph.Add(filter, QString::number(graph.Filters().size()));
        EXPECT_EQ(graph.ConnectDirect(hand->Out, Transform->Input()), S_OK);
        EXPECT_EQ(graph.ConnectDirect(Transform->Output(), keeper->Input()), S_OK);
        (void)keeper->Pause();
        (void)Transform->Pause();
        (void)hand->Pause();
        Seek(rate);
    }

    void Seek(double newRate = 1)
    {
        hand->Out.DeliverBeginFlush();
        hand->Out.DeliverEndFlush();
        hand->Out.DeliverNewSegment(0, 3600 * second, rate = newRate);
        played = 0;
        Pieces().clear();
    }

    TSoundBlock Make(const TSignal& signal, size_t frames) const
    {
        std::vector<float> samples;
        for (size_t i = 0; i < frames; i++) {
            for (int channel = 0; channel < Format.Channels; channel++)
                samples.push_back(float(signal(played + double(i) / Format.Rate, channel)));
        }
        TSoundBlock block;
        block.Assign({ Format.Rate, Format.Channels, br32BitFloat, Format.Speakers }, samples);
        block.ConvertTo(Format.Depth);
        return block;
    }
    void Send(const TSoundBlock& block)
    {
        ASSERT_EQ(hand->Out.ChangeType(MediaTypeOf(block.Format())), S_OK);
        const SampleRef sample = hand->Out.GetBuffer(block.Bytes().size());
        std::ranges::copy(block.Bytes(), sample->Buffer().begin());
        sample->SetLength(block.Bytes().size());
        sample->start = std::llround(played / rate * second);
        played += double(block.Frames()) / block.Format().Rate;
        ASSERT_EQ(hand->Out.Deliver(sample), S_OK);
    }
    void Play(const TSignal& signal, double seconds, size_t frames = 1152)
    {
        for (const double end = played + seconds; played < end;)
            Send(Make(signal, frames));
    }
    void End() { (void)hand->Out.DeliverEndOfStream(); }

    std::vector<TPiece>& Pieces() { return keeper->Pieces; }
    TSoundFormat Heard() { return Pieces().back().Block.Format(); }
    std::vector<float> Channel(int channel, double lastSeconds = 1e6)
    {
        std::vector<float> values;
        for (TPiece piece : Pieces()) {
            if (piece.Block.Format() != Heard())
                continue;
            piece.Block.ConvertTo(br32BitFloat);
            const auto samples = piece.Block.Samples<float>();
            for (size_t i = size_t(channel); i < samples.size(); i += size_t(Heard().Channels))
                values.push_back(samples[i]);
        }
        const double kept = std::min(double(values.size()), lastSeconds * Heard().Rate);
        return { values.end() - ptrdiff_t(kept), values.end() };
    }

    // The amplitude of a tone in the last half second.
    double Level(double frequency, int channel = 0)
    {
        const std::vector<float> values = Channel(channel, 0.5);
        const double turn = 2 * std::numbers::pi, count = double(values.size()), step = turn * frequency / Heard().Rate;
        std::complex<double> sum;
        for (size_t i = 0; i < values.size(); i++)
            sum += std::polar(1 - std::cos(turn * double(i) / count), step * double(i)) * double(values[i]);
        return 2 * std::abs(sum) / count;
    }
    Time LargestGap() // between the pieces, either way
    {
        Time largest = 0;
        for (size_t i = 1; i < Pieces().size(); i++)
            largest = std::max(largest, std::abs(Pieces()[i].Start - Pieces()[i - 1].Stop));
        return largest;
    }

    static TSignal Tone(double frequency, double amplitude = 0.1)
    {
        return [=](double seconds, int) { return amplitude * std::sin(2 * std::numbers::pi * frequency * seconds); };
    }

    TAudioOptions Options;
    TOptionGroup Playback;
    TOption<bool> RmLeft { Playback, "l", false }, RmRight { Playback, "r", false }, MergeRL { Playback, "m", false };
    TOption<int> Pitch { Playback, "p", 1000 };
    const std::shared_ptr<TSoundLink> Link { new TSoundLink { Options, RmLeft, RmRight, MergeRL, Pitch } };
    TSoundFormat Format;
    const std::shared_ptr<TAudioTransform> Transform;

private:
    struct THand : Filter {
        struct TOut : OutputPin {
            using OutputPin::OutputPin;
            std::vector<MediaType> Types() const override { return { Offered }; }
            MediaType Offered;
        } Out { *this, "Out" };
        std::vector<Pin*> Pins() override { return { &Out }; }
    };
    struct TKeeper : RendererFilter {
        bool AcceptsInput(const MediaType& type) const override { return SoundFormatOf(type).has_value(); }
        Result Receive(SampleRef sample) override
        {
            Pieces.push_back(
                { { *SoundFormatOf(*sample->type), sample->Data() }, *sample->start, *sample->stop, Input().Rate() });
            return S_OK;
        }
        std::vector<TPiece> Pieces;
    };

    const std::shared_ptr<THand> hand = std::make_shared<THand>();
    const std::shared_ptr<TKeeper> keeper = std::make_shared<TKeeper>();
    FilterGraph graph;
    double rate = 1, played = 0;
};

inline double Decibels(double level, double reference = 0.1) { return 20 * std::log10(level / reference); }
