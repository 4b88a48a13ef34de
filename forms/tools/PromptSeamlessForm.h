// Whether the numbered parts of the film that is being opened are to play as one.
#pragma once

#include "widgets/Dialog.h"

struct TSeamlessOptions;

class TPromptSeamlessForm : public TDialog {
public:
    TPromptSeamlessForm(TSeamlessOptions& options, QWidget* owner);
};

// While it lives, the engine's question is put by that form.
class TSeamlessPrompt {
public:
    explicit TSeamlessPrompt(TSettingsStore& settings);
    ~TSeamlessPrompt();
};
