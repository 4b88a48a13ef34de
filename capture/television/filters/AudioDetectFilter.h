// Gives sound its true type: some cards call theirs by another name.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/TransformFilter.h"

inline constexpr Guid CLSID_AudioDetect = "{9A7C11F4-0E53-4B0B-8B8E-3D2A5F60C1B7}"_guid;

class TAudioDetectFilter : public TransformFilter {
public:
    TAudioDetectFilter();
    Guid ClassId() const override { return CLSID_AudioDetect; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    Result SetInputType(const MediaType& type) override;
    Result Receive(SampleRef sample) override;

private:
    MediaType TypeFor(AVCodecID codec) const;

    bool isNew = false;                                            // the next filter doesn't know the type yet
    AVCodecID stated = AV_CODEC_ID_NONE, found = AV_CODEC_ID_NONE; // found: by its bytes
};

// Tells the codec by the first bytes of a frame. AV_CODEC_ID_NONE: it may be anything.
AVCodecID SoundOfFrame(std::span<const std::byte> frame);
