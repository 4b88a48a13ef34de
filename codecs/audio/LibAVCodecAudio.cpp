#include "codecs/audio/LibAVCodecAudio.h"

#include "audio/SoundBlock.h"

#include <algorithm>

namespace {

constexpr int freeBlockFrames = 2048; // for encoders that take any number

AVSampleFormat FormatFor(const AVCodec& codec)
{
    for (const AVSampleFormat wanted : { AV_SAMPLE_FMT_S16, AV_SAMPLE_FMT_FLTP }) {
        for (const AVSampleFormat* format = codec.sample_fmts; format && *format != AV_SAMPLE_FMT_NONE; format++) {
            if (*format == wanted)
                return wanted;
        }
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
    for (int channel = 0; channel < channels; channel++) {
        auto* plane = reinterpret_cast<float*>(frame.extended_data[channel]);
        for (int i = 0; i < frame.nb_samples; i++)
            plane[i] = float(samples[size_t(i * channels + channel)]) / 32768;
    }
}

} // namespace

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

TLibAVCodecAudio::TLibAVCodecAudio(AVCodecID id)
    : codec(avcodec_find_encoder(id))
{
}

bool TLibAVCodecAudio::TakesRate(int sampleRate) const
{
    const int* rate = codec ? codec->supported_samplerates : nullptr;
    while (rate && *rate && *rate != sampleRate)
        rate++;
    return !rate || *rate;
}

bool TLibAVCodecAudio::OpenEncoder(int sampleRate, int channels, int bitsPerSecond)
{
    context.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!context)
        return false;
    context->sample_rate = sampleRate;
    context->time_base = { 1, sampleRate };
    context->sample_fmt = FormatFor(*codec);
    context->bit_rate = bitsPerSecond;
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    const uint64_t speakers = channels == 3 ? AV_CH_LAYOUT_SURROUND : DefaultSpeakers(channels); // AC-3's 3/0
    if (av_channel_layout_from_mask(&context->ch_layout, speakers) < 0)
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
    const auto block =
        size_t((context->frame_size > 0 ? context->frame_size : freeBlockFrames) * context->ch_layout.nb_channels);
    waiting.insert(waiting.end(), samples.begin(), samples.end());
    size_t used = 0;
    bool isFine = true;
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
    frame->nb_samples = int(samples.size()) / context->ch_layout.nb_channels;
    frame->pts = std::exchange(framesGiven, framesGiven + frame->nb_samples);
    if (av_channel_layout_copy(&frame->ch_layout, &context->ch_layout) < 0 || av_frame_get_buffer(frame.get(), 0) < 0)
        return false;
    Fill(*frame, samples);
    return EncodeWithLibavcodec(*context, frame.get(), packets);
}
