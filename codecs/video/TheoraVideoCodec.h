// The wrapper of libtheora.
#pragma once

#include "codecs/video/BaseVideoCodec.h"

class TTheoraVideoCodec : public TBaseVideoCodec {
public:
    TTheoraVideoCodec();
    ~TTheoraVideoCodec() override;

    bool Open(const TVideoStream& stream) override;
    QString LibraryName() const override { return "libtheora"; }

    AVCodecID Id() const override { return AV_CODEC_ID_THEORA; }
    bool Send(const AVPacket* packet) override;
    FramePtr Take() override { return std::move(ready); }
    void Flush() override { ready.reset(); } // each picture rests on the last one, which is the stream's matter
    void LeaveOutUnneeded(bool) override { } // all are needed

private:
    struct TState;
    std::unique_ptr<TState> state;
    FramePtr ready;
};
