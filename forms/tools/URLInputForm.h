// Asks for an address, and offers those that were opened last.
#pragma once

#include "widgets/Dialog.h"

class TURLInputForm : public TDialog {
public:
    TURLInputForm(const QStringList& history, QWidget* owner, bool asksForTitle = false);

    QString Title() const;

    std::function<void(const QString& address)> OnChosen; // trimmed, never empty
    std::function<void()> OnBrowse;                       // a person would rather choose a file
};
