// The end of a disc's stream of closed captions. It draws nothing: what it reads becomes subtitles.
#pragma once

#include "codecs/captions/CCDecoder.h"
#include "platform/graph/RendererFilter.h"

class TClosedCaptionSink : public RendererFilter {
public:
    explicit TClosedCaptionSink(const TFilterContext& context);
    Guid ClassId() const override;
    bool IsReady() const override { return true; }
    bool HasEnded() const override { return true; }

protected:
    TClosedCaptionSink(const TFilterContext& context, TClosedCaptionOptions::TChoice shownFor);
    bool AcceptsInput(const MediaType& type) const override;
    Result Receive(SampleRef sample) override;
    void Reset() override { decoder.Reset(); }

private:
    TCCDecoder decoder;
};

// A decoder whose captions can be switched while the disc plays.
class IAMLine21Decoder {
public:
    virtual ~IAMLine21Decoder() = default;
    virtual bool ServiceState() const = 0;
    virtual void SetServiceState(bool isOn) = 0; // from any thread
};

inline constexpr Guid CLSID_Line21Decoder = "{6E8D4A20-310C-11D0-B79A-00AA003767A7}"_guid;

class TLine21Decoder : public TClosedCaptionSink, public IAMLine21Decoder {
public:
    explicit TLine21Decoder(const TFilterContext& context);
    Guid ClassId() const override { return CLSID_Line21Decoder; }
    bool ServiceState() const override { return isOn; }
    void SetServiceState(bool newIsOn) override { isOn = newIsOn; }

private:
    Result Receive(SampleRef sample) override;

    std::atomic<bool> isOn { true };
};
