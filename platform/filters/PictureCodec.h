// What decodes a stream of pictures, behind PictureDecoder. The usual one is libavcodec; all take and give FFmpeg's
// records. Used by one thread at a time.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"

#include <functional>

class PictureCodec {
public:
    virtual ~PictureCodec() = default;
    virtual AVCodecID Id() const = 0;

    // Whole packets that know their time base. Null: the stream has ended, and what is left comes out. False: it takes
    // this one after the pictures that are ready.
    virtual bool Send(const AVPacket* packet) = 0;

    // In the order of showing, each with its stamp (best_effort_timestamp), where the stream has one. Null: there is
    // none before the next packet.
    virtual FramePtr Take() = 0;

    virtual void Flush() = 0;
    virtual void LeaveOutUnneeded(bool does) = 0; // pictures on which no other depends
};

class LibavPictureCodec : public PictureCodec {
public:
    // False: FFmpeg doesn't take the track. `adjust` sees the decoder before it is opened.
    bool Open(const AVCodecParameters& track, int threads, const std::function<void(AVCodecContext&)>& adjust = {});

    AVCodecID Id() const override { return codec->codec_id; }
    bool Send(const AVPacket* packet) override;
    FramePtr Take() override;
    void Flush() override { avcodec_flush_buffers(codec.get()); }
    void LeaveOutUnneeded(bool does) override { codec->skip_frame = does ? AVDISCARD_NONREF : AVDISCARD_DEFAULT; }

    AVCodecContext& Context() { return *codec; }

private:
    CodecPtr codec;
};

// As many as help, since each keeps a picture back and needs memory. What is sent now is only to be decoded in time. In
// a film that can be sought, a seek decodes all that lies between the key frame and the asked-for picture.
int ThreadsFor(const MediaType& type, AVCodecID codec, bool canSeek);
