#include "forms/tools/RealPassForm.h"

#include "forms/tools/DropWhenStopped.h"
#include "widgets/FrontWindow.h"

#include <QLineEdit>

TRealPassForm::TRealPassForm(QWidget* owner)
    : TDialog("RealPassForm", "RealMedia 인증", owner)
{
    Edit("Edit1", "사용자 이름:", {});
    Edit("Edit2", "암호:", {}).setEchoMode(QLineEdit::Password);
    Buttons({ { "BitBtn1", "확인", Accept }, { "BitBtn2", "취소", Cancel } });
}

TRealMediaSource::TLogin TRealPassForm::Login() const
{
    return { findChild<QLineEdit*>("Edit1")->text(), findChild<QLineEdit*>("Edit2")->text() };
}

TLoginPrompt::TLoginPrompt()
{
    TRealMediaSource::Prompt = [](std::stop_token stop,
                                   std::function<void(std::optional<TRealMediaSource::TLogin>)> then) {
        auto* form = new TRealPassForm(FrontWindow());
        QObject::connect(form, &QDialog::finished, form, [form, then](int result) {
            then(result == QDialog::Accepted ? std::optional(form->Login()) : std::nullopt);
        });
        DropWhenStopped(*form, stop);
        LeaveKeysToOthers(*form);
        form->Show();
    };
}

TLoginPrompt::~TLoginPrompt() { TRealMediaSource::Prompt = {}; }
