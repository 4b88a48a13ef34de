// The wrapper for AAC. It decodes through FAAD2, raw packets and ADTS frames, and encodes at low complexity through
// libavcodec. The packets that it makes are raw: the parameters hold what a decoder or an ADTS header needs.
#pragma once

#include "codecs/audio/LibAVCodecAudio.h"

class TFAADCodecAudio : public TLibAVCodecAudio {
public:
    TFAADCodecAudio();
    ~TFAADCodecAudio() override;

    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override { return "FAAD2"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

private:
    struct TState;
    std::unique_ptr<TState> state; // null: it isn't open for decoding
};
