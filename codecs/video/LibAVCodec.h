// The wrapper of libavcodec for pictures. It decodes all that the player has a number for.
#pragma once

#include "codecs/video/BaseVideoCodec.h"

class TLibAVCodec : public TBaseVideoCodec {
public:
    bool Open(const TVideoStream& stream) override;
    QString LibraryName() const override { return "libavcodec"; }
    void ExportQuantisers(bool does) override;

    AVCodecID Id() const override { return codec.Id(); }
    bool Send(const AVPacket* packet) override { return codec.Send(packet); }
    FramePtr Take() override { return codec.Take(); }
    void Flush() override { codec.Flush(); }
    void LeaveOutUnneeded(bool does) override { codec.LeaveOutUnneeded(does); }

private:
    LibavPictureCodec codec;
};
