#include "forms/tools/PromptSeamlessForm.h"

#include "engine/JoinedParts.h"
#include "engine/builder/SeamlessOptions.h"
#include "forms/tools/DropWhenStopped.h"
#include "widgets/FrontWindow.h"

#include <QCheckBox>
#include <QSpinBox>

TPromptSeamlessForm::TPromptSeamlessForm(TSeamlessOptions& options, QWidget* owner)
    : TDialog("PromptSeamlessForm", "나뉜 파일 이어 재생", owner)
{
    Label("Question", "이 파일에 이어지는 파일이 있습니다. 하나의 영상으로 이어서 재생할까요?");
    QSpinBox& most = Number("Most", "이어 재생할 최대 개수", options.SeamlessNum, 2, 999, {});
    QCheckBox& remembers = Check("Remember", "다시 묻지 않습니다", false);
    connect(this, &QDialog::finished, this, [&options, &most, &remembers](int result) {
        if (result == Accepted)
            options.SeamlessNum.Set(most.value());
        if (remembers.isChecked())
            options.SeamlessCondition.Set(result == Accepted ? TSeamlessOptions::Always : TSeamlessOptions::Never);
    });
    Buttons({ { "YesButton", "이어서 재생", Accept }, { "NoButton", "따로 재생", Cancel } });
}

TSeamlessPrompt::TSeamlessPrompt(TSettingsStore& settings)
{
    TJoinedParts::Prompt = [&settings](std::stop_token stop, std::function<void(bool)> then) {
        auto* form = new TPromptSeamlessForm(settings.Options().Get<TSeamlessOptions>(), FrontWindow());
        QObject::connect(form, &QDialog::finished, form, [then](int result) { then(result == QDialog::Accepted); });
        DropWhenStopped(*form, stop);
        LeaveKeysToOthers(*form);
        form->Show();
    };
}

TSeamlessPrompt::~TSeamlessPrompt() { TJoinedParts::Prompt = {}; }
