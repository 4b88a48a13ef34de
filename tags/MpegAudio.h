// tags/MpegAudio.h
// Whether a file is MPEG audio, and what it says about itself. Nothing is decoded: two blocks of it are looked at.
#pragma once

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
    int GetChannels() const { return Frame.ModeID == Mono ? 1 : 2; }

    struct TVbr { // of a variable-rate file
        bool Found = false;
        int64_t Frames = 0, Bytes = 0;
    };

    enum TVersion { Mpeg25, ReservedVersion, Mpeg2, Mpeg1 };
    enum TLayer { ReservedLayer, LayerIII, LayerII, LayerI };
    enum TMode { Stereo, JointStereo, DualChannel, Mono, UnknownMode };
    struct TFrame {
        bool Found = false;
        int Position = 0; // in the block that was searched
        int VersionID = ReservedVersion;
        int LayerID = ReservedLayer;
        int BitRateID = 0;
        int SampleRateID = 3;
        bool PaddingBit = false;
        int ModeID = UnknownMode;

        int BitRate() const; // kbit/s
        int SampleRate() const;
        int Coefficient() const; // bytes in a frame at 1 bit a sample
        int Padding() const;
        int Size() const;
    };

    int64_t FileLength = 0;
    TVbr VBR;
    TFrame Frame;
    TID3v1 ID3v1;
    TID3v2 ID3v2;
    TAPEtag APEtag;

private:
    bool FindFrame(QByteArrayView block);
};
