#include "menus/CaptureSetMenu.h"

#include "capture/SourceCopy.h"
#include "capture/snapshots/Snapshots.h"
#include "forms/capture/Captures.h"
#include "forms/capture/RecordingForm.h"

TMenuNode CaptureSetMenu(TPlayer& player)
{
    using TForm = TRecordingForm& (TCaptures::*)();
    const auto shows = [&player](TForm form) { return [&player, form] { (player.Captures->*form)().ShowBeside(); }; };
    const auto starts = [&player](TForm form, bool mayStop = false) {
        return [&player, form, mayStop] {
            TRecordingForm& shown = (player.Captures->*form)();
            shown.ShowBeside(false); // Space pauses the film, and doesn't end the recording
            if (mayStop || !shown.IsRecording())
                shown.StartOrStop();
        };
    };
    const auto does = [&player](void (TCaptures::*what)()) { return [&player, what] { (player.Captures->*what)(); }; };
    const auto savesAs = [&player](bool isScaled) {
        return [&player, isScaled] { player.Captures->SaveSnapshotAs(isScaled); };
    };
    const auto snaps = [&player](auto how, auto... with) {
        return [&player, how, with...] { (player.Captures->Snapshots().*how)(with...); };
    };
    const auto isFile = [&player] { return CanCopySource(player); };

    // clang-format off
    return Menu("CaptureSetMenu", "캡처 제어", {
        Item("N159", "현재 화면을 바로 저장 (원본 크기)", "Ctrl+A", snaps(&TSnapshots::SaveAtOnce, false)),
        Item("N158", "현재 화면을 파일로 저장 (원본 크기)...", "Ctrl+E", savesAs(false)),
        Item("N160", "현재 화면을 클립보드로 복사 (원본 크기)", "Ctrl+C", snaps(&TSnapshots::CopyToClipboard, false)),
        Line(),
        Item("N389", "현재 화면을 바로 저장 (현재 크기)", "Ctrl+Alt+A", snaps(&TSnapshots::SaveAtOnce, true)),
        Item("N388", "현재 화면을 파일로 저장 (현재 크기)...", "Ctrl+Alt+E", savesAs(true)),
        Item("N390", "현재 화면을 클립보드로 복사 (현재 크기)", "Ctrl+Alt+C", snaps(&TSnapshots::CopyToClipboard, true)),
        Line(),
        Item("N508", "스냅샷 만들기...", {}, does(&TCaptures::MakeSnapshotSheet)),
        Item("N181", "연속 화면 캡처...", "Ctrl+G", shows(&TCaptures::PicGraberForm)),
        Item("N156", "연속 화면 캡처 바로 시작", {}, starts(&TCaptures::PicGraberForm, true)),
        Menu("N396", "바탕 화면으로 설정", {
            Item("N123", "현재 화면을 바탕 화면 가운데로 설정", "Shift+C", snaps(&TSnapshots::SetWallpaper, BackgroundStyle::Centred)),
            Item("N182", "현재 화면을 바탕 화면 타일로 설정", "Shift+T", snaps(&TSnapshots::SetWallpaper, BackgroundStyle::Tiled)),
            Item("N127", "현재 화면을 바탕 화면 늘이기로 설정", "Shift+S", snaps(&TSnapshots::SetWallpaper, BackgroundStyle::Stretched)),
            Line(),
            Item("N395", "원래 바탕 화면으로 복구", "Alt+Shift+BkSp", snaps(&TSnapshots::RestoreWallpaper)),
        }),
        Line(),
        Item("AVI1", "동영상 파일로 캡처...", "Alt+C", shows(&TCaptures::ClipCaptureForm)),
        Item("AVI4", "동영상 파일로 캡처 바로 시작", {}, starts(&TCaptures::ClipCaptureForm)),
        Item("N323", "오디오 캡처...", "Alt+A", shows(&TCaptures::AudioCodecForm)),
        Item("N471", "오디오 캡처 바로 시작", {}, starts(&TCaptures::AudioCodecForm)),
        Item("N300", "다른 이름으로 저장...", {}, does(&TCaptures::SaveMediaAs)).EnabledIf(isFile),
        Line(),
        Item("N162", "캡처 폴더 선택...", {}, does(&TCaptures::ChooseFolder)),
        Item("N266", "캡처 폴더 열기", {}, does(&TCaptures::OpenFolder)),
    });
    // clang-format on
}
