/*
 * Turns what is known of a DVD's streams into media types for a graph. Pictures and compressed
 * sound are described in a short-lived libavformat stream, from which the overload for AVStream
 * makes the types. Plain LPCM and subpictures don't go that way: their types are filled in by
 * hand.
 */
#include "platform/disc/DvdTypes.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

namespace {

// The stream belongs to the context, and both are gone on return, so the types must not point into
// them. An empty list means that memory ran out.
std::vector<MediaType> TypesOfTrack(const std::function<void(AVStream&)>& describe)
{
    const std::unique_ptr<AVFormatContext, FfmpegFreePlain<avformat_free_context>> file(avformat_alloc_context());
    AVStream* const track = file ? avformat_new_stream(file.get(), nullptr) : nullptr;
    if (!track)
        return {};
    describe(*track);
    return TypesOf(*track);
}

AVCodecID CodecOf(DvdSound::Coding format)
{
    switch (format) {
    case DvdSound::Mpeg1:
    case DvdSound::Mpeg2:
        return AV_CODEC_ID_MP2;
    case DvdSound::Dts:
        return AV_CODEC_ID_DTS;
    // Takes in AC-3 and whatever has no case of its own. LPCM doesn't come here, as TypesOf has
    // returned before.
    default:
        return AV_CODEC_ID_AC3;
    }
}

} // namespace

std::vector<MediaType> TypesOf(const DvdPicture& picture)
{
    return TypesOfTrack([&](AVStream& track) {
        AVCodecParameters& about = *track.codecpar;
        about.codec_type = AVMEDIA_TYPE_VIDEO;
        about.codec_id = picture.IsMpeg1 ? AV_CODEC_ID_MPEG1VIDEO : AV_CODEC_ID_MPEG2VIDEO;
        about.width = picture.Width;
        about.height = picture.Height;
        const AVRational shape = picture.IsWide ? AVRational { 16, 9 } : AVRational { 4, 3 };
        // The shape of one pixel, from that of the whole picture: a wide one of 720x576 gives
        // 16*576 : 9*720, which is reduced to 64:45.
        av_reduce(&about.sample_aspect_ratio.num, &about.sample_aspect_ratio.den, int64_t(shape.num) * picture.Height,
            int64_t(shape.den) * picture.Width, 1 << 16);
        track.avg_frame_rate = picture.IsPal ? AVRational { 25, 1 } : AVRational { 30000, 1001 };
    });
}

std::vector<MediaType> TypesOf(const DvdSound& sound)
{
    if (sound.Format == DvdSound::Lpcm) {
        MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, MEDIASUBTYPE_DVD_LPCM_AUDIO);
        auto& wave = *type.Edit<WaveFormat>();
        wave.nChannels = uint16_t(sound.Channels);
        wave.nSamplesPerSec = uint32_t(sound.Rate);
        wave.wBitsPerSample = uint16_t(sound.Bits);
        // Two channels of 16 bits make blocks of 4 bytes, and at 48000 Hz 192000 bytes a second.
        wave.nBlockAlign = uint16_t(sound.Channels * sound.Bits / 8);
        wave.nAvgBytesPerSec = uint32_t(sound.Rate * sound.Channels * sound.Bits / 8);
        return { type };
    }
    return TypesOfTrack([&](AVStream& track) {
        AVCodecParameters& about = *track.codecpar;
        about.codec_type = AVMEDIA_TYPE_AUDIO;
        about.codec_id = CodecOf(sound.Format);
        about.sample_rate = sound.Rate;
        av_channel_layout_default(&about.ch_layout, sound.Channels);
    });
}

// The major type sets it apart from the film's picture, of which a graph plays one.
std::vector<MediaType> SubpictureTypes()
{
    MediaType type;
    type.major = MEDIATYPE_DVD_ENCRYPTED_PACK;
    type.subtype = MEDIASUBTYPE_DVD_SUBPICTURE;
    type.formatType = FORMAT_None;
    return { type };
}
