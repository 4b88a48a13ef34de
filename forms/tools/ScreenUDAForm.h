// Asks for two sides, of which only the ratio counts: the picture's, or the monitor's.
#pragma once

#include "widgets/Dialog.h"

class TScreenUDAForm : public TDialog {
public:
    TScreenUDAForm(
        QWidget* owner, const QString& title, QSize sides, const QString& unit, std::function<void(QSize)> accepted);
};
