// The ordered list of shader files that run one after the other when the combination is chosen.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
struct TPlayer;

class TShaderCombineForm : public TDialog {
public:
    explicit TShaderCombineForm(TPlayer& player);

private:
    void Move(int by);
    void EnableButtons();

    QComboBox& files;
    QListWidget* list;
};
