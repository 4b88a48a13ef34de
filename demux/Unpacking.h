// What several containers do to stored bytes before a decoder can have them.
#pragma once

#include "demux/DemuxTracks.h"

#include <array>

// A zlib stream. Nothing where it is damaged, or gives more than `atMost` bytes.
std::optional<QByteArray> Inflated(QByteArrayView packed, qsizetype atMost);

// Uncompressed sound as a file stores it. Decoders get it as wave files have it: little-endian, 8 bits without a sign,
// floats of 32 bits.
struct TStoredPcm {
    int Bits = 16;
    bool IsFloat = false;
    bool IsBigEndian = false;
    bool HasSignedBytes = false; // matters with 8 bits

    bool IsValid() const;
    void Describe(TDemuxAudioTrack& track, int channels, int sampleRate, uint32_t channelMask = 0) const;
    void Convert(QByteArray& samples) const;
};

// Such pictures would meet no decoder, and so nothing that knows their depth, their row order and the time of a seek.
bool HasPlainPictures(const TDemuxVideoTrack& track);

// The three headers of Vorbis, laced into one block as Ogg laces a page. Nothing where the sizes don't fit.
std::optional<std::array<QByteArray, 3>> SplitXiphHeaders(QByteArrayView block);
