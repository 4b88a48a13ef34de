#include "forms/tools/PlayPositionForm.h"

#include "core/texts/TimeTexts.h"
#include "engine/Playback.h"
#include "forms/tools/TimeEdit.h"
#include "widgets/StickyWindow.h"

#include <QLabel>
#include <QPushButton>

TPlayPositionForm::TPlayPositionForm(TPlayer& player)
    : TDialog("PlayPositionForm", "시간으로 이동", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , played(new QLabel(this))
{
    (new TStickyWindow(*this))->SetSlack(10);
    auto* target = new TTimeEdit(this);
    target->SetValue(player.Playback->GetMediaPosition() / second * second);
    target->selectAll();
    played->setProperty("IsData", true);
    AddField("Played", "현재 위치", *played);
    AddField("Target", "이동할 위치", *target, "시:분:초");
    Buttons({
        { "OkButton", "이동", Accept,
            [&player, target] {
                player.Playback->SeekTo(target->Value(), { true, false });
            } },
        { "CancelButton", "닫기", Cancel },
    });
    Refresh();
}

void TPlayPositionForm::Refresh()
{
    played->setText(FormatSecondsText(player.Playback->GetMediaPosition() / second) + " / "
        + FormatSecondsText(player.Playback->GetMediaDuration() / second));
    Button("OkButton").setEnabled(player.Now.CanSeek);
}
