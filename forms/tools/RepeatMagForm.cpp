#include "forms/tools/RepeatMagForm.h"

#include "commands/Shortcuts.h"
#include "engine/Playback.h"
#include "forms/tools/TimeEdit.h"
#include "widgets/StickyWindow.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QVBoxLayout>

TRepeatMagForm::TRepeatMagForm(TPlayer& player)
    : TDialog("RepeatMagForm", "구간 반복", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
{
    (new TStickyWindow(*this))->SetSlack(10);
    TPlayback& playback = *player.Playback;
    start = AddPoint("Start", "시작점 (A)", &TNowPlaying::RepeatStart);
    end = AddPoint("End", "종료점 (B)", &TNowPlaying::RepeatEnd);
    count = &Number("Count", "반복 횟수", playback.RepeatCount, 1, 100'000, "번");
    count->setKeyboardTracking(false);
    connect(count, &QSpinBox::valueChanged, this, [&playback](int value) { playback.RepeatCount = value; });
    passes = new QLabel(this);
    passes->setProperty("IsData", true);
    AddField("Passes", "진행", *passes);
    isOn = &Check("Use", "이 구간을 반복합니다", false);
    connect(isOn, &QCheckBox::clicked, this, [&playback] { playback.ABRepeatCommand(TPlayback::ToggleRepeat); });
    Buttons({ { "CloseButton", "닫기", Cancel } });
    RefreshRepeatInfo();
}

TTimeEdit* TRepeatMagForm::AddPoint(const char* name, const QString& label, Time TNowPlaying::*point)
{
    const auto set = [this, point](Time time) {
        const auto command = point == &TNowPlaying::RepeatStart ? TPlayback::SetRepeatStart : TPlayback::SetRepeatEnd;
        player.Playback->ABRepeatCommand(command, std::min(time, player.Playback->GetMediaDuration()));
    };
    auto* edit = new TTimeEdit(this);
    auto* here = new QPushButton("현재 위치", this);
    here->setObjectName(QString(name) + "Button");
    here->setAutoDefault(false);
    AddField(name, label, *edit).addWidget(here);
    connect(here, &QPushButton::clicked, this, [this, set] { set(player.Playback->GetMediaPosition()); });
    connect(edit, &QLineEdit::editingFinished, this, [edit, set] {
        if (!edit->isModified())
            return;
        edit->setModified(false);
        set(edit->Value());
    });
    return edit;
}

// The keys that no field has taken work the player, so that the points can be sought meanwhile.
void TRepeatMagForm::keyPressEvent(QKeyEvent* event)
{
    const TShortCut keys = ShortCutOf(*event);
    if (keys == EnterKey || keys == EscKey || !player.Shortcuts->Press(keys))
        TDialog::keyPressEvent(event);
}

// What a person is typing stays as it is.
void TRepeatMagForm::RefreshRepeatInfo()
{
    const TNowPlaying& now = player.Now;
    for (const auto& [edit, time] : { std::pair(start, now.RepeatStart), std::pair(end, now.RepeatEnd) }) {
        const Time shown = std::max<Time>(time, 0) / millisecond * millisecond;
        if (!edit->isModified() && (edit->text().isEmpty() || edit->Value() != shown))
            edit->SetValue(shown);
    }
    const int wanted = player.Playback->RepeatCount;
    if (const QSignalBlocker quiet(count); count->value() != wanted && wanted > 0)
        count->setValue(wanted);
    passes->setText(QStringLiteral("%1/%2").arg(player.Playback->RepeatPasses).arg(count->value()));
    isOn->setChecked(now.IsRepeating);
    isOn->setEnabled(now.CanSeek);
}
