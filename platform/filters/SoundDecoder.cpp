/*
 * Decodes sound with libavcodec and delivers it uncompressed. Receive makes a packet of each
 * sample, DecodePiece has it cut into frames where it may not be one, Decode feeds the decoder,
 * and Deliver sends on what comes out. A result other than S_OK ends this chain and goes back to
 * the caller. SetInputType has to succeed first, as it opens the codec that the rest works with.
 */
#include "platform/filters/SoundDecoder.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/SoundSamples.h"
#include "platform/graph/Formats.h"

#include <algorithm>

SoundDecoder::SoundDecoder()
    : TransformFilter("Input", "Output")
{
}

bool SoundDecoder::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Audio && HasDecoder(type);
}

Result SoundDecoder::SetInputType(const MediaType& type)
{
    if (codec && GetState() != State::Stopped)
        EndOfStream(); // what the old one still holds comes first
    const auto track = ParametersOf(type);
    CodecPtr opened = track ? OpenDecoder(*track) : nullptr;
    if (!opened)
        return VFW_E_TYPE_NOT_ACCEPTED;
    // Replaced only once the new one is open, so a refused type leaves the old decoder in place.
    // What `sender` and `frames` hold belongs to the old stream and goes with it.
    codec = std::move(opened);
    sender = {};
    frames.Reset();
    return S_OK;
}

std::vector<MediaType> SoundDecoder::OutputTypes() const
{
    if (!codec || codec->ch_layout.nb_channels <= 0)
        return {};
    // Some decoders don't know their format before the first frame. Float is offered until then,
    // and Deliver changes the type if it turns out otherwise.
    const auto format = codec->sample_fmt == AV_SAMPLE_FMT_NONE ? AV_SAMPLE_FMT_FLT : codec->sample_fmt;
    return { TypeOfSound(codec->ch_layout, codec->sample_rate, format) };
}

void SoundDecoder::Disconnected(Pin& pin)
{
    if (&pin == &Input())
        codec.reset();
}

Result SoundDecoder::Receive(SampleRef sample)
{
    if (!codec)
        return VFW_E_NOT_CONNECTED;
    const PacketPtr packet = times.Take(std::move(sample), Input().Rate());
    // Tells the decoder the unit of the packet's times.
    codec->pkt_timebase = times.Base();
    line.Expect(times.StartOf(packet->pts)); // lossless WMA passes no times on
    return times.IsFramed() && !FrameFinder::IsNeededFor(codec->codec_id) ? Decode(packet.get())
                                                                          : DecodePiece(packet.get());
}

// Null at the end of the stream, for what `frames` still holds.
Result SoundDecoder::DecodePiece(const AVPacket* piece)
{
    for (const PacketPtr& frame : frames.Add(codec->codec_id, piece)) {
        if (const Result result = Decode(frame.get()); result != S_OK)
            return result;
    }
    return S_OK;
}

Result SoundDecoder::Decode(const AVPacket* packet)
{
    FramePtr frame(av_frame_alloc());
    bool isSent = false;
    while (!isSent) {
        // EAGAIN means that the decoder wants its frames fetched first, so the same packet is sent
        // again after the inner loop. Other errors count as sent. A null packet makes the decoder
        // give out what it holds back.
        isSent = sender.Send(*codec, packet) != AVERROR(EAGAIN); // what is broken is passed over
        while (avcodec_receive_frame(codec.get(), frame.get()) >= 0) {
            const Result result = Deliver(*frame);
            if (result != S_OK)
                return result;
        }
    }
    return S_OK;
}

Result SoundDecoder::Deliver(const AVFrame& frame)
{
    if (frame.sample_rate <= 0 || frame.ch_layout.nb_channels <= 0 || frame.nb_samples <= 0)
        return S_OK;
    const MediaType type = TypeOfSound(frame.ch_layout, frame.sample_rate, AVSampleFormat(frame.format));
    // The format can change in mid-stream, and the output has to be told before a buffer in the
    // new format is asked for.
    if (type != Output().Type()) {
        const Result result = Output().ChangeType(type);
        if (Failed(result))
            return result;
    }

    // On the media's time line, so that the speed changes nothing about the samples.
    const Time start = line.Place(times.StartOf(frame.best_effort_timestamp), frame.nb_samples, frame.sample_rate);
    const int skip = FramesBeforeZero(start, frame.nb_samples, frame.sample_rate);
    // What lies before time zero is cut from the front: with 1024 frames and a skip of 480, the
    // last 544 go out, and their start is raised to 0 below.
    const int count = frame.nb_samples - skip;
    if (count <= 0)
        return S_OK;

    const size_t bytes = BytesOfSound(frame, count);
    SampleRef sample = Output().GetBuffer(bytes);
    // Not S_OK, so decoding stops here, though it isn't a failure.
    if (!sample)
        return S_FALSE;
    CopySound(frame, skip, count, sample->Buffer().data());
    sample->SetLength(bytes);
    sample->start = times.ToStream(std::max<Time>(start, 0));
    sample->stop = times.ToStream(line.End());
    sample->syncPoint = true;
    return Output().Deliver(std::move(sample));
}

void SoundDecoder::EndOfStream()
{
    // The order matters: the last pieces go through the decoder before it is drained. A drained
    // decoder takes no more packets until it is flushed.
    if (codec && DecodePiece(nullptr) == S_OK && Decode(nullptr) == S_OK)
        avcodec_flush_buffers(codec.get());
}

// Unlike EndOfStream, this throws away what is still held. The time line begins anew, so that the
// next sound isn't joined to the old.
void SoundDecoder::Reset()
{
    if (codec)
        avcodec_flush_buffers(codec.get());
    frames.Reset();
    line = SoundTimeLine(*this);
}
