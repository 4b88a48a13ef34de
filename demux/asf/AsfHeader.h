// What the header object says about a file's streams. Sections are those of the published description of the format,
// revision 01.20.03.
#pragma once

#include "demux/DemuxContext.h"

struct TAsfStream {
    // Sound may be spread over several packets, so that a lost one makes many small gaps.
    struct TSpread {
        int Span = 1, Chunks = 1, ChunkLength = 1;
    };
    // What follows the size and the time of an object in each of its payloads.
    struct TExtension {
        static constexpr int variableSize = 0xFFFF;
        Guid System;
        int Size = 0;
    };

    std::optional<TDemuxVideoTrack> Video;
    std::optional<TDemuxAudioTrack> Audio;
    bool IsRecorded =
        false; // from television: MPEG-2, MPEG audio or AC-3, cut anywhere, with a format that says little

    TSpread Spread;
    std::vector<TExtension> Extensions;
    Time FrameDuration = 0;
    uint32_t BitRate = 0;
    int64_t PixelWidth = 0, PixelHeight = 0;
    std::optional<size_t> Language;
};

struct TAsfHeader {
    int64_t PacketSize = 0;
    Time Preroll = 0;                  // by which all times are late
    Time PlayDuration = 0;             // with the preroll; 0: it is being broadcast
    std::map<int, TAsfStream> Streams; // of pictures and sound
    std::vector<TDemuxChapter> Markers;
};

TAsfHeader ReadAsfHeader(QByteArrayView objects); // throws EHandOver
