#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow splitters[] = {
    Note("SplittersNote", "내장 스플리터가 빠짐없이 읽을 수 없는 파일은 시스템의 것이 맡습니다."),
    Choice("MPEG4Splitter", "MP4, MOV", Filters<WaveStream, 0, 3>).WhenReopened().Else(3),
    Choice("ExtMKVSplitter", "Matroska", Filters<anyContainer, 0, 1>).WhenReopened().Else(1),
    Choice("sAVISplitter", "AVI", Filters<anyContainer, 3, 0>).WhenReopened(),
    Choice("MPEG1SeekFix", "MPEG-1", Filters<SystemStream, 0, 3>).WhenReopened().Else(3),
    Choice("MPEG2SeekFix", "MPEG-2 프로그램 스트림", Filters<ProgramStream, 0, 3>).WhenReopened().Else(3),
    Choice("ExtTPSplitter", "MPEG-2 전송 스트림", Filters<TransportStream, 0, 2>).WhenReopened().Else(2),
    Choice("ExtOGGSplitter", "Ogg", Filters<OggStream, 0, 2>).WhenReopened().Else(2),
    Choice("ExtRMSplitter", "RealMedia", Filters<anyContainer, 0, 1>).WhenReopened().Else(1),
    Choice("ExtFLVSplitter", "FLV", Filters<anyContainer, 0, 1>).WhenReopened().Else(1),
    Choice("ExtMP3Splitter", "MP3", Filters<MpegAudioStream, 1, 4>).WhenReopened().Else(4),
    Choice("ExtAACSplitter", "AAC", Filters<anyContainer, 0, 1>).WhenReopened().Else(1),
};

} // namespace Rows
