// Which of the optional libraries this machine has, and the packages that bring the others. It installs nothing.
#pragma once

#include "widgets/Dialog.h"

class TLibrariesForm : public TDialog {
public:
    explicit TLibrariesForm(QWidget* owner);
};
