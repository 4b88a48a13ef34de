/*
 * Decodes and encodes sound through libavcodec, with one context that serves whichever of the two
 * was opened. For decoding, the player's codec number must fit the track; then each packet is
 * sent, and every frame that comes out is converted and given to the sink. For encoding,
 * OpenEncoder() comes first, EncodeAudio() gathers samples until they fill the encoder's blocks,
 * and Finish() sends the rest and drains it. Samples that don't fill a block wait in a member
 * between the calls.
 */
#include "codecs/audio/LibAVCodecAudio.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/SoundSamples.h"

#include <algorithm>

namespace {

// Pairs rather than a map, since both sides repeat: audioReal stands for several codecs, and AAC
// is found under audioAac and audioReal.
constexpr struct {
    int Number;
    AVCodecID Codec;
} numbers[] = {
    { audioMpegLibrary, AV_CODEC_ID_MP3 },
    { audioMpegLibrary, AV_CODEC_ID_MP2 },
    { audioMpegLibrary, AV_CODEC_ID_MP1 },
    { audioMpegLibrary, AV_CODEC_ID_MP3ADU },
    { audioVorbis, AV_CODEC_ID_VORBIS },
    { audioAc3, AV_CODEC_ID_AC3 },
    { audioWma1, AV_CODEC_ID_WMAV1 },
    { audioWma2, AV_CODEC_ID_WMAV2 },
    { audioWma2, AV_CODEC_ID_WMAPRO },
    { audioAac, AV_CODEC_ID_AAC },
    { audioDts, AV_CODEC_ID_DTS },
    { audioMuLaw, AV_CODEC_ID_PCM_MULAW },
    { audioALaw, AV_CODEC_ID_PCM_ALAW },
    { audioImaQuickTime, AV_CODEC_ID_ADPCM_IMA_QT },
    { audioImaWav, AV_CODEC_ID_ADPCM_IMA_WAV },
    { audioMsAdpcm, AV_CODEC_ID_ADPCM_MS },
    { audioImaDk3, AV_CODEC_ID_ADPCM_IMA_DK3 },
    { audioImaDk4, AV_CODEC_ID_ADPCM_IMA_DK4 },
    { audioG726, AV_CODEC_ID_ADPCM_G726 },
    { audioFlashAdpcm, AV_CODEC_ID_ADPCM_SWF },
    { audioAmv, AV_CODEC_ID_ADPCM_IMA_AMV },
    { audioFlac, AV_CODEC_ID_FLAC },
    { audioAmrNarrow, AV_CODEC_ID_AMR_NB },
    { audioTta, AV_CODEC_ID_TTA },
    { audioMace3, AV_CODEC_ID_MACE3 },
    { audioMace6, AV_CODEC_ID_MACE6 },
    { audioQdm2, AV_CODEC_ID_QDM2 },
    { audioCook, AV_CODEC_ID_COOK },
    { audioReal144, AV_CODEC_ID_RA_144 },
    { audioReal288, AV_CODEC_ID_RA_288 },
    { audioAtrac3, AV_CODEC_ID_ATRAC3 },
    { audioNellymoser, AV_CODEC_ID_NELLYMOSER },
    { audioAmrWide, AV_CODEC_ID_AMR_WB },
    { audioWavPack, AV_CODEC_ID_WAVPACK },
    { audioAlac, AV_CODEC_ID_ALAC },
    { audioGsmQuickTime, AV_CODEC_ID_GSM },
    { audioQDesign, AV_CODEC_ID_QDM2 },
    { audioQDesign, AV_CODEC_ID_QDMC },
    { audioQcelp, AV_CODEC_ID_QCELP },
    { audioEvrc, AV_CODEC_ID_EVRC },
    { audioReal, AV_CODEC_ID_COOK },
    { audioReal, AV_CODEC_ID_ATRAC3 },
    { audioReal, AV_CODEC_ID_SIPR },
    { audioReal, AV_CODEC_ID_RA_144 },
    { audioReal, AV_CODEC_ID_RA_288 },
    { audioReal, AV_CODEC_ID_AAC },
    { audioBroadcast, AV_CODEC_ID_EAC3 },
    { audioBroadcast, AV_CODEC_ID_AAC_LATM },
};

bool Means(int number, AVCodecID codec)
{
    return std::ranges::any_of(numbers, [&](const auto& one) { return one.Number == number && one.Codec == codec; });
}

constexpr int freeBlockFrames = 2048; // for encoders that take any number

// 16 bits come first because the samples arrive that way and need only be copied; planar float is
// the other form that Fill() can write.
AVSampleFormat FormatFor(const AVCodec& codec)
{
    for (const AVSampleFormat wanted : { AV_SAMPLE_FMT_S16, AV_SAMPLE_FMT_FLTP }) {
        if (std::ranges::count(SampleFormatsOf(codec), wanted))
            return wanted;
    }
    return AV_SAMPLE_FMT_NONE;
}

void Fill(AVFrame& frame, std::span<const int16_t> samples)
{
    if (frame.format == AV_SAMPLE_FMT_S16) {
        std::ranges::copy(samples, reinterpret_cast<int16_t*>(frame.data[0]));
        return;
    }
    const int channels = frame.ch_layout.nb_channels;
    // Interleaved samples are parted into planes: in stereo, frame 3 of channel 1 is samples[7].
    // The division brings them to the range from -1 to below 1, so -16384 becomes -0.5.
    for (int channel = 0; channel < channels; channel++) {
        auto* plane = reinterpret_cast<float*>(frame.extended_data[channel]);
        for (int i = 0; i < frame.nb_samples; i++)
            plane[i] = float(samples[size_t(i * channels + channel)]) / 32768;
    }
}

} // namespace

// A null frame drains the encoder. One frame may yield no packet or several, so packets are
// fetched until the encoder wants more input or has ended; both count as success.
bool EncodeWithLibavcodec(AVCodecContext& context, const AVFrame* frame, TPackets& packets)
{
    int result = avcodec_send_frame(&context, frame);
    while (result >= 0) {
        PacketPtr packet(av_packet_alloc());
        result = packet ? avcodec_receive_packet(&context, packet.get()) : AVERROR(ENOMEM);
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF)
            return true;
        if (result >= 0)
            packets.push_back(std::move(packet));
    }
    return false;
}

// Null if this libavcodec has no such encoder. Decoding doesn't need it, and OpenEncoder() checks
// it.
TLibAVCodecAudio::TLibAVCodecAudio(AVCodecID encoder)
    : codec(avcodec_find_encoder(encoder))
{
}

bool TLibAVCodecAudio::Open(int codecId, const MediaType& type)
{
    const ParametersPtr track = ParametersOf(type);
    if (!track || !Means(codecId, track->codec_id))
        return false;
    // AMR narrowband is always 8000 Hz, and is set to mono here before the decoder sees the
    // parameters.
    if (track->codec_id == AV_CODEC_ID_AMR_NB) { // whatever the container says
        track->sample_rate = 8000;
        av_channel_layout_default(&track->ch_layout, 1);
    }
    return OpenTrack(*track);
}

bool TLibAVCodecAudio::OpenTrack(const AVCodecParameters& track)
{
    context = OpenDecoder(track);
    sender = {};
    frame.reset(av_frame_alloc());
    return context && frame;
}

bool TLibAVCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    if (!context)
        return false;
    if (packet && packet->size <= 0) // it would look like the end
        return true;
    // The decoder reckons its timestamps in this base; a packet without a valid one leaves the
    // last in force.
    if (packet && packet->time_base.num > 0)
        context->pkt_timebase = packet->time_base;
    int result = sender.Send(*context, packet);
    // Kept apart because the loop overwrites the result. Frames are fetched even if the packet was
    // refused, as earlier ones may still have sound to give.
    const bool isTaken = result >= 0;
    while ((result = avcodec_receive_frame(context.get(), frame.get())) >= 0)
        Give(sink);
    // A drained decoder takes no more packets until it is flushed, so this makes it ready for use
    // after the end.
    if (!packet)
        avcodec_flush_buffers(context.get());
    // The loop always ends with an error code; these two only mean that no frame is left for now.
    return isTaken && (result == AVERROR(EAGAIN) || result == AVERROR_EOF);
}

void TLibAVCodecAudio::Give(ISoundSink& sink)
{
    if (frame->sample_rate <= 0 || frame->ch_layout.nb_channels <= 0 || frame->nb_samples <= 0)
        return;
    // Without a matching format the frame is dropped silently, and Decode() doesn't report it.
    const auto format = SoundFormatOf(TypeOfSound(frame->ch_layout, frame->sample_rate, AVSampleFormat(frame->format)));
    if (!format)
        return;
    samples.resize(BytesOfSound(*frame, frame->nb_samples));
    CopySound(*frame, 0, frame->nb_samples, samples.data());
    const int64_t time = frame->best_effort_timestamp;
    sink.TakeSound(*format, samples, time == AV_NOPTS_VALUE ? std::nullopt : std::optional(time));
}

void TLibAVCodecAudio::Flush()
{
    if (context)
        avcodec_flush_buffers(context.get());
}

bool TLibAVCodecAudio::TakesRate(int sampleRate) const
{
    const std::span<const int> rates = codec ? SampleRatesOf(*codec) : std::span<const int>();
    // An empty list sets no limit. It is also what a missing encoder gives, which OpenEncoder()
    // then refuses.
    return rates.empty() || std::ranges::count(rates, sampleRate);
}

bool TLibAVCodecAudio::OpenEncoder(int sampleRate, int channels, int bitsPerSecond)
{
    context.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!context)
        return false;
    context->sample_rate = sampleRate;
    // One tick is one frame of sound, so that EncodeBlock() can use its running count of frames as
    // the time.
    context->time_base = { 1, sampleRate };
    context->sample_fmt = FormatFor(*codec);
    context->bit_rate = bitsPerSecond;
    // The codec's header goes into the context's extra data instead of the packets, and
    // Parameters() copies it from there.
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    const uint64_t usual = channels == 3 ? AV_CH_LAYOUT_SURROUND : DefaultSpeakers(channels); // AC-3's 3/0
    // A mask set in Speakers goes before the usual one. If the mask is no valid layout,
    // libavcodec's default for the number of channels is used.
    if (av_channel_layout_from_mask(&context->ch_layout, Speakers ? Speakers : usual) < 0)
        av_channel_layout_default(&context->ch_layout, channels);
    if (avcodec_open2(context.get(), codec, nullptr) < 0)
        context.reset();
    return context != nullptr;
}

ParametersPtr TLibAVCodecAudio::Parameters() const
{
    ParametersPtr parameters(context ? avcodec_parameters_alloc() : nullptr);
    if (parameters && avcodec_parameters_from_context(parameters.get(), context.get()) < 0)
        parameters.reset();
    return parameters;
}

bool TLibAVCodecAudio::EncodeAudio(std::span<const int16_t> samples, TPackets& packets)
{
    if (!context)
        return false;
    // Counted in samples of all channels: an encoder with frames of 1024 takes 2048 in stereo.
    // With 5000 waiting, two blocks are encoded and 904 samples stay for the next call.
    const auto block =
        size_t((context->frame_size > 0 ? context->frame_size : freeBlockFrames) * context->ch_layout.nb_channels);
    waiting.insert(waiting.end(), samples.begin(), samples.end());
    size_t used = 0;
    bool isFine = true;
    // The step is taken after a failure too, so the block that failed is removed with the others
    // and isn't tried again.
    for (; isFine && waiting.size() - used >= block; used += block)
        isFine = EncodeBlock(std::span(waiting).subspan(used, block), packets);
    waiting.erase(waiting.begin(), waiting.begin() + ptrdiff_t(used));
    return isFine;
}

bool TLibAVCodecAudio::Finish(TPackets& packets)
{
    if (!context)
        return false;
    if (!(codec->capabilities & AV_CODEC_CAP_DELAY)) { // it can't be drained: silence pushes out the end
        const std::vector<int16_t> silence(size_t(context->initial_padding * context->ch_layout.nb_channels));
        if (!EncodeAudio(silence, packets))
            return false;
    }
    // What is left is shorter than a block and goes out as a short frame. It must precede the null
    // frame, after which the encoder takes no more sound.
    const std::vector<int16_t> last = std::exchange(waiting, {});
    return (last.empty() || EncodeBlock(last, packets)) && EncodeWithLibavcodec(*context, nullptr, packets);
}

bool TLibAVCodecAudio::EncodeBlock(std::span<const int16_t> samples, TPackets& packets)
{
    const FramePtr frame(av_frame_alloc());
    if (!frame)
        return false;
    frame->format = context->sample_fmt;
    frame->sample_rate = context->sample_rate;
    // The samples must be whole frames: 904 in stereo make 452.
    frame->nb_samples = int(samples.size()) / context->ch_layout.nb_channels;
    // Takes the count before this block as its time and moves it on: after a block of 1024 at 0,
    // the next stands at 1024.
    frame->pts = std::exchange(framesGiven, framesGiven + frame->nb_samples);
    // The buffer's size follows from the format, layout and number of samples, so all three must
    // be set before it is allocated.
    if (av_channel_layout_copy(&frame->ch_layout, &context->ch_layout) < 0 || av_frame_get_buffer(frame.get(), 0) < 0)
        return false;
    Fill(*frame, samples);
    return EncodeWithLibavcodec(*context, frame.get(), packets);
}
