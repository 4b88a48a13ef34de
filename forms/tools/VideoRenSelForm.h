// Asks what shall show a film that the chosen kind of renderer can't. The answer is stored.
#pragma once

#include "widgets/Dialog.h"

struct TPlayer;

class TVideoRenSelForm : public TDialog {
public:
    explicit TVideoRenSelForm(TPlayer& player);
};
