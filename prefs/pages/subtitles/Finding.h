#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow finding[] = {
    Text("CaptionDefLang2", "좋아하는 언어 순서").WhenReopened(),
    Check("CaptionPutAllLang", "파일의 모든 언어를 함께 표시"),
    Check("CaptionForcedOnly", "그림 자막은 강제 자막만 표시"),
    Check("CaptionMultiMode", "언어별 파일을 하나의 자막으로 합침").WhenReopened(),
    Check("CaptionSecAutoSelect", "두 번째 자막도 자동으로 표시").WhenReopened(),
    Check("AutoLoadingCaption", "이름이 맞는 자막이 없으면 목록의 순서로 찾음").WhenReopened(),
    Folder("InitCaptionFolder", "열기 창의 시작 폴더"),
    Check("CaptionCheckFolder", "영상의 폴더보다 추가 폴더를 먼저 찾음").WhenReopened(),
};

inline constexpr TPageRow online[] = {
    Note("SiteNote", "검색하려면 자막 사이트의 주소가 필요합니다. 주소가 없으면 아무것도 보내지 않습니다."),
    Text("SubtitleSiteUrl", "사이트 주소"),
    Text("SubtitleMirrorUrl", "미러 주소"),
    Choice("OnlineCaptionSearchMode", "자막이 없을 때", "검색하지 않음|검색해서 알려줌|검색해서 첫 자막을 사용"),
    Check("OnlineCaptionAutoSave", "찾은 자막을 영상과 같은 이름으로 저장").If("OnlineCaptionSearchMode", 2),
};

} // namespace Rows
