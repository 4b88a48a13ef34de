// Takes a stream of subtitles that nobody shows, so that its film counts as played in full. It holds up nothing.
#pragma once

#include "platform/graph/RendererFilter.h"

class TNullTextRenderer : public RendererFilter {
public:
    TNullTextRenderer();
    Guid ClassId() const override;
    bool IsReady() const override { return true; }
    bool HasEnded() const override { return true; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result Receive(SampleRef) override { return S_OK; }
};
