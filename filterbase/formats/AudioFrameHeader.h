// What a frame of compressed sound says about itself. Each parser looks at a header that begins with the first byte;
// none: it isn't one, or it is cut off. A few bytes can look like a header by chance, so whoever searches for one
// checks that another follows `Length` bytes on.
#pragma once

#include <QByteArrayView>

#include <optional>

struct TAudioFrameHeader {
    int Length = 0;            // bytes of the frame, with this header
    int SampleRate = 0;        // 0: it doesn't say
    int BitRate = 0;           // bit/s; 0: it doesn't say
    int Channels = 0;          // 0: it doesn't say
    int Samples = 0;           // of each channel
    bool HasExtension = false; // DTS: more channels or a higher rate, behind the core's own
};

std::optional<TAudioFrameHeader> ParseAC3Header(QByteArrayView bytes);
std::optional<TAudioFrameHeader> ParseDTSHeader(
    QByteArrayView bytes); // the core in 16-bit words; without its bass channel

struct TMpegAudioHeader : TAudioFrameHeader {
    enum TVersion { Mpeg25, ReservedVersion, Mpeg2, Mpeg1 };
    int Version = ReservedVersion;
    int Layer = 0; // 1 to 3
    int BitRateIndex = 0;
    int Mode = 0; // 0 stereo, 1 joint stereo, 2 two channels, 3 mono
    int ModeExtension = 0;
    int Emphasis = 0;
    bool Padding = false, Private = false, Copyright = false, Original = false;
};
std::optional<TMpegAudioHeader> ParseMpegAudioHeader(QByteArrayView bytes);

struct TADTSHeader : TAudioFrameHeader {
    int HeaderLength = 0; // then come the blocks
    int Blocks = 0;       // of 1024 samples
    int Profile = 0;      // 1: low complexity
    int ChannelConfiguration = 0;
};
std::optional<TADTSHeader> ParseADTSHeader(QByteArrayView bytes);
