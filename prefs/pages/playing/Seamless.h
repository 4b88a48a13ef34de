#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow seamless[] = {
    Choice("SeamlessCondition", "번호가 이어지는 파일",
        "이어 재생할지 물어봄|항상 이어 재생|개수가 적을 때만 이어 재생|따로 재생"),
    Number("SeamlessNum", "이어 재생할 최대 개수", 2, 999),
    Check("SeamlessUseSameFile", "재생 목록 대신 폴더에서 다음 파일을 찾음"),
    Check("SeamlessReadOneCaption", "첫 파일의 자막 파일 하나만 사용"),
    Check("SeamlessForceTry", "형식이 다른 파일도 이어 재생"),
    Check("SeamlessForceIntVCodec", "영상은 내장 디코더로"),
    Check("SeamlessForceIntACodec", "소리는 내장 디코더로"),
    Heading("KindsHeading", "파일 형식"),
    Check("SeamlessAVI", "AVI"),
    Check("SeamlessMKV", "Matroska"),
    Check("SeamlessMP4", "MP4, QuickTime"),
    Check("SeamlessASF", "ASF, WMV"),
    Check("SeamlessMPEGTS", "MPEG TS"),
    Check("SeamlessMPEGPS", "MPEG PS"),
    Check("SeamlessReal", "RealMedia"),
    Check("SeamlessOGM", "Ogg, OGM"),
};

} // namespace Rows
