// Frames of MPEG audio, ADTS, AC-3 and DTS, as far as they are alike.
#pragma once

#include "core/streams/ByteReader.h"
#include "demux/DemuxTracks.h"

struct TAudioFrame {
    static constexpr int headerSize = 12; // enough to tell any of them

    int Length = 0;
    int Samples = 0;
    int SampleRate = 0; // never 0
    int Layer = 0;

    bool IsLike(const TAudioFrame& other) const { return SampleRate == other.SampleRate && Layer == other.Layer; }
};

std::optional<TAudioFrame> AudioFrameAt(uint32_t codec, QByteArrayView bytes);

// How many frames of one kind follow each other from the first byte on, up to `most`. The last may be cut off.
int CountAudioFrames(uint32_t codec, QByteArrayView bytes, int most);

// Describes a track by its first frame. The format is empty where that doesn't say enough.
TDemuxAudioTrack AudioTrackOf(uint32_t codec, QByteArrayView frame);

// The tag is one of a wave format. Containers cut such a stream anywhere, and its decoder must find the frames.
constexpr bool HasFramesOfItsOwn(uint32_t tag)
{
    return tag == mpegAudioCodec || tag == mp3Codec || tag == ac3Codec || tag == dtsCodec;
}

WaveFormat ReadWaveFormat(TByteReader& block); // what is cut off is 0

// AAC reaches its decoder without the ADTS header, of which the track's format tells. From the first frame on that is
// different, as when a broadcast goes from stereo to 5.1, all keep their headers: the decoder follows those.
class TAdtsUnwrapper {
public:
    QByteArrayView Unwrap(QByteArrayView frame);

private:
    std::optional<uint32_t> firstFormat;
    bool hasChanged = false;
};
