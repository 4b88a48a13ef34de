// Keeps the player's windows above those of other programs, for as long as a person wants it, and gives each dialog
// the size and colour that they have chosen.
#pragma once

#include "engine/Listeners.h"
#include "skin/window/WindowOptions.h"

#include <QObject>

class QWidget;
struct TPlayer;

class TStayOnTop : public QObject, TPlayerListener {
public:
    explicit TStayOnTop(TPlayer& player);

    TOption<TWindowOptions::TTopMost>& Mode() const; // sound has one of its own
    bool IsStayOnTopActive() const;
    void ApplyStayOnTop();

private:
    void StatesChanged() override { ApplyStayOnTop(); }
    bool eventFilter(QObject* watched, QEvent* event) override;

    TPlayer& player;
    TWindowOptions& options;
    bool isAbove = false;
};

// Before a dialog is first shown; every dialog passes here by itself.
void PrepareDialogForm(QWidget& form, const TWindowOptions& options);
