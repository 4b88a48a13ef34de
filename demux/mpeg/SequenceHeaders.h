// What a stream of pictures says about itself. Each reader takes the bytes behind the start code, and answers false
// where they are cut off or are no such header.
#pragma once

#include <QByteArray>

#include <cstdint>

struct TVideoSequenceInfo {
    int Width = 0, Height = 0;    // as shown
    int AspectCode = 0;           // as the stream numbers it
    int AspectX = 0, AspectY = 0; // of the whole picture, in lowest terms; 0: it doesn't say
    double FrameRate = 0;         // frames a second; 0: it doesn't say
    int Profile = 0, Level = 0;

    // MPEG-1 and MPEG-2
    bool IsMpeg1 = false;
    bool IsProgressive = false;
    int64_t BitRate = 0; // bit/s; 0: it varies

    // H.264
    uint32_t NumUnitsInTick = 0, TimeScale = 0;
    int FrameNumberBits = 0;
    int OrderCountBits = 0; // 0: slices carry no count
    bool HasSeparatePlanes = false;
    bool MayHaveFields = false;
};

bool ReadMpegSequenceHeader(TVideoSequenceInfo& info, QByteArrayView data);    // behind B3
bool ReadMpegSequenceExtension(TVideoSequenceInfo& info, QByteArrayView data); // behind the B5 that follows it

// From profile_idc on, behind the unit's first byte, as it stands in the stream.
bool ReadH264SequenceParameters(TVideoSequenceInfo& info, QByteArrayView data);
bool ReadMpeg4VolHeader(TVideoSequenceInfo& info, QByteArrayView data);    // behind 20 to 2F
bool ReadVC1SequenceHeader(TVideoSequenceInfo& info, QByteArrayView data); // behind 0F; the advanced profile only

QByteArray RemoveEmulationPrevention(QByteArrayView data); // 00 00 03 becomes 00 00
