// From a track's sample description to what its decoder needs. Each hands over a format that it doesn't know.
// ISO/IEC 14496-12, 12; the QuickTime File Format Specification, "Media data atom types"
#pragma once

#include "demux/Unpacking.h"
#include "demux/mp4/MovTrack.h"

// ISO/IEC 14496-1, 7.2.6.5: the value of an "esds" atom.
struct TESDescriptor {
    int ObjectType = 0;
    uint32_t AverageBitRate = 0;
    QByteArrayView DecoderSpecific;
};
std::optional<TESDescriptor> ParseESDescriptor(const TAtom& atom);

struct TMovSoundLayout {
    TMovSoundBlock Block;
    std::optional<TStoredPcm> Pcm;
};
TMovSoundLayout SetupMovAudioTrack(TDemuxAudioTrack& record, const TMovTrack& track);
void CompleteMovAudioTrack(TDemuxAudioTrack& record, QByteArrayView firstSample); // MPEG audio describes itself

void SetupMovVideoTrack(TDemuxVideoTrack& record, const TMovTrack& track, QByteArrayView firstSample);
void SetupMovSubtitleTrack(TDemuxSubtitleTrack& record, const TMovTrack& track);

[[noreturn]] void HandOverFormat(const TMovTrack& track);
