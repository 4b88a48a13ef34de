#include "platform/filters/Packets.h"

#include <QtEndian>

#include <algorithm>

void CutSound(AVPacket& packet, int64_t atStart, int64_t atEnd)
{
    constexpr size_t recordSize = 10;
    if (uint8_t* record = av_packet_new_side_data(&packet, AV_PKT_DATA_SKIP_SAMPLES, recordSize)) {
        qToLittleEndian(uint32_t(std::clamp<int64_t>(atStart, 0, INT32_MAX)), record);
        qToLittleEndian(uint32_t(std::clamp<int64_t>(atEnd, 0, INT32_MAX)), record + 4);
    }
}

int SoundSender::Send(AVCodecContext& codec, const AVPacket* packet)
{
    constexpr int headerSize = 7, checkSize = 2;
    constexpr int oneChannel = 0, namesOfChannels = 5; // elements
    const uint8_t* const header = packet ? packet->data : nullptr;
    if (codec.codec_id != AV_CODEC_ID_AAC || !header || packet->size <= headerSize + checkSize || header[0] != 0xFF
        || (header[1] & 0xF6) != 0xF0)
        return avcodec_send_packet(&codec, packet);
    const int channels = (header[2] & 1) << 2 | header[3] >> 6;
    const int element = header[header[1] & 1 ? headerSize : headerSize + checkSize] >> 5;
    areChannelsNamed = channels == 0 && (areChannelsNamed || element == namesOfChannels);
    if (channels != 0 || areChannelsNamed || element != oneChannel)
        return avcodec_send_packet(&codec, packet);
    const PacketPtr stereo(av_packet_clone(packet));
    if (!stereo || av_packet_make_writable(stereo.get()) < 0)
        return AVERROR(ENOMEM);
    stereo->data[3] |= 2 << 6;
    return avcodec_send_packet(&codec, stereo.get());
}

PacketPtr PacketTimes::Take(SampleRef sample, double newRate)
{
    PacketPtr packet(av_packet_alloc());
    const auto* planes = sample->Planes();
    if (const auto* source = planes ? dynamic_cast<const PacketSource*>(planes->source.get()) : nullptr) {
        av_packet_ref(packet.get(), source->packet.get());
        base = source->timeBase;
        zero = source->zero;
        rate = source->rate;
        isFramed = source->isFramed;
        isOvertaken = source->isOvertaken;
        return packet;
    }
    base = graphTime;
    zero = 0;
    rate = newRate;
    isFramed = true;
    isOvertaken = false;
    const auto bytes = sample->Data();
    if (av_new_packet(packet.get(), int(bytes.size())) >= 0)
        std::copy(bytes.begin(), bytes.end(), reinterpret_cast<std::byte*>(packet->data));
    packet->pts = sample->start ? Time(double(*sample->start) * rate) : AV_NOPTS_VALUE;
    if (sample->start && sample->stop)
        packet->duration = Time(double(*sample->stop - *sample->start) * rate);
    if (sample->syncPoint)
        packet->flags |= AV_PKT_FLAG_KEY;
    return packet;
}

// https://www.rfc-editor.org/rfc/rfc4867 section 5.3
int AmrFrameSize(AVCodecID codec, uint8_t header)
{
    static constexpr uint8_t narrow[16] = { 12, 13, 15, 17, 19, 20, 26, 31, 5 };
    static constexpr uint8_t wide[16] = { 17, 23, 32, 36, 40, 46, 50, 58, 60, 5 };
    return 1 + (codec == AV_CODEC_ID_AMR_NB ? narrow : wide)[header >> 3 & 15];
}

static std::vector<PacketPtr> AmrFramesOf(AVCodecID codec, const AVPacket& packet)
{
    std::vector<PacketPtr> frames;
    for (int at = 0; at < packet.size; at += frames.back()->size) {
        PacketPtr& frame = frames.emplace_back(av_packet_clone(&packet));
        frame->data += at;
        frame->size = std::min(AmrFrameSize(codec, *frame->data), packet.size - at);
        if (at == 0)
            continue;
        frame->pts = frame->dts = AV_NOPTS_VALUE;
        av_packet_free_side_data(frame.get());
    }
    return frames;
}

std::vector<PacketPtr> FrameFinder::Add(AVCodecID codec, const AVPacket* piece)
{
    if (piece && IsNeededFor(codec))
        return AmrFramesOf(codec, *piece);
    std::vector<PacketPtr> frames;
    if (piece && !parser) {
        parser.reset(av_parser_init(codec));
        notes.reset(avcodec_alloc_context3(nullptr));
        notes->codec_id = codec;
        notes->codec_type = avcodec_get_type(codec);
    }
    if (!parser || (piece && !piece->size)) { // an empty one would look like the end
        if (piece && piece->size)
            frames.emplace_back(av_packet_clone(piece));
        return frames;
    }
    if (piece && piece->side_data_elems)
        marked[piece->pts].reset(av_packet_clone(piece));
    const uint8_t* bytes = piece ? piece->data : nullptr;
    int left = piece ? piece->size : 0;
    int64_t pts = piece ? piece->pts : AV_NOPTS_VALUE, dts = piece ? piece->dts : AV_NOPTS_VALUE;
    do {
        uint8_t* frame = nullptr;
        int size = 0;
        const int used = av_parser_parse2(parser.get(), notes.get(), &frame, &size, bytes, left, pts, dts, 0);
        pts = dts = AV_NOPTS_VALUE;
        bytes += used;
        left -= used;
        if (PacketPtr packet(av_packet_alloc()); size > 0 && av_new_packet(packet.get(), size) == 0) {
            std::copy_n(frame, size, packet->data);
            // A frame of sound that began with the last bytes of a piece would get the time of the next one.
            if (notes->codec_type != AVMEDIA_TYPE_AUDIO || parser->offset >= 0) {
                packet->pts = parser->pts;
                packet->dts = parser->dts;
            }
            if (const auto from = marked.extract(packet->pts)) { // such as which samples are to be left out
                packet->time_base = from.mapped()->time_base;    // their time passes, too
                for (const AVPacketSideData& data :
                    std::span(from.mapped()->side_data, size_t(from.mapped()->side_data_elems))) {
                    if (uint8_t* const copy = av_packet_new_side_data(packet.get(), data.type, data.size))
                        std::copy_n(data.data, data.size, copy);
                }
            }
            frames.push_back(std::move(packet));
        } else if (!used) {
            break;
        }
    } while (left > 0);
    if (!piece)
        Reset();
    return frames;
}
