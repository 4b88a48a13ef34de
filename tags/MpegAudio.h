// Whether a file is MPEG audio, and what it says about itself. Nothing is decoded: two blocks of it are looked at.
#pragma once

#include "filterbase/formats/AudioFrameHeader.h"
#include "tags/ApeTag.h"
#include "tags/Id3v1.h"
#include "tags/Id3v2.h"

class TMPEGaudio {
public:
    void ReadFromFile(QIODevice& file);

    bool IsValid() const;
    int GetBitRate() const;     // kbit/s, the mean of a variable one
    double GetDuration() const; // seconds
    const char* GetChannelModeName() const;
    int GetChannels() const { return Frame.Channels; }

    struct TVbr { // of a variable-rate file
        bool Found = false;
        int64_t Frames = 0, Bytes = 0;
    };
    struct TFrame : TMpegAudioHeader { // the first
        bool Found = false;
        int Position = 0; // in the block that was searched
    };

    int64_t FileLength = 0;
    TVbr VBR;
    TFrame Frame;
    TID3v1 ID3v1;
    TID3v2 ID3v2;
    TAPEtag APEtag;

private:
    bool FindFrame(QByteArrayView block);
    int64_t TagsAtEnd() const; // bytes
};
