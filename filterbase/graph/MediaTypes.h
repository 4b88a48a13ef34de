// What the player's filters ask of a media type.
#pragma once

#include "platform/graph/MediaType.h"

// The same stream: whatever the types say about the size of samples.
bool IsEqualMediaType(const MediaType& a, const MediaType& b);

// Four-character codes. Letters match in any case.
bool SameFourCCText(uint32_t a, uint32_t b);
QString BitmapCompressionName(uint32_t compression); // "H264", or "RGB", "RLE8", "RLE4", "BITFIELDS"

// Uncompressed pictures. Of the planar and packed layouts the bitmap header decides, not the subtype.
bool HasBitmapCode(const MediaType& type, uint32_t code); // HasBitmapCode(type, FourCC("YV12"))
bool IsRGBVideoType(const MediaType& type);
bool IsYUVVideoType(const MediaType& type);
bool IsUncompressedVideoType(const MediaType& type); // or handed over inside the graphics card

// Uncompressed sound, or compressed sound that travels as if it were (for a receiver).
bool IsRawAudioType(const MediaType& type);
bool IsRawAudioTypeStdDepth(const MediaType& type); // of 8, 16, 24 or 32 bits
bool IsPCMWaveFormat(const MediaType& type);        // the format block says so too

// Skins, menus and reports know a kind of sound by its number.
enum class TAudioCodec { Unknown, Mp3, Mp2, Ac3, Dts, Wma, Ogg, Lpcm, Aac };
struct TAudioCodecInfo {
    TAudioCodec Code = TAudioCodec::Unknown;
    QString TagText; // the wave format tag: "2000"; empty: no sound
    QString Name;    // "ac3"; empty: unknown
};
TAudioCodecInfo GetAudioCodecInfo(const MediaType& type);
