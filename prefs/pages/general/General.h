#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow general[] = {
    Heading("StartingHeading", "시작"),
    Choice("StartWindowState", "창", "지난번과 같이|전체 화면으로|최소화하여|첫 번째 사용자 위치에"),
    Check("RestorePos", "창의 위치를 기억"),
    Check("RestoreSize", "창의 크기를 기억"),
    Check("RestoreFullState", "최대화와 전체 화면 상태도 기억").If("RestoreSize"),
    Choice("InitOperation_1", "열 파일이 없으면",
        "아무것도 하지 않음|마지막 파일의 폴더에서 열기 창 표시|마지막 파일을 이어서 재생|"
        "시작 폴더에서 열기 창 표시|음악일 때만 이어서 재생|마지막 파일에서 폴더 탐색|시작 폴더에서 폴더 탐색"),
    Check("SingleInstance", "이미 열려 있는 창에서 파일을 엶"),
    Check("IsEnqueueToList", "다른 프로그램에서 연 파일은 재생 목록에 추가만 함"),
    Heading("ThisMachineHeading", "컴퓨터"),
    Choice("PlayPriorityClass", "우선순위", "낮음|보통보다 낮음|보통|보통보다 높음|높음|실시간").Else(2),
    Note("PriorityNote",
        "우선순위를 높이려면 시스템의 권한이 필요합니다. 낮춘 우선순위는 다음에 시작할 때까지 유지될 수 있습니다."),
    TimeOfDay("ShutdownTimerVal", "이 시각에 시스템 종료").SwitchedBy("UseOffTimer").Then(HoldEndings),
    Heading("NewVersionsHeading", "새 버전").OnlyWhere(HasVersionServer),
    Check("AutoUpdate", "하루에 한 번 새 버전을 확인").OnlyWhere(HasVersionServer),
    Check("CheckVerWeek", "일주일에 한 번만").If("AutoUpdate").OnlyWhere(HasVersionServer),
};

} // namespace Rows
