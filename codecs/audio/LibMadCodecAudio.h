// The wrapper of libmad, for MPEG audio of all three layers.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"

class TLibMadCodecAudio : public TBaseAudioCodec {
public:
    TLibMadCodecAudio();
    ~TLibMadCodecAudio() override;

    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override { return "libmad"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

private:
    struct TState;
    std::unique_ptr<TState> state; // null: it isn't open
};
