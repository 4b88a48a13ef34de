// The login that a server asks for before it sends a film.
#pragma once

#include "sources/engines/RealMediaSource.h"
#include "widgets/Dialog.h"

class TRealPassForm : public TDialog {
public:
    explicit TRealPassForm(QWidget* owner);
    TRealMediaSource::TLogin Login() const;
};

// While it lives, the sources' question is put by that form.
class TLoginPrompt {
public:
    TLoginPrompt();
    ~TLoginPrompt();
};
