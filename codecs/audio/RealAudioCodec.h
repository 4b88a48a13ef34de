// RealAudio as its own containers have it: the type ends with the container's header, and most codecs come in
// interleaved blocks. They are put in order here, and decoded by libavcodec.
#pragma once

#include "codecs/audio/LibAVCodecAudio.h"
#include "demux/real/RealAudioHeader.h"

class TRealAudioCodec : public TLibAVCodecAudio {
public:
    bool Open(int codecId, const MediaType& type) override;
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

private:
    bool DecodeBlock(const QByteArray& block, ISoundSink& sink);

    TRealAudioHeader header;
    int64_t blockSize = 0; // 0: packets are decoded as they come
    int frameSize = 0;     // of what the decoder takes at a time

    QByteArray rows; // of a block that isn't whole yet
    PacketPtr first; // of its packets: the sound has its time
};
