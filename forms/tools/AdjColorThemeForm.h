// A colour theme of a person's own. The skin follows every change, and keeps the last.
#pragma once

#include "widgets/Dialog.h"

class TSkinHost;

class TAdjColorThemeForm : public TDialog {
public:
    TAdjColorThemeForm(TSkinHost& skin, QWidget* owner);

private:
    void Recolour();

    TSkinHost& skin;
};
