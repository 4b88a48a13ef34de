/*
 * Every value the number takes goes straight to the sound effects, so the offset found at the
 * start is kept for taking it back.
 */
#include "forms/tools/AVResyncForm.h"

#include "engine/renderers/SoundEffects.h"

#include <QSpinBox>

TAVResyncForm::TAVResyncForm(TSoundEffects& effects, QWidget* owner)
    : TDialog("AVResyncForm", "소리 싱크 조절", owner)
{
    const int before = effects.AudioSyncOffset();
    QSpinBox& offset =
        Number("Offset", "소리를 늦출 시간", before, -TSoundEffects::mostOffset, TSoundEffects::mostOffset, "ms");
    offset.setSingleStep(50);
    offset.setKeyboardTracking(false); // half a number would be heard too
    Label("Hint", "0보다 작으면 소리가 화면보다 먼저 나옵니다.");
    connect(&offset, &QSpinBox::valueChanged, this, [&effects](int value) { effects.SetAudioSyncOffset(value); });
    connect(this, &QDialog::rejected, this, [&offset, before] {
        // A number still being typed is settled first, so that the old offset is the last one set.
        offset.interpretText();
        offset.setValue(before);
    });
    // Without keyboard tracking, a number just typed is not the value yet, so OK reads it in
    // before closing.
    Buttons({
        { "OkButton", "확인", Accept, [&offset] { offset.interpretText(); } },
        { "ResetButton", "초기화", Stay, [&offset] { offset.setValue(0); } },
        { "CancelButton", "취소", Cancel },
    });
}
