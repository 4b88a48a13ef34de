#include "platform/filters/SubtitleDecoder.h"

#include "platform/filters/CodecTypes.h"

#include <QRegularExpression>

extern "C" {
#include <libavutil/opt.h>
}

namespace {

constexpr QSize broadcastFrame(720, 576); // where a broadcast states no other: ETSI EN 300 743, 7.2.1

struct Subtitle : AVSubtitle {
    Subtitle()
        : AVSubtitle {}
    {
    }
    ~Subtitle() { avsubtitle_free(this); }
};

QString TextOf(const AVSubtitleRect& rect)
{
    constexpr int fieldsBeforeText = 8;
    return rect.ass ? QString::fromUtf8(rect.ass).section(u',', fieldsBeforeText) : QString::fromUtf8(rect.text);
}

SubtitlePicture PictureOf(const AVSubtitleRect& rect)
{
    QImage image = QImage(rect.data[0], rect.w, rect.h, rect.linesize[0], QImage::Format_Indexed8).copy();
    const auto* colors = reinterpret_cast<const QRgb*>(rect.data[1]);
    image.setColorTable({ colors, colors + rect.nb_colors });
    return { { rect.x, rect.y, rect.w, rect.h }, image, bool(rect.flags & AV_SUBTITLE_FLAG_FORCED) };
}

// Teletext would come as pictures of coarse letters, and with pages of news. The broadcast lists its pages in pairs of
// bytes: ETSI EN 300 468, 6.2.43. The first one with subtitles is of the language by which the stream is known.
void ChoosePage(AVCodecContext& codec)
{
    constexpr int subtitles = 2, subtitlesForTheDeaf = 5;
    if (!codec.codec->priv_class || !av_opt_find(codec.priv_data, "txt_page", nullptr, 0, 0))
        return;
    QByteArray page = "subtitle";
    for (int i = codec.extradata_size / 2 * 2 - 2; i >= 0; i -= 2) {
        const int kind = codec.extradata[i] >> 3, magazine = codec.extradata[i] & 7;
        if (kind == subtitles || kind == subtitlesForTheDeaf)
            page = QByteArray::number((magazine ? magazine : 8) << 8 | codec.extradata[i + 1], 16);
    }
    av_opt_set(codec.priv_data, "txt_page", page, 0);
    av_opt_set(codec.priv_data, "txt_format", "text", 0);
}

// Otherwise closed captions would only come once they have ended.
void PrepareDecoder(AVCodecContext& codec)
{
    if (codec.codec_id == AV_CODEC_ID_EIA_608)
        av_opt_set(codec.priv_data, "real_time", "1", 0);
    else
        ChoosePage(codec);
}

} // namespace

SubtitleDecoder::SubtitleDecoder(const MediaType& type)
    : track(ParametersOf(type))
{
}

bool SubtitleDecoder::GivesPictures() const
{
    const AVCodecDescriptor* about = track ? avcodec_descriptor_get(track->codec_id) : nullptr;
    return about && about->props & AV_CODEC_PROP_BITMAP_SUB;
}

std::optional<ShownSubtitle> SubtitleDecoder::Decode(SampleRef sample, Time segmentStart, double rate)
{
    const PacketPtr packet = times.Take(std::move(sample), rate);
    packet->pts = segmentStart + times.StartOf(packet->pts).value_or(0);
    packet->duration = times.Length(packet->duration);
    if (!codec && track)
        codec = OpenDecoder(*track, 1, PrepareDecoder);
    Subtitle found;
    int isWhole = 0;
    if (!codec || avcodec_decode_subtitle2(codec.get(), &found, &isWhole, packet.get()) < 0 || !isWhole)
        return {};

    const bool isClosedCaption = track->codec_id == AV_CODEC_ID_EIA_608; // which comes with the time of the one before
    const Time time = found.pts == AV_NOPTS_VALUE || isClosedCaption
        ? packet->pts
        : av_rescale_q(found.pts, AV_TIME_BASE_Q, graphTime);
    ShownSubtitle shown { time + found.start_display_time * millisecond, {}, {}, { codec->width, codec->height }, {} };
    if (found.end_display_time > found.start_display_time && found.end_display_time != UINT32_MAX)
        shown.stop = time + found.end_display_time * millisecond;
    if (shown.frame.isEmpty())
        shown.frame = track->codec_id == AV_CODEC_ID_DVB_SUBTITLE ? broadcastFrame : QSize();
    for (const AVSubtitleRect* rect : std::span(found.rects, found.num_rects)) {
        if (rect->type == SUBTITLE_BITMAP && rect->data[0] && rect->w > 0 && rect->h > 0)
            shown.pictures.push_back(PictureOf(*rect));
        else if (const QString text = TextOf(*rect); !text.isEmpty())
            shown.text += (shown.text.isEmpty() ? "" : "\\N") + text;
    }
    // Each line of a closed caption has a place on the grid of an old television.
    static const QRegularExpression gridPlace(R"(\{\\(an7|pos\([^)]*\))\})");
    if (isClosedCaption)
        shown.text.remove(gridPlace);
    return shown;
}
