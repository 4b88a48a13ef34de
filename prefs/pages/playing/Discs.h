// prefs/pages/playing/Discs.h
#pragma once

#include "prefs/PageRow.h"

namespace Rows {

// As other systems number them.
constexpr auto discLanguages = "0=디스크대로|1042=한국어|1033=영어|1041=일본어|2052=중국어|1031=독일어|1036=프랑스어|"
                               "1034=스페인어|2070=포르투갈어|1043=네덜란드어|1053=스웨덴어";

inline constexpr TPageRow discs[] = {
    Folder("DVDPathName", "드라이브 대신 폴더").SwitchedBy("DVDUsingPath"),
    Choice("DVDContinuePlay", "다시 연 DVD", "처음부터|멈춘 곳부터|물어봄"),
    Heading("DiscLanguages", "언어"),
    Choice("DVDMenuLang", "메뉴", discLanguages).WhenReopened(),
    Choice("DVDAudioLang", "소리", discLanguages).WhenReopened(),
    Choice("DVDSubtitleLang", "자막", discLanguages).WhenReopened(),
    Check("DVDShowCaption", "자막을 처음부터 표시").WhenReopened(),
};

} // namespace Rows
