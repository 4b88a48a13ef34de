#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow playing[] = {
    Heading("FilmsHeading", "영상"),
    Choice("VideoPlayNextMode", "파일이 끝나면",
        "다음 파일|이전 파일|무작위 파일|같은 파일 반복|프로그램 종료|시스템 종료")
        .Then(HoldEndings),
    Choice("VideoCompOperation", "목록이 끝나면", "다음 목록|처음부터 반복|멈춤|프로그램 종료|시스템 종료|파일 닫기")
        .Then(HoldEndings),
    Heading("MusicHeading", "음악"),
    Choice("AudioPlayNextMode", "파일이 끝나면",
        "다음 파일|이전 파일|무작위 파일|같은 파일 반복|프로그램 종료|시스템 종료")
        .Then(HoldEndings),
    Choice("AudioCompOperation", "목록이 끝나면", "다음 목록|처음부터 반복|멈춤|프로그램 종료|시스템 종료|파일 닫기")
        .Then(HoldEndings),
    Note("EndingsNote", "시스템 종료와, 파일이 끝난 뒤의 프로그램 종료는 이번 실행에만 적용됩니다."),
    Heading("RememberingHeading", "기억"),
    Check("SaveFilePosition", "멈췄던 곳에서 영상을 이어서 재생"),
    Check("SaveFilePositionWithAudio", "음악도").If("SaveFilePosition"),
    Check("KeepLastFile", "최근 파일의 목록을 보관").Then(StoreHistory),
    Check("AutoDelLastFile", "없는 파일을 목록에서 뺌").If("KeepLastFile"),
    Check("KeepLastCaption", "최근 자막의 목록을 보관"),
    Check("AutoDelLastCaption", "없는 자막을 목록에서 뺌").If("KeepLastCaption"),
    Check("BookMarkAutoDel", "사용한 책갈피를 지움"),
};

} // namespace Rows
