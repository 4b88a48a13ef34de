#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow ownAudioCodecs[] = {
    Note("OwnDecodersNote",
        "고르지 않은 형식은 다른 디코더를 정하지 않았을 때만 맡습니다. 빠짐없이 디코딩할 수 없는 것은 시스템의 "
        "디코더가 "
        "맡습니다."),
    Heading("TakenHeading", "내장 디코더가 가장 먼저 맡는 형식").InColumns(3),
    Check("CodecOLDWMA", "WMA 1").WhenReopened(),
    Check("CodecWMA789", "WMA 7, 8, 9").WhenReopened(),
    Check("CodecMPG2", "MP2").WhenReopened(),
    Check("CodecMPG3_1", "MP3").WhenReopened(),
    Check("CodecA52", "AC-3").WhenReopened(),
    Check("CodecDTS", "DTS").WhenReopened(),
    Check("CodecAAC", "AAC").WhenReopened(),
    Check("CodecFLAC", "FLAC").WhenReopened(),
    Check("CodecTTA", "TTA").WhenReopened(),
    Check("CodecWavePack", "WavPack").WhenReopened(),
    Check("CodecAMR", "AMR").WhenReopened(),
    Check("CodecRealAudio", "RealAudio").WhenReopened(),
    Check("CodecOggVorbis", "Vorbis").WhenReopened(),
    Check("CodecMPEG2LPCM", "LPCM").WhenReopened(),
    Check("Codec8PCM", "PCM 8").WhenReopened(),
    Check("Codec16PCM", "PCM 16").WhenReopened(),
    Check("Codec24PCM", "PCM 24").WhenReopened(),
    Check("Codec32PCM", "PCM 32").WhenReopened(),
    Check("CodecFloatPCM", "PCM float").WhenReopened(),
    Heading("LibrariesHeading", "그 형식의 전용 라이브러리로").InColumns(3),
    Check("CodecOLDWMADLL", "WMA 1").If("CodecOLDWMA").WhenReopened(),
    Check("CodecWMA789DLL", "WMA 7, 8, 9").If("CodecWMA789").WhenReopened(),
    Check("CodecMPG2MAD", "MP2 (libmad)").If("CodecMPG2").WhenReopened(),
    Check("CodecMPG3MAD", "MP3 (libmad)").If("CodecMPG3_1").WhenReopened(),
    Check("CodecA52DLL", "AC-3 (liba52)").If("CodecA52").WhenReopened(),
    Check("CodecDTSDLL", "DTS (libdca)").If("CodecDTS").WhenReopened(),
    Check("CodecOggLibavcodec", "Vorbis (libvorbis)").If("CodecOggVorbis").WhenReopened(),
    Heading("AacHeading", "AAC"),
    Check("CodecAACReal", "FAAD2 대신 libavcodec으로").If("CodecAAC").WhenReopened(),
};

} // namespace Rows
