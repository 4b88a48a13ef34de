// The wrapper of libmpeg2, for MPEG-1 and MPEG-2. It can blend the two fields of interlaced pictures.
#pragma once

#include "codecs/video/BaseVideoCodec.h"

class TLibMP2Codec : public TBaseVideoCodec {
public:
    enum TDeinterlace { Auto, Weave, Blend, Bob, DeinterlaceCount }; // TDecoderOptions::Lm2Deinterlace

    TLibMP2Codec();
    ~TLibMP2Codec() override;

    bool Open(const TVideoStream& stream) override;
    QString LibraryName() const override { return "libmpeg2"; }

    AVCodecID Id() const override;
    bool Send(const AVPacket* packet) override;
    FramePtr Take() override;
    void Flush() override;
    void LeaveOutUnneeded(bool does) override;

private:
    struct TState;
    std::unique_ptr<TState> state;
};
