#include "forms/tools/EqualizerPresetForm.h"

#include "audio/AudioOptions.h"
#include "audio/EqualizerPresets.h"
#include "core/texts/MessageTable.h"
#include "widgets/MessageForm.h"

#include <QComboBox>
#include <QPushButton>

constexpr TMessage eqSaveBtnStr { "EQSaveBtnStr", "저장" };
constexpr TMessage eqDelBtnStr { "EQDelBtnStr", "삭제" };
constexpr TMessage eqSaveCaptionStr { "EQSaveCaptionStr", "이퀄라이저 설정 저장" };
constexpr TMessage eqDelCaptionStr { "EQDelCaptionStr", "이퀄라이저 설정 삭제" };
constexpr TMessage replaceQuestion { "CfgReplacePresetMsg", "\"%s\" 프리셋을 바꿀까요?" };

void SaveEqualizerPreset(
    QObject* receiver, TSettingsStore& settings, const QString& typed, std::function<void(const QString& name)> saved)
{
    const QString name = TEqualizerPresets::NameFor(typed);
    const auto save = [presets = TEqualizerPresets(settings), name, saved = std::move(saved)] {
        presets.Save(name);
        saved(name);
    };
    if (TEqualizerPresets(settings).Names().contains(name, Qt::CaseInsensitive))
        WideAsk(receiver, replaceQuestion.With(typed), save);
    else if (!name.isEmpty())
        save();
}

TEqualizerPresetForm::TEqualizerPresetForm(TSettingsStore& settings, TTask task, QWidget* owner)
    : TDialog("EqulizerPresetForm", task == Save ? eqSaveCaptionStr : eqDelCaptionStr, owner)
{
    const TEqualizerPresets presets(settings);
    TOption<QString>& current = settings.Options().Get<TAudioOptions>().LastEqulizerName;
    const QStringList names = presets.Names();
    QStringList shown;
    std::ranges::transform(names, std::back_inserter(shown), TEqualizerPresets::PlainName);
    QComboBox& choice = Choice("Name", "이름", shown, int(names.indexOf(QString(current))));
    choice.setProperty("IsData", true);  // no preset is chosen unless a person has
    choice.setMinimumContentsLength(36); // room for the title too
    choice.setEditable(task == Save);
    if (task == Save)
        choice.setCompleter(nullptr); // a new name may be the start of an old one

    const auto chosen = [&choice, names, task] {
        return task == Save ? TEqualizerPresets::NameFor(choice.currentText()) : names.value(choice.currentIndex());
    };
    const auto act = [this, &settings, &choice, presets, &current, chosen, task] {
        if (task == Save) {
            SaveEqualizerPreset(this, settings, choice.currentText(), [this, &current](const QString& name) {
                current.Set(name);
                accept();
            });
            return;
        }
        presets.Delete(chosen());
        if (QString(current) == chosen())
            current.Set({});
        accept();
    };
    Buttons({
        { "DoButton", task == Save ? eqSaveBtnStr : eqDelBtnStr, Stay, act },
        { "CancelButton", "취소", Cancel },
    });
    const auto follow = [this, chosen] { findChild<QPushButton*>("DoButton")->setEnabled(!chosen().isEmpty()); };
    connect(&choice, &QComboBox::currentTextChanged, this, follow);
    follow();
}
