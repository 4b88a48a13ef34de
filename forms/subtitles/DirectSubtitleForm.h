// Puts text on the picture while the film plays: typed text, or the lines of a file one by one.
#pragma once

#include "widgets/Dialog.h"

class QPlainTextEdit;
struct TPlayer;

// The text shows from now on. Typed lines never mix with others: they take the place of the track that is shown.
void SendDirectSubtitle(TPlayer& player, const QString& text);

class TDirectSubtitleForm : public TDialog {
public:
    explicit TDirectSubtitleForm(TPlayer& player);

    void done(int result) override;

private:
    QWidget* MakeLinePage();
    bool eventFilter(QObject* watched, QEvent* event) override;
    void SendLine(QPlainTextEdit& memo);
    void ReadLines();

    TPlayer& player;
    QPlainTextEdit *typed = nullptr, *lines = nullptr;
    QLineEdit* fileName = nullptr;
};
