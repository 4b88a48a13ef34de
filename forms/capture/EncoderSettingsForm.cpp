#include "forms/capture/EncoderSettingsForm.h"

#include "platform/window/ForeignWindow.h"

#include <QEvent>
#include <QVBoxLayout>

TEncoderSettingsForm::TEncoderSettingsForm(QWidget* owner, const TEncoderData& encoder)
    : TDialog("EncoderSettingsForm", "인코더 설정", owner)
    , encoder(encoder)
    , place(new QWidget(this))
{
    constexpr QSize commonSize(440, 344);
    place->setMinimumSize(commonSize);
    place->setAttribute(Qt::WA_NativeWindow);
    place->installEventFilter(this);
    Rows().addWidget(place, 1);
    Buttons({ { "CloseButton", "닫기", Cancel } });
}

void TEncoderSettingsForm::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    inside = encoder.MakeSettings(place->winId());
    ShowForeignWindow(inside, {});
}

void TEncoderSettingsForm::hideEvent(QHideEvent* event)
{
    DestroyForeignWindow(std::exchange(inside, 0));
    TDialog::hideEvent(event);
}

bool TEncoderSettingsForm::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        ShowForeignWindow(inside, {});
    return TDialog::eventFilter(watched, event);
}
