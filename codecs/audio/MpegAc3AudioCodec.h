// The second wrapper of MPEG audio, which libavcodec decodes, and that of liba52 for AC-3.
#pragma once

#include "codecs/audio/LibAVCodecAudio.h"

class TMpegAc3AudioCodec : public TLibAVCodecAudio {
public:
    TMpegAc3AudioCodec();
    ~TMpegAc3AudioCodec() override;

    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override;
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

private:
    struct TAc3;
    std::unique_ptr<TAc3> ac3; // null: MPEG audio
};
