#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow sources[] = {
    Heading("OwnSources", "내장 소스").InColumns(2),
    Check("UseArchiveSource", "압축 파일 속의 파일").WhenReopened(),
    Check("UseCDImageReader", "디스크 이미지 속의 동영상").WhenReopened(),
    Check("UseShoutcast", "인터넷 방송 (MP3)").WhenReopened(),
    Check("UseNSVSource", "NSV").WhenReopened(),
    Check("UseDTSAC3Source", "AC-3, DTS").WhenReopened(),
    Check("UseFLCSource", "FLI, FLC").WhenReopened(),
    Check("UseImageSource", "움직이는 그림").WhenReopened(),
    Check("UseAVI2DTSAC3", "AVI 속의 AC-3, DTS").WhenReopened(),
    Heading("MusicSources", "음악을 직접 재생하는 소스").InColumns(2),
    Check("UseMODSource", "트래커 모듈").WhenReopened(),
    Check("UseOGGSource", "Ogg").WhenReopened(),
    Check("UseFLACSource", "FLAC").WhenReopened(),
    Check("UseALACSource", "ALAC").WhenReopened(),
    Check("UseMonkeySource", "Monkey's Audio").WhenReopened(),
    Check("UseMPCSource", "Musepack").WhenReopened(),
    Check("UseTTASource", "TTA").WhenReopened(),
    Check("UseWVSource", "WavPack").WhenReopened(),

    Heading("OddContainers", "컨테이너"),
    Choice("sAVISplitterFix", "색인이 없거나 손상된 AVI", "2=내장 소스|내장 스플리터|0=시스템 스플리터").WhenReopened(),
    Check("UseMultiThreadVTLAVI", "색인이 없는 AVI를 재생 중에 미리 검색").WhenReopened(),
    Choice("ASFFileReaderMode", "Windows Media 파일", "0,1,2=자동|3=내장 스플리터|4=시스템 스플리터").WhenReopened(),
    Choice("ASFURLReaderMode", "Windows Media 주소", "0,1,2=자동|3=내장 스플리터|4=시스템 스플리터").WhenReopened(),

    Heading("FileReading", "파일 읽기"),
    Check("UseVTLAsyncFilter", "파일을 내장 리더로 읽음").WhenReopened(),
    Number("UseCacheSize", "내장 리더가 미리 읽는 양", 2, 256).In("MB", 2).If("UseVTLAsyncFilter").WhenReopened(),
    Check("UseCacheCDFile", "디스크의 파일을 미리 읽음").If("UseVTLAsyncFilter").WhenReopened(),
    Check("UseCacheNetFile", "네트워크의 파일을 미리 읽음").If("UseVTLAsyncFilter").WhenReopened(),
    Check("UseCacheNorFile", "모든 파일을 미리 읽음").If("UseVTLAsyncFilter").WhenReopened(),

    Heading("EngineTypes", "재생 엔진별 형식"),
    Note("EngineTypesNote", "확장자는 .RM, 주소는 RTSP://처럼 씁니다. 어느 목록에도 없으면 일반 필터가 엽니다."),
    Text("DirectShowBaseString_", "일반 필터").WhenReopened(),
    Text("RealMediaBaseString", "RealMedia").WhenReopened(),
    Text("QuickTimeString", "QuickTime").WhenReopened(),
    Text("MPlayerString", "MPlayer").WhenReopened(),
};

} // namespace Rows
