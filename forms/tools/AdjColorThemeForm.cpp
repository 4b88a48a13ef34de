/*
 * Edits the values of the skin's theme in place. Each number writes one field of them and each
 * radio button decides which of the two sets counts; both then ask for a recolouring. No copy of
 * the earlier values is kept, so closing has nothing left to store.
 */
#include "forms/tools/AdjColorThemeForm.h"

#include "platform/threads/Post.h"
#include "skin/SkinHost.h"
#include "skin/package/ColorTheme.h"

#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QVBoxLayout>

namespace {

using TValues = TColorTheme::TValues;

// The member pointer lets one loop build both sets: it reads the start value, finds the neutral
// one and stores changes.
struct TRow {
    const char* Name;
    const char* Label;
    int TValues::*Value;
    int Least, Most;
};
constexpr TRow hueRows[] = {
    { "SpinEdit1", "색상", &TValues::Hue, -180, 180 },
    { "SpinEdit2", "채도", &TValues::Saturation, 0, 128 },
};
constexpr TRow offsetRows[] = {
    { "SpinEdit3", "빨강", &TValues::Red, -127, 127 },
    { "SpinEdit4", "초록", &TValues::Green, -127, 127 },
    { "SpinEdit5", "파랑", &TValues::Blue, -127, 127 },
};

} // namespace

TAdjColorThemeForm::TAdjColorThemeForm(TSkinHost& skin, QWidget* owner)
    : TDialog("AdjColorThemeForm", "사용자 컬러 테마", owner)
    , skin(skin)
{
    TValues& values = skin.Theme().Values;
    std::vector<std::pair<QSpinBox*, int>> neutral;
    const auto addKind = [&](const char* name, const QString& text, bool usesHue, std::span<const TRow> rows) {
        auto* kind = new QRadioButton(text, this);
        kind->setObjectName(name);
        kind->setChecked(values.UsesHue == usesHue);
        Rows().addWidget(kind);
        // A click comes only from the person, so neither the check mark set above nor the button
        // that loses its mark stores anything.
        connect(kind, &QRadioButton::clicked, this, [this, &values, usesHue] {
            values.UsesHue = usesHue;
            Recolour();
        });
        for (const TRow& row : rows) {
            QSpinBox& number = Slider(row.Name, row.Label, values.*row.Value, row.Least, row.Most);
            HangOn(*kind, number);
            // A fresh TValues supplies the neutral value of the same field.
            neutral.emplace_back(&number, TValues().*row.Value);
            connect(&number, &QSpinBox::valueChanged, this, [this, &values, row](int value) {
                values.*row.Value = value;
                Recolour();
            });
        }
    };
    addKind("TntRadioButton1", "색상과 채도 (YUV)", true, hueRows);
    addKind("TntRadioButton2", "빨강, 초록, 파랑 (RGB)", false, offsetRows);
    // The list is copied, since the reset runs long after the constructor's own is gone. Disabled
    // numbers are passed over, so the set not in use keeps its values.
    const auto reset = [neutral] {
        for (const auto& [number, value] : neutral) {
            if (number->isEnabled())
                number->setValue(value);
        }
    };
    Buttons({ { "CloseButton", "닫기", Accept }, { "ResetButton", "기본값", Stay, reset } });
    // Opening the form is enough to switch the skin to the person's own theme.
    Recolour();
}

// A slider that is dragged says more than the skin can follow.
void TAdjColorThemeForm::Recolour()
{
    // The posted call holds the skin and not the form, which may be closed by the time it runs.
    PostOnce(&skin, 0, [&skin = skin] { skin.ChooseTheme(TColorTheme::OfUser); });
}
