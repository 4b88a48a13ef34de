// What becomes of decoded sound: it goes to the speakers, the rate and the depth that are wanted, and leaves as samples
// or, encoded anew, as AC-3 for a receiver.
#pragma once

#include "audio/transform/OutputConversion.h"
#include "codecs/filters/AudioBursts.h"
#include "platform/filters/Packets.h"
#include "platform/graph/Filter.h"

class TAudioTransform;

struct TAudioOutputWishes {
    int Mode = 0; // see TAudioFamilyOptions::OutMode
    TMixerChoice Mixing = {};
    TBitRate Depth = br16BitInteger;
    bool KeepsDeep = false; // lossless sound of more bits keeps them
    int Rate = 0;           // 0: as it comes
    int Quality = 0;
    std::optional<int> RateOnlyBelow = {};
    int HeadphoneDim = 0, SurroundDelay = 0;
    std::optional<TAudioLFEcrossover::TSettings> Bass = {};
    bool IsDiscPcm = false;                      // the high byte first
    std::optional<int> EncodedBitRateIndex = {}; // for a receiver

    TOutputChoice ChoiceFor(const TSoundFormat& input) const;
    MediaType TypeFor(const TSoundFormat& format) const; // of samples that have been converted
    bool operator==(const TAudioOutputWishes&) const = default;
};

// On the streaming thread. Times are on the segment, at normal speed.
class TAudioCodecOutput {
public:
    TAudioCodecOutput(OutputPin& pin, const PacketTimes& times)
        : pin(pin)
        , times(times)
    {
    }

    void Start(TAudioTransform* below); // whose effects come before the encoder; null: there is none
    void Follow(const TAudioOutputWishes& wishes);
    bool Encodes() const { return wishes.EncodedBitRateIndex.has_value(); }

    Result SendSound(const TSoundFormat& format, std::span<const std::byte> frames, Time start);
    Result SendBurst(const TAudioBurst& burst, Time start); // VFW_E_TYPE_NOT_ACCEPTED: nobody takes bursts
    Result PushOut();                                       // what the stages still hold
    void Reset();

    SampleProperties Marks; // the next sample is discontinuous, or not to be heard

    std::atomic<double> EncodedVolume = 1; // set on any thread

private:
    Result SendConverted(Time start);
    Result Encode(Time start);
    Result SendBursts(const std::vector<TAudioBurst>& bursts);
    Result Send(std::span<const std::byte> bytes, Time start, Time length);

    OutputPin& pin;
    const PacketTimes& times;
    TAudioTransform* transform = nullptr;

    TAudioOutputWishes wishes;
    std::optional<TOutputConversion> conversion;
    TSoundBlock block;
    std::optional<TSoundFormat> sentFormat; // none: bursts, or nothing yet
    std::optional<TReceiverEncoder> encoder;
    Time nextInput = 0, nextBurst = 0;
};
