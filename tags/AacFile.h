// What a plain AAC file says about itself, in either of its forms: one header at the start (ADIF), or one at every
// frame (ADTS).
#pragma once

#include "tags/ApeTag.h"
#include "tags/Id3v1.h"
#include "tags/Id3v2.h"

class TAACfile {
public:
    void ReadFromFile(QIODevice& file);
    bool IsValid() const;

    enum THeaderType { UnknownHeader, Adif, Adts };
    enum TBitRateType { UnknownRate, Constant, Variable };

    int64_t FileSize = 0;
    int HeaderTypeID = UnknownHeader;
    int MPEGVersionID = 0; // 1: MPEG-2, 2: MPEG-4
    int ProfileID = 0;     // 1: Main, 2: LC, 3: SSR, 4: LTP
    int Channels = 0;
    int SampleRate = 0;
    int BitRate = 0; // bit/s
    int BitRateTypeID = UnknownRate;
    int64_t TotalFrames = 0;
    TID3v1 ID3v1;
    TID3v2 ID3v2;
    TAPEtag APEtag;

private:
    void ReadAdif(QIODevice& file);
    void ReadAdts(QIODevice& file);
};
