// A renderer whose sound never begins or breaks off at once, and fades into that of the next item.
#pragma once

#include "audio/SeekingPassThru.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/SoundRenderer.h"

// A seek into a song's last moments lands early enough for something to be heard.
class TEarlySeekPassThru : public TSeekingPassThru {
public:
    TEarlySeekPassThru(RendererFilter& renderer, Time margin);
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override;

private:
    std::shared_ptr<IMediaSeeking> Above() const override;

    InputPin& input;
    const Time margin;
};

class TFadingSoundRenderer : public SoundRenderer {
public:
    explicit TFadingSoundRenderer(const TFilterContext& context);
    Guid ClassId() const override { return CLSID_CrossfadingRenderer; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

private:
    int FadeFor(Turn turn) override;
    int LongestFade() const override { return seekFade; }
    void EndOfStream() override;

    const int seekFade, crossFade; // ms
    TEarlySeekPassThru passThru;
    std::atomic<bool> isFirstStart { true };
};
