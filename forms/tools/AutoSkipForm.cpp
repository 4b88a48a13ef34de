/*
 * Shows the skipping options and lets the chosen mode decide which length can be edited. The mode
 * and the lengths are written back only when the dialog is accepted, so cancelling leaves them as
 * they were.
 */
#include "forms/tools/AutoSkipForm.h"

#include <QCheckBox>
#include <QComboBox>
#include <QSpinBox>

TAutoSkipForm::TAutoSkipForm(TPlaybackOptions& options, QWidget* owner)
    : TDialog("AutoSkipForm", "건너뛰기 설정", owner)
{
    const auto seconds = [this](const char* name, const QString& label, TOption<int>& option) -> QSpinBox& {
        // A day is 86400 s, the greatest length that can be entered.
        constexpr int day = 24 * 60 * 60;
        QSpinBox& number = Number(name, label, option, 0, day, "초");
        connect(this, &QDialog::accepted, this, [&number, &option] { option.Set(number.value()); });
        return number;
    };
    // The index is cast to TSkipStart when stored, so the texts must stay in the order of its
    // values.
    QComboBox& mode =
        Choice("Mode", "시작 부분", { "그대로 재생", "건너뛰기", "앞부분만 재생" }, options.SkipStarModet);
    QSpinBox& skipped = seconds("StartPos", "건너뛸 길이", options.SkipStartPos);
    QSpinBox& played = seconds("PlayLength", "재생할 길이", options.SkipPlayLength);
    const auto follow = [this, &mode, &skipped, &played] {
        EnableField(skipped, mode.currentIndex() == TPlaybackOptions::SkipStart);
        EnableField(played, mode.currentIndex() == TPlaybackOptions::PlayStartOnly);
    };
    connect(&mode, &QComboBox::currentIndexChanged, this, follow);
    // The signal reports only later changes, so the fields are set once by hand for the stored
    // mode.
    follow();
    connect(this, &QDialog::accepted, this,
        [&mode, &options] { options.SkipStarModet.Set(TPlaybackOptions::TSkipStart(mode.currentIndex())); });

    QCheckBox& skipsEnd = Check("UseEnd", "끝부분을 건너뜁니다", options.UseSkipEnd);
    HangOn(skipsEnd, seconds("EndPos", "건너뛸 길이", options.SkipEndPos));
    Check("OnlyVideo", "영상에만 적용합니다", options.UseSkipOnlyVideo);
    Check("Seamless", "이어 재생하는 파일마다 적용합니다", options.UseOnSeamless);
    Buttons({ { "OkButton", "확인", Accept }, { "CancelButton", "취소", Cancel } });
}
