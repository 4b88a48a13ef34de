// The program's version, its switches, its licence and what it is built on.
#pragma once

#include "widgets/Dialog.h"

class TLampAnimation;
struct TPlayer;

class TAboutForm : public TDialog {
public:
    explicit TAboutForm(TPlayer& player);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    TLampAnimation* animation;
};
