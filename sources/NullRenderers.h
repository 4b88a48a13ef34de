// Renderers for a stream that is not to be seen or heard. They drop each sample at its time, so an item lasts as long.
#pragma once

#include "platform/graph/RendererFilter.h"

class TNullRenderer : public RendererFilter {
protected:
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override { lastEnd = 0; }

private:
    Time lastEnd = 0; // streaming thread
};

class TNullVideoRenderer : public TNullRenderer {
public:
    Guid ClassId() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
};

// Uncompressed only, so the stream is decoded.
class TNullDecodedVideoRenderer : public TNullVideoRenderer {
public:
    Guid ClassId() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
};

class TNullAudioRenderer : public TNullRenderer {
public:
    Guid ClassId() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
};

// Uncompressed, or wrapped for a receiver.
class TNullDecodedAudioRenderer : public TNullAudioRenderer {
public:
    Guid ClassId() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
};
