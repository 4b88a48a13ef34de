// The wrapper of libdca. It decodes the core of DTS: what an extension adds isn't heard.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"

class TLibDTSCodecAudio : public TBaseAudioCodec {
public:
    TLibDTSCodecAudio();
    ~TLibDTSCodecAudio() override;

    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override { return "libdca"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

private:
    struct TState;
    std::unique_ptr<TState> state; // null: it isn't open
};
