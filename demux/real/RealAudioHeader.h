// What opens a RealAudio file, and describes a sound stream of RealMedia.
#pragma once

#include "demux/DemuxTracks.h"

constexpr uint16_t swappedAc3Tag = 0x3444; // AC-3 whose bytes the parser puts in order

struct TRealAudioHeader {
    int Version = 0;
    int Size = 0; // up to what follows the codec's name; of version 3, all of it
    uint32_t Codec = 0, Interleaver = 0;
    int Flavour = 0;
    uint32_t CodedFrameSize = 0, BytesPerMinute = 0;
    int Rows = 0, FrameSize = 0; // of a block that is interleaved as a whole
    int SubPacketSize = 0;       // what "genr" moves about
    int SampleRate = 0, Bits = 0, Channels = 0;

    bool IsAac() const { return Codec == FourCC("raac") || Codec == FourCC("racp"); }
    bool IsInterleaved() const { return !IsAac() && Codec != FourCC("dnet") && Codec != FourCC("14_4"); }
};

// Nothing: it is none, or is cut off.
std::optional<TRealAudioHeader> ReadRealAudioHeader(QByteArrayView bytes);

// What the codec itself needs. `bytes` begin with the header.
QByteArray RealCodecDataOf(const TRealAudioHeader& header, QByteArrayView bytes);
QByteArray RealAacConfigurationOf(const TRealAudioHeader& header, QByteArrayView bytes);

// `bytes`, which begin with the header, go to the decoder. Throws EHandOver.
TDemuxAudioTrack RealAudioTrackOf(
    const TRealAudioHeader& header, QByteArrayView bytes, uint32_t bytesPerSecond, int blockAlign);

void SwapBytePairs(QByteArray& bytes);
