/*
 * Sends packets through an FFmpeg decoder and cuts the resulting frames into short pieces, with
 * times that count samples. Decode drains the codec into Take, which places each frame by its
 * stated time or by counting on from the frame before, then trims it to the range set by Restart
 * and EndAt. After a seek Restart must come first, as it clears the codec and the count.
 */
#include "sources/engines/MP3Decoder.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/SoundSamples.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

constexpr int piecesInSecond = 10; // a frame may last a second, which nobody should wait for

// What a lossy decoder makes of a packet depends on those before it: half a second is more than any of them looks back.
Time LeadInOf(const AVCodecParameters& track)
{
    const AVCodecDescriptor* about = avcodec_descriptor_get(track.codec_id);
    return about && (about->props & AV_CODEC_PROP_LOSSY) ? second / 2 : 0;
}

std::shared_ptr<const std::vector<MediaType>> Only(MediaType type)
{
    return std::make_shared<const std::vector<MediaType>>(1, std::move(type));
}

} // namespace

TMP3Decoder::TMP3Decoder(const AVStream& stream, AVRational timeBase)
    : streamIndex(stream.index)
    , timeBase(timeBase)
    , codec(OpenDecoder(*stream.codecpar))
    , leadIn(LeadInOf(*stream.codecpar))
{
    const AVCodecParameters& track = *stream.codecpar;
    if (!codec || track.ch_layout.nb_channels <= 0 || track.sample_rate <= 0) {
        codec.reset();
        return;
    }
    codec->pkt_timebase = timeBase;
    const AVSampleFormat format =
        codec->sample_fmt != AV_SAMPLE_FMT_NONE ? codec->sample_fmt : AVSampleFormat(track.format);
    first = types = Only(TypeOfSound(track.ch_layout, track.sample_rate, format));
}

void TMP3Decoder::Restart(Time start)
{
    avcodec_flush_buffers(codec.get());
    from = start;
    until.reset();
    nextSample.reset();
}

void TMP3Decoder::Decode(const AVPacket* packet, std::deque<TFrame>& to)
{
    const FramePtr frame(av_frame_alloc());
    for (bool isSent = false; !isSent;) {
        // EAGAIN means that the codec holds output which must be fetched first. The inner loop
        // does that, and the same packet is then sent again. Any other answer ends the loop after
        // one last draining.
        isSent = avcodec_send_packet(codec.get(), packet) != AVERROR(EAGAIN); // what is broken is passed over
        while (avcodec_receive_frame(codec.get(), frame.get()) >= 0)
            Take(*frame, to);
    }
    // A null packet puts the codec into its end state, in which it takes no more input until it is
    // flushed.
    if (!packet)
        avcodec_flush_buffers(codec.get()); // the file may grow
}

// Some containers have times too coarse for samples: between them the samples are counted.
int64_t TMP3Decoder::FirstSampleOf(const AVFrame& frame) const
{
    constexpr int tolerance = 500; // that part of a second
    if (frame.best_effort_timestamp == AV_NOPTS_VALUE)
        return *nextSample;
    const int64_t stated = av_rescale_q(frame.best_effort_timestamp, timeBase, { 1, frame.sample_rate });
    // At 48,000 Hz the tolerance is 96 samples, or 2 ms. A time of 21 ms becomes sample 1,008; if
    // the count stands at 1,024, the count wins and no overlap arises. A larger difference is a
    // real jump, and the stated time is taken.
    const bool isClose = nextSample && std::abs(stated - *nextSample) <= frame.sample_rate / tolerance;
    return isClose ? *nextSample : stated;
}

void TMP3Decoder::Take(const AVFrame& frame, std::deque<TFrame>& to)
{
    const bool hasTime = nextSample || frame.best_effort_timestamp != AV_NOPTS_VALUE;
    if (frame.sample_rate <= 0 || frame.ch_layout.nb_channels <= 0 || !hasTime)
        return;
    const AVRational sampleTime { 1, frame.sample_rate };
    // The running count is converted to the new rate: 44,100 samples at 44,100 Hz become 48,000 at
    // 48,000 Hz.
    if (const int before = std::exchange(sampleRate, frame.sample_rate); nextSample && before != sampleRate)
        nextSample = av_rescale(*nextSample, sampleRate, before);
    if (MediaType type = TypeOfSound(frame.ch_layout, frame.sample_rate, AVSampleFormat(frame.format));
        type != types->front())
        types = Only(std::move(type));
    const int64_t start = FirstSampleOf(frame), end = start + frame.nb_samples;
    // Counts the whole frame, whatever is trimmed below, or the next frame would be placed too
    // early.
    nextSample = end;
    // A frame from 0 to 1,152 with `from` at sample 1,000 gives only the last 152. If nothing is
    // left, the loop doesn't run.
    const int64_t wanted = from ? std::max(start, av_rescale_q(*from, graphTime, sampleTime)) : start;
    const int64_t last = until ? std::min(end, av_rescale_q(*until, graphTime, sampleTime)) : end;
    const int longest = std::max(frame.sample_rate / piecesInSecond, 1);
    for (int64_t at = wanted; at < last; at += longest) {
        const int count = int(std::min<int64_t>(longest, last - at));
        PacketPtr piece(av_packet_alloc());
        if (!piece || av_new_packet(piece.get(), int(BytesOfSound(frame, count))) < 0)
            return;
        CopySound(frame, int(at - start), count, reinterpret_cast<std::byte*>(piece->data));
        piece->stream_index = streamIndex;
        piece->time_base = sampleTime;
        piece->pts = piece->dts = at;
        piece->duration = count;
        piece->flags = AV_PKT_FLAG_KEY;
        to.push_back({ std::move(piece), types });
    }
}
