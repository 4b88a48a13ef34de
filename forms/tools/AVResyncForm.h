// Moves the sound against the picture. A change is heard at once; cancelling takes it back.
#pragma once

#include "widgets/Dialog.h"

class TSoundEffects;

class TAVResyncForm : public TDialog {
public:
    TAVResyncForm(TSoundEffects& effects, QWidget* owner);
};
