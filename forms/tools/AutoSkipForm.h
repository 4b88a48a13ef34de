// How much of every item's start and end is left out.
#pragma once

#include "engine/PlaybackOptions.h"
#include "widgets/Dialog.h"

class TAutoSkipForm : public TDialog {
public:
    TAutoSkipForm(TPlaybackOptions& options, QWidget* owner);
};
