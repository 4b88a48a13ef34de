// From a Matroska track to what its decoder needs. https://www.matroska.org/technical/codec_specs.html
#pragma once

#include "demux/Unpacking.h"
#include "demux/matroska/MkvSegment.h"

// How the frames of one track become packets.
struct TMkvFraming {
    bool HasDecodingTimes = false; // it was taken over from AVI
    std::optional<TStoredPcm> Pcm;
    std::optional<uint16_t> WavPackVersion;

    void Restore(QByteArray& frame) const; // to the form that the codec has outside Matroska
};

void CheckMkvCodec(const TMkvTrack& track); // hands over one that isn't known

// Makes its record in the context, if it is a picture, sound or subtitle track. Throws EHandOver.
TMkvFraming SetUpMkvTrack(TDemuxContext& context, const TMkvTrack& track);
