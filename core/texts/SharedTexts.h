// The texts that several files show: Texts::AllOpenFile. A change here compiles them all again, so a text with a single
// user stands beside it.
#pragma once

#include "core/texts/MessageTable.h"

namespace Texts {

// Fonts, and the character whose width stands for a letter's when text is fitted to the picture.
inline constexpr TMessage DefaultMessageFontName { "DefaultMessageFontName", "Tahoma" };
// One full-width Hangul syllable. A text put in its place should stay a single wide character,
// because a width is measured from it.
inline constexpr TMessage MBCSWidestString { "MBCSWidestString", "하" };

// Names of what is there from the start.
inline constexpr TMessage DefaultSkin { "DefaultSkin", "(내장 스킨)" };
inline constexpr TMessage ConfigDefaultName { "ConfigDefaultName", "기본 설정" };
inline constexpr TMessage KeyDefaultName { "KeyDefaultName", "기본 단축키" };

// File dialogs.
inline constexpr TMessage AbleOpenFile { "AbleOpenFile", "가능한 모든 파일" };
// Covers every file, where AbleOpenFile speaks of the possible ones.
inline constexpr TMessage AllOpenFile { "AllOpenFile", "모든 파일" };
// The bar parts the label from the pattern. Only the label in front of it is for the reader, so a
// translation must keep the bar and the "*.*" behind it.
inline constexpr TMessage AllFileFilter { "AllFileFilter", "모든 파일(*.*)|*.*" };
// A label alone, without bar or pattern, unlike AllFileFilter. The same holds for the three below.
inline constexpr TMessage VideoExtFilterMsg { "VideoExtFilterMsg", "비디오 파일" };
inline constexpr TMessage AudioExtFilterMsg { "AudioExtFilterMsg", "오디오 파일" };
inline constexpr TMessage PlayListExtFilterMsg { "PlayListExtFilterMsg", "재생 목록 파일" };
inline constexpr TMessage SubtitleExtFilterMsg { "SubtitleExtFilterMsg", "자막 파일" };
// Two pairs of label and pattern, four parts between bars. The extensions stand both in the first
// label and in its pattern, so a new one must be added in both places, with semicolons between
// them.
inline constexpr TMessage CaptureFileFilter { "CaptureFileFilter",
    "이미지 파일(*.BMP;*.JPG;*.PNG)|*.BMP;*.JPG;*.PNG|모든 파일(*.*)|*.*" };
inline constexpr TMessage SelectFolderStr { "SelectFolderStr", "Please select folder!" };
inline constexpr TMessage OpenDlgAllFileMsg { "OpenDlgAllFileMsg", "폴더 전체 열기" };
inline constexpr TMessage OpenDlgAllFileWithFolderMsg { "OpenDlgAllFileWithFolderMsg", "하위 폴더까지 열기" };

// Addresses. No language file replaces them, only "Autorun.inf".
inline constexpr TMessage AutoUpdateVerUrl2 { "AutoUpdateVerUrl2", "https://www.vantorel.example/update/version.txt" };
inline constexpr TMessage AutoUpdateHomeUrl { "AutoUpdateHomeUrl", "https://www.vantorel.example/" };
inline constexpr TMessage VTLHelpUrl { "VTLHelpUrl", "https://www.vantorel.example/help/" };
// The first value goes to bbs_code and the second to c_code. An address that replaces this one
// must keep that order, or number its placeholders.
inline constexpr TMessage OnlineCodecSearchUrl { "OnlineCodecSearchUrl",
    "https://www.vantorel.example/codec/search_codec.php?bbs_code=%s&c_code=%s" };

// Problems.
inline constexpr TMessage DontOpenFile { "DontOpenFile", "파일을 열 수 없습니다." };
inline constexpr TMessage ErrorMessage2 { "ErrorMessage2",
    "파일이 없습니다. 지워졌거나 옮겨졌거나, 디스크나 공유 폴더가 연결되지 않았을 수 있습니다." };
inline constexpr TMessage ClosedFolderMsg { "ClosedFolderMsg", "이 폴더를 읽을 권한이 없습니다." };
inline constexpr TMessage DontConnectVideo { "DontConnectVideo", "영상을 화면에 표시할 수 없습니다." };
// Picture and sound of a TV or capture device have a message each, so the user can tell which of
// the two is missing.
inline constexpr TMessage DontFindWDMVideo { "DontFindWDMVideo", "TV나 캡처 장치의 영상을 쓸 수 없습니다." };
inline constexpr TMessage DontFindWDMAudio { "DontFindWDMAudio", "TV나 캡처 장치의 소리를 쓸 수 없습니다." };
inline constexpr TMessage ErrorLoadConfigInfoMsg { "ErrorLoadConfigInfoMsg", "설정을 읽을 수 없습니다." };
inline constexpr TMessage CannotLoadSkin { "CannotLoadSkin", "스킨을 읽을 수 없습니다." };
inline constexpr TMessage CannotCreateFilter { "CannotCreateFilter", "필터를 만들 수 없습니다." };
inline constexpr TMessage PluginErrorMsg { "PluginErrorMsg", "플러그인에서 오류가 발생했습니다." };

// Playing.
inline constexpr TMessage VolumeLevelMsg { "VolumeLevelMsg", "볼륨을 %d%%로 합니다." };
inline constexpr TMessage OSDNoTimeInfoStr { "OSDNoTimeInfoStr", "No Time Info..." };
// The pitch arrives as a finished text, not as a number, and "%%" leaves one percent sign: "100"
// reads "Pitch : 100%".
inline constexpr TMessage OSDPitchStr { "OSDPitchStr", "Pitch : %s%%" };
inline constexpr TMessage UseRepeatOnMsg { "UseRepeatOnMsg", "구간 반복을 시작합니다." };
inline constexpr TMessage DVDCaptionOnMsg { "DVDCaptionOnMsg", "자막(CC)을 표시합니다." };
inline constexpr TMessage DVDCaptionOffMsg { "DVDCaptionOffMsg", "자막(CC)을 감춥니다." };
inline constexpr TMessage ModifyTitleName { "ModifyTitleName", "제목:" };

// Capturing.
inline constexpr TMessage CaptureErrorMessage { "CaptureErrorMessage",
    "초고속 모드이거나 샘플 추출을 위한 필터가 없습니다." };
inline constexpr TMessage CaptureSaveErrorMsg { "CaptureSaveErrorMsg", "샘플 추출 시 오류가 발생했습니다." };
inline constexpr TMessage CaptureStartingMsg { "CaptureStartingMsg", "캡처하는 중입니다." };
inline constexpr TMessage InvalidCaptureFile { "InvalidCaptureFile", "저장할 파일 이름이 올바르지 않습니다." };
inline constexpr TMessage MovieCaptureStopQueryMsg { "MovieCaptureStopQueryMsg",
    "동영상을 녹화하고 있습니다. 녹화를 멈출까요?" };

// Subtitles. A file's name stands before the second.
inline constexpr TMessage LoadCaptionFile { "LoadCaptionFile", "자막을 읽었습니다." };
// The blank at the start parts the text from the file's name in front of it. A translation without
// it would run into the name.
inline constexpr TMessage SaveCaptionMsg { "SaveCaptionMsg", " 파일로 저장했습니다." };
// Takes a fraction in seconds, not a count of milliseconds: 1.5 is shown with three decimals, as
// 1.500.
inline constexpr TMessage CaptionSyncMsg { "CaptionSyncMsg", "자막 싱크를 %.3n초로 설정합니다." };
// The first value is the rate that the subtitles were made for, the second that of the picture.
// Five digits keep 23.976 whole, while 25 stays "25". A translation that names the picture first
// has to number its placeholders.
inline constexpr TMessage CaptionFPSChangeMsg { "CaptionFPSChangeMsg", "%.5g fps용 자막을 %.5g fps 영상에 맞춤" };
// Three headings under one name: time, content and sync. They are told apart by their place, so a
// translation must keep their number and order.
inline constexpr TMessageArray CapExpHeaderTitle { "CapExpHeaderTitle", "시간", "내용", "싱크" };

} // namespace Texts
