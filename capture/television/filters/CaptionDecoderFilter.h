// Turns the closed captions of an analogue card into subtitles.
#pragma once

#include "capture/television/CaptionSwitch.h"
#include "codecs/captions/CCDecoder.h"
#include "platform/graph/RendererFilter.h"

inline constexpr Guid CLSID_CaptionDecoder = "{C1B0A5D6-6E1B-4C1F-A6C4-2F7E0D3B9A18}"_guid;

class TCaptionDecoderFilter : public RendererFilter, public ICaptionSwitch {
public:
    explicit TCaptionDecoderFilter(const TFilterContext& context);
    Guid ClassId() const override { return CLSID_CaptionDecoder; }

    bool AreShown() const override { return isShown; }
    void Show(bool show) override { isShown = show; }

    // Nobody has to wait for captions.
    bool IsReady() const override { return true; }
    bool HasEnded() const override { return true; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result Receive(SampleRef sample) override;
    void Reset() override { decoder.Reset(); }

private:
    TCCDecoder decoder;
    std::atomic<bool> isShown { true };
};
