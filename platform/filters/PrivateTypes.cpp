/*
 * Completes the codec, and the extra data where needed, of a track whose type is told by a code or
 * by its format block. FillPrivate sends pictures to FillRealPicture, sound with
 * FORMAT_VorbisFormat2 to FillVorbis and other sound to FillPrivateSound. They expect a track that
 * already holds what could be read from the type, and they check before they write, so that false
 * leaves it as it was.
 */
#include "platform/filters/PrivateTypes.h"

#include "platform/graph/Formats.h"

#include <QtEndian>

#include <algorithm>

namespace {

struct Private {
    uint32_t code;
    AVCodecID codec;
    bool keepsExtra = false; // else what follows the block is the container's, and would mislead the decoder
};

constexpr Private realPictures[] = {
    { FourCC("RV10"), AV_CODEC_ID_RV10 },
    { FourCC("RV20"), AV_CODEC_ID_RV20 },
    { FourCC("RV30"), AV_CODEC_ID_RV30 },
    { FourCC("RV40"), AV_CODEC_ID_RV40 },
};

// RealAudio's other codecs come interleaved, which the decoders here can't undo.
constexpr Private sounds[] = {
    { FourCC("14_4"), AV_CODEC_ID_RA_144 },
    { 0x3444, AV_CODEC_ID_AC3 },
    { FourCC("aduU"), AV_CODEC_ID_MP3ADU },
    { FourCC("spx "), AV_CODEC_ID_SPEEX, true },
    { FourCC("fLaC"), AV_CODEC_ID_FLAC, true },
    { 0xFE, AV_CODEC_ID_AMR_NB },
    { 0xFD, AV_CODEC_ID_AMR_WB },
    { 0xF17B, AV_CODEC_ID_ADPCM_SWF },
    { 0xABFD, AV_CODEC_ID_NELLYMOSER },
};

// The code is just the first field of the subtype, so a match counts only if IsCodeSubtype accepts
// the whole subtype too.
const Private* Find(std::span<const Private> table, const MediaType& type)
{
    const auto found = std::ranges::find(table, type.subtype.a, &Private::code);
    return found != table.end() && IsCodeSubtype(type.subtype) ? &*found : nullptr;
}

// The track owns its block, which av_freep frees first: `extra` must be a copy and no view of it.
// Empty leaves a null pointer and size 0. The zeroed padding is there because FFmpeg's parsers may
// read past the end.
void ReplaceExtra(AVCodecParameters& track, const QByteArray& extra)
{
    av_freep(&track.extradata);
    track.extradata_size = int(extra.size());
    if (extra.isEmpty())
        return;
    track.extradata = static_cast<uint8_t*>(av_mallocz(size_t(extra.size()) + AV_INPUT_BUFFER_PADDING_SIZE));
    std::ranges::copy(extra, track.extradata);
}

// The codec's own data stand behind the description of the stream.
bool FillRealPicture(AVCodecParameters& track, const MediaType& type)
{
    constexpr int descriptionSize = 26;
    const Private* real = Find(realPictures, type);
    if (!real || !BitmapOf(type))
        return false;
    track.codec_id = real->codec;
    const QByteArray extra(reinterpret_cast<const char*>(track.extradata), track.extradata_size);
    // Without the mark at bytes 4 to 7 the block stays whole. With it, 34 bytes leave 8 for the
    // decoder, and 26 or fewer leave none.
    if (extra.mid(4, 4) == "VIDO")
        ReplaceExtra(track, extra.mid(descriptionSize));
    return true;
}

bool FillPrivateSound(AVCodecParameters& track, const MediaType& type)
{
    const Private* sound = Find(sounds, type);
    if (!sound || track.ch_layout.nb_channels <= 0)
        return false;
    track.codec_id = sound->codec;
    track.codec_tag = 0;
    if (!sound->keepsExtra)
        ReplaceExtra(track, {});
    return true;
}

// Channels, rate, bits and the sizes of the three headers; then these. The decoder wants them laced as in Ogg.
bool FillVorbis(AVCodecParameters& track, const QByteArray& block)
{
    constexpr qsizetype headSize = 24;
    if (block.size() < headSize)
        return false;
    const auto field = [&](int index) { return int64_t(qFromLittleEndian<uint32_t>(block.constData() + 4 * index)); };
    // Added in 64 bits, so that three large lengths can't wrap round and pass the check against
    // the block's size.
    const int64_t size = field(3) + field(4) + field(5);
    if (field(0) < 1 || field(0) > 255 || field(1) > INT32_MAX || size > block.size() - headSize)
        return false;
    // The count of packets less one. Only two lengths follow, since the third header is whatever
    // remains.
    QByteArray extra = "\x02";
    // As many bytes of 255 as fit, then the rest, which ends the number even if it is 0: 600
    // becomes FF FF 5A, and 255 becomes FF 00.
    for (const int64_t length : { field(3), field(4) })
        extra.append(length / 255, '\xFF').append(char(length % 255));
    track.codec_type = AVMEDIA_TYPE_AUDIO;
    track.codec_id = AV_CODEC_ID_VORBIS;
    track.sample_rate = int(field(1));
    av_channel_layout_default(&track.ch_layout, int(field(0)));
    ReplaceExtra(track, extra + block.mid(headSize, size));
    return true;
}

} // namespace

bool FillPrivate(AVCodecParameters& track, const MediaType& type)
{
    if (type.major == MEDIATYPE_Video)
        return FillRealPicture(track, type);
    if (type.major != MEDIATYPE_Audio)
        return false;
    return type.formatType == FORMAT_VorbisFormat2 ? FillVorbis(track, type.format) : FillPrivateSound(track, type);
}
