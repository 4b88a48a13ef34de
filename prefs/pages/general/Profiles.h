#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow profiles[] = {
    Check("StartBasicConfig", "항상 기본 설정으로 시작"),
    Check("RestoreAutoConfig", "자동으로 선택된 설정은 그 파일에서만 사용"),
    Heading("WhenTheMarkedHeading", "선택한 설정을 자동으로 사용할 때"),
    Check("__ConfigListSelected", "파일이 이 설정을 선택할 수 있음"),
    Text("__BeforeOptionString", "이름에 포함된 글자").SwitchedBy("__BeforeOptionRestore").If("__ConfigListSelected"),
    Text("__AfterOptionFCCStr", "영상 코덱").SwitchedBy("__AfterOptionUseFCC").If("__ConfigListSelected"),
    Number("__AfterOptionFPSStr", "최소 프레임 속도", 1, 240)
        .In("fps")
        .SwitchedBy("__AfterOptionUseFPS")
        .If("__ConfigListSelected"),
    Choice("__AfterOptionCondi", "영상의 크기", "아래 크기보다 클 때|아래 크기 이하일 때")
        .SwitchedBy("__AfterOptionRestore")
        .If("__ConfigListSelected"),
    Number("__AfterOptionWidth", "너비", 1, 16384).In("px").If("__AfterOptionRestore").If("__ConfigListSelected"),
    Number("__AfterOptionHeight", "높이", 1, 16384).In("px").If("__AfterOptionRestore").If("__ConfigListSelected"),
    Choice("__AfterOptionLogic", "비교할 변", "어느 한쪽|양쪽 모두")
        .If("__AfterOptionRestore")
        .If("__ConfigListSelected"),
    Check("__ReOpenOptionSelect", "이 설정을 선택하면 항상 파일을 다시 엶"),
};

} // namespace Rows
