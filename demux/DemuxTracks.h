// What a parser says about the tracks of a file. TrackTypes.h makes media types of it.
#pragma once

#include "platform/filters/Orientation.h"
#include "platform/graph/Formats.h"

#include <QString>

#include <optional>

// Codecs that have neither a wave format tag nor a four-character code of their own in every container.
constexpr uint32_t mpeg1VideoCodec = 0x10000001, mpeg2VideoCodec = 0x10000002, mpeg4VideoCodec = 0x10000004,
                   h264Codec = 0x10000005, vc1Codec = 0x10000006;
constexpr uint32_t mpegAudioCodec = 0x50, mp3Codec = 0x55, aacCodec = 0xFF, ac3Codec = 0x2000, dtsCodec = 0x2001,
                   lpcmCodec = 0x10001;

struct TDemuxTrack {
    QString Name;     // its title alone, without the language
    QString Language; // "eng", "pt-BR", or empty
    TrackFlags Flags;
    std::vector<MediaType> Types; // where the parser knows them; else they follow from the rest
};

struct TDemuxMediaTrack : TDemuxTrack {
    uint32_t CodecId = 0; // one of the above, a wave format tag, or a FourCC
    QByteArray Format;    // empty: the track can't be played

    // False: packets are pieces of a stream of bytes, and the decoder finds the frames. It can for MPEG-1 and -2
    // pictures, MPEG audio, AC-3, DTS and ADTS. A packet's time is then that of the first frame that begins in it.
    bool IsFramed = true;
};

// Format is a BitmapInfoHeader and the codec's own data, which biSize counts. Its biCompression names the codec:
// "MPG1" and "MPG2" are followed by the sequence header, "AVC1" in either case by the configuration record (units
// have lengths), "H264" has start codes. A palette stands where the codec's own data do. Uncompressed pictures meet
// no decoder, and go to the machine's splitter: see HasPlainPictures.
struct TDemuxVideoTrack : TDemuxMediaTrack {
    Time FrameDuration = 0;       // 0: unknown
    int AspectX = 0, AspectY = 0; // of the whole picture, not of a pixel; 0: the container doesn't say
    std::optional<Colour> Colours;
    Orientation Turned;                           // to be done before they are shown
    uint32_t BitRate = 0, Profile = 0, Level = 0; // of MPEG-1 and -2

    void SetFormat(uint32_t compression, int width, int height, QByteArrayView extra = {}, int bitCount = 24);
    BitmapInfoHeader Bitmap() const; // all 0 without a format
};

// Format is a WaveFormat and its cbSize bytes; its tag names the codec. Where there is no such tag, CodecId is a
// FourCC as QuickTime has it ("samr", "ima4", "twos"). Vorbis has CodecId "vrbs" and two blocks of its own.
struct TDemuxAudioTrack : TDemuxMediaTrack {
    QByteArray AltFormat; // a second way to say it, which some Vorbis and RealAudio tracks have

    void SetFormat(WaveFormat wave, QByteArrayView extra = {}); // sets cbSize, and CodecId while that is 0
    void SetVorbisFormat(int channels, int sampleRate, std::span<const QByteArray, 3> headers);
    WaveFormat Wave() const; // all 0 without a format; of Vorbis, the channels and the rate
};

// Packets are as Matroska stores them: a line of UTF-8, an event of a script, or one whole sub-picture.
struct TDemuxSubtitleTrack : TDemuxTrack {
    Guid Subtype = MEDIASUBTYPE_UTF8; // or _SSA, _ASS, _USF, _VOBSUB
    QByteArray Header;                // of the script, or the text of the index
};

// The matrix and the transfer as ITU-T H.273 numbers them, which MP4 and Matroska both do. Nothing where all that
// matters is unspecified.
std::optional<Colour> ColourOfCodes(
    int matrixCoefficients, int transferCharacteristics, std::optional<bool> isFullRange);

// ISO/IEC 14496-3, 1.6.2.1. The profile as ADTS counts it; a negative one adds the signal for SBR at twice the rate.
QByteArray BuildAACAudioSpecificConfig(int profile, int sampleRate, int channels);

// `count` units of `perSecond`, rounded. Never overflows; 0 for a rate of 0.
Time TimeOfUnits(int64_t count, int64_t perSecond);
int64_t UnitsOfTime(Time time, int64_t perSecond);
