// The types of compressed streams, both ways: from a container's track, and back to what a decoder is opened with.
// The way back reads any published block, whoever made it.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"
#include "platform/graph/TrackChoice.h"

#include <functional>

// Best first. Empty: a stream that nothing here can take on.
std::vector<MediaType> TypesOf(const AVStream& stream);

// For codecs that no published identifier stands for.
constexpr Guid SubtypeOfCodec(AVCodecID codec)
{
    Guid subtype = "{00000000-7B1E-4C0A-9D53-2F6A8E41C07D}"_guid;
    subtype.a = uint32_t(codec);
    return subtype;
}

// Parts of types that every splitter makes.
MediaType SubtitleTypeOf(const Guid& subtype, const TrackFacts& track, QByteArrayView header);
QByteArray ParameterSetsOf(QByteArrayView record); // of H.264's configuration record, each with its 2-byte length

// Frames that hold the pictures for both eyes fill the screen like one of them, as 3D televisions expect it. Writers
// disagree on whose shape they state, and on whether the pictures are squeezed: of all shapes that are twice or half as
// wide, the one that films have is taken.
bool HoldsBothEyes(std::span<const uint8_t> stereo); // FFmpeg's record; empty: there is none
AVRational ShapeForOneEye(AVRational aspect);
TrackFlags FlagsOf(const AVStream& stream);

// What FFmpeg says about the colours of a track or a picture, and the way back.
struct Colour;
Colour ColourFrom(
    AVColorSpace space, AVColorRange range, AVColorTransferCharacteristic transfer, AVColorPrimaries primaries);
AVColorSpace SpaceOf(const Colour& colour);
AVColorRange RangeOf(const Colour& colour);
AVColorTransferCharacteristic TransferOf(const Colour& colour); // unspecified for the usual one

// Null: no known codec, or the block is too short for what it announces.
ParametersPtr ParametersOf(const MediaType& type);

bool HasDecoder(const MediaType& type);
QString CodecNameOf(const MediaType& type); // by which a person can look it up

// The entry of a stream whose codec FFmpeg doesn't know, where the container has a word for it and no number.
constexpr const char* codecWordKey = "codec-word";

// The palette of pictures whose colours have numbers: the end of the codec's own data, as a packet brings it. Empty:
// there is none.
QByteArray PaletteOf(const AVCodecParameters& track);

// Null: FFmpeg doesn't take the track. `adjust` sets what must stand before the codec is opened.
CodecPtr OpenDecoder(
    const AVCodecParameters& track, int threads = 1, const std::function<void(AVCodecContext&)>& adjust = {});

// In dwInterlaceFlags. Each sample has its type, so a decoder can say it of each picture.
constexpr uint32_t AMINTERLACE_IsInterlaced = 0x01;
constexpr uint32_t AMINTERLACE_Field1First = 0x04;

// The subtype of pictures in one of FFmpeg's own layouts, for those that have no published name.
Guid SubtypeOfPixels(AVPixelFormat format);

// The pixels of any uncompressed picture type; AV_PIX_FMT_NONE for another.
AVPixelFormat PixelsOf(const MediaType& type);
