// The wrapper of the Xvid library, for MPEG-4 part 2.
#pragma once

#include "codecs/video/BaseVideoCodec.h"

// Takes MPEG-4 packets through Send and gives finished pictures through Take, which may lag a
// packet behind. Open must have succeeded before either is called, since it creates the state they
// share.
class TXvidVideoCodec : public TBaseVideoCodec {
public:
    TXvidVideoCodec();
    ~TXvidVideoCodec() override;

    bool Open(const TVideoStream& stream) override;
    QString LibraryName() const override { return "xvidcore"; }

    AVCodecID Id() const override { return AV_CODEC_ID_MPEG4; }
    bool Send(const AVPacket* packet) override;
    FramePtr Take() override;
    void Flush() override;
    void LeaveOutUnneeded(bool) override { } // it can't

private:
    struct TState;
    std::unique_ptr<TState> state;
};
