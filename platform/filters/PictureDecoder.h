// Decodes any picture codec that libavcodec knows, on as many threads as help. Pictures go on by reference where
// the next filter takes them as they are, else they are converted once.
#pragma once

#include "platform/filters/CodecTypes.h"
#include "platform/filters/Packets.h"
#include "platform/filters/PictureCodec.h"
#include "platform/graph/Formats.h"
#include "platform/graph/TransformFilter.h"

#include <limits>

inline constexpr Guid CLSID_MachinePictureDecoder = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E11}"_guid;

class PictureDecoder : public TransformFilter {
public:
    PictureDecoder();
    Guid ClassId() const override { return CLSID_MachinePictureDecoder; }

    // For recorders: hears of every compressed sample before it is decoded, on the stream's thread; empty: nobody does.
    // When this returns, the one before it isn't called any more.
    void SetSampleHook(std::function<void(const Sample&)> hook);

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    bool AcceptsOutput(const MediaType& type) const override;
    Result CheckConnect(Pin& pin, Pin& other) override;
    Result SetInputType(const MediaType& type) override;
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;
    void Disconnected(Pin& pin) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override;
    void Lateness(Time by) override;

    // For decoders that choose among codecs and layouts.
    virtual std::unique_ptr<PictureCodec> OpenCodec( // or null
        const MediaType& type, const AVCodecParameters& track, int threads);
    virtual QByteArray PaletteFor(const AVCodecParameters& track) const { return PaletteOf(track); }
    PictureCodec* Codec() const { return codec.get(); }
    virtual std::vector<Guid> Layouts() const;           // the published ones that it offers, best first
    virtual bool GivesAnyLayout() const { return true; } // also the picture's own, published or not
    virtual void NoteDelivery(const AVFrame&, Time, std::optional<Time>) { } // each picture, just before it goes on
    virtual void DrawOver(AVFrame&, Time) { }                                // then; who draws makes it writable first

    Result DeliverNow(FramePtr frame, Time began, std::optional<Time> stop); // negative: it is shown from 0 on

private:
    Result Decode(const AVPacket* packet); // null: what is left, as the next
    Result DecodePiece(const AVPacket* piece);
    bool IsBeforeTarget(Time start);
    void NoteFruitless(Time start);
    Result Deliver(FramePtr frame);
    Result FollowPicture(const AVFrame& frame);
    MediaType TypeFor(const Guid& subtype, const AVFrame& frame) const;
    MediaType TypeFor(const Guid& subtype, QSize size, QSize aspect, const Colour& colour) const;
    bool Convert(const AVFrame& frame, Sample& sample, const MediaType& type);

    bool canSeek = false; // fixed while it is connected

    // Streaming thread, or with the stream stopped.
    std::unique_ptr<PictureCodec> codec;
    MediaType inputType;
    QByteArray palette;            // until a packet has taken it along
    AVRational typePixel { 0, 1 }; // the shape of a pixel as the container has it
    std::optional<bool> followsCodecShape;
    bool isForBothEyes = false; // as the last key frame that says anything has it
    PacketTimes times;
    FrameFinder frames;
    ScalerPtr scaler;
    MediaType lastNative; // what the stream was last found to be
    Time frameTime = 0;

    // The last picture before the asked-for time. It is shown only when none is due just then.
    FramePtr candidate;
    Time candidateStart = 0;
    Time nextStart = 0; // of a picture without a time of its own

    struct Fruitless {
        Time Since = std::numeric_limits<Time>::max();
        int Packets = 0;
    };
    std::optional<Fruitless> fruitless; // until the stream has had a picture, or the graph has heard that it has none

    static constexpr Time never = std::numeric_limits<Time>::min();
    Time lastBegun = never; // the latest time of a packet since the seek that isn't after the asked-for one

    bool hasLeftOut = false; // what was overtaken, just before the next packet

    std::atomic<bool> isLate { false };

    std::mutex hookLock; // held while the hook is called
    std::function<void(const Sample&)> sampleHook;
};
