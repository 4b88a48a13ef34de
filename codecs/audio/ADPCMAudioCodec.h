// Decodes QuickTime's IMA4 by itself, where no library does.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"

class TADPCMAudioCodec : public TBaseAudioCodec {
public:
    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override { return "BuiltIn"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override { } // every packet stands alone

private:
    TSoundFormat format;
    std::vector<int16_t> samples;
};
