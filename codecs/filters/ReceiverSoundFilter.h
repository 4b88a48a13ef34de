// Makes AC-3 5.1 for a receiver of sound that another filter has decoded.
#pragma once

#include "codecs/filters/FFAudioCodec.h"

class TReceiverSoundFilter : public TFFAudioCodec {
public:
    using TFFAudioCodec::TFFAudioCodec;
    Guid ClassId() const override { return CLSID_AC3Compressor; }

protected:
    TAudioCodecChoice Choose(const MediaType& type) const override;
    TAudioOutputWishes Wishes() const override;
    std::vector<MediaType> OutputTypes() const override;
};
