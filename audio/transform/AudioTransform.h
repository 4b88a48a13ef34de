// The filter before the sound's renderer: it converts the sound, runs the effects, moves it against the picture and
// hands out copies. Only the first one of a graph does; others pass on what they get.
//
// The graph plays at the speed that a person wants. Where this filter stretches the sound to it, the renderer is told
// a segment of normal speed; else the renderer's own speed does it, and the pitch follows.
#pragma once

#include "audio/effects/AudioFilter.h"
#include "audio/effects/LevelEffects.h"
#include "audio/transform/OutputConversion.h"
#include "audio/transform/SoundLink.h"
#include "audio/transform/VisualRing.h"
#include "platform/graph/TransformFilter.h"

#include <atomic>
#include <mutex>
#include <stop_token>

inline constexpr Guid CLSID_AudioTransform = "{BE27D3D9-0108-4B0A-AAC8-B365A6620EE5}"_guid;

class TAudioTransform : public TransformFilter {
public:
    // Sound of 8 bits becomes 16. In place, all other keeps its format, and a sample stays in one piece. Once its item
    // is `closed`, recorders get no more of it: they may be taking the next one.
    TAudioTransform(std::shared_ptr<TSoundLink> link, bool inPlace, std::stop_token closed = {});
    Guid ClassId() const override { return CLSID_AudioTransform; }

    // On any thread.
    bool IsPcmOrFloat() const { return SoundFormatOf(Output().Type()).has_value(); } // not a stream for a receiver
    int GetGainPercent() const { return effects.GetGainPercent(); }

    // For sound that reaches this filter encoded, and passes it as it is. On the streaming thread.
    void ApplyEffects(TSoundBlock& block);

    // Before it streams: its sound follows at once on that of one that has delivered all. With itself: what comes after
    // the next seek follows.
    void GoOnFrom(TAudioTransform& ended);

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    Result SetInputType(const MediaType& type) override;
    Result StartStreaming() override;
    void NewSegment(Time start, Time stop, double rate) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override;

private:
    TOutputChoice ChoiceFor(const TSoundFormat& format) const;
    void PushOut();
    void RingOn(TAudioTransform& ended);
    Result PassOn(SampleRef sample);
    Result ProcessChunk(std::span<const std::byte> frames);
    void ProcessBlock(const std::optional<TEffectWishes>& wishes, double start);
    void RunOrLeaveAlone(const std::optional<TEffectWishes>& wishes);
    void RunEffects(TSoundBlock& sound, TEffectWishes wishes);
    void FeedRecorders(TSoundTap::TPlace place, double start);
    std::optional<TEffectWishes> Wishes() const; // none: no effects at all
    void TellSpeed(double speed);
    TSoundBlock Faded(size_t firstFrame, TFade fade) const;
    Result DeliverInSync(double start);
    Result Deliver(std::span<const std::byte> frames, double start);
    void FeedVisuals(Time start);
    double TimeOfFrame() const; // of the block, as the renderer plays it

    const std::shared_ptr<TSoundLink> link;
    const bool inPlace;
    const std::stop_token closed;
    bool isMain = true; // fixed while it streams

    // Guarded by the input's receive lock.
    std::optional<TSoundFormat> input; // none: sound that can't be worked on
    std::optional<bool> wasAc3OrDts;   // before it was decoded; none: not looked up since the stream jumped
    std::unique_ptr<TOutputConversion> conversion;
    TAudioFilter effects;
    std::optional<TEffectWishes> lastWishes; // of the last block
    TVisualRing ring;
    TRecentSound recent[2]; // before and after the effects
    TSoundBlock block;
    std::optional<TSoundFormat> sentFormat;
    Time segmentStop = 0;
    double rendererSpeed = 1;

    // The same, in stream time.
    double nextInput = 0;            // where the next chunk begins
    double held = 0;                 // so much went in and hasn't come out yet
    std::optional<double> lastDelay; // none: nothing was delivered since the stream jumped
    double toSkip = 0;               // of the sound, since the delay became less
    bool comesAgain = false;         // the next sound follows silence or a cut
    bool isDiscontinuous = false;
    std::vector<std::byte> lastFrame; // of the input
    std::optional<double> soundEnd;   // what comes behind it only pushes out what is held

    // The receive lock is held until the end is heard.
    std::mutex ringingLock;
    TAudioFilter ringing; // the effects of a stream that has ended
    std::unique_ptr<TOutputConversion> ringingConversion;
    std::atomic<bool> goesRound { false };
};
