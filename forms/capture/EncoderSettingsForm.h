// The settings of an encoder that somebody else has written, in a window of its own making.
#pragma once

#include "codecs/encoders/EncoderPlugIns.h"
#include "widgets/Dialog.h"

class TEncoderSettingsForm : public TDialog {
public:
    TEncoderSettingsForm(QWidget* owner, const TEncoderData& encoder); // which has some

private:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    const TEncoderData encoder;
    QWidget* place;
    VTLWindow inside = 0;
};
