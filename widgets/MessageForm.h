// Message boxes in the person's language. They are shown and not waited for: what follows an answer stands in `then`.
#pragma once

#include <QStringList>

#include <functional>

class QDialog;
class QObject;
class QWidget;

enum TMessageKind { WarningMessage, ErrorMessage, InformationMessage, ConfirmMessage, CustomMessage };

enum TMessageButton { // as bits, in the order in which they stand
    YesButton = 1,
    NoButton = 2,
    OkButton = 4,
    CancelButton = 8,
    AbortButton = 16,
    RetryButton = 32,
    IgnoreButton = 64,
    AllButton = 128,
    NoToAllButton = 256,
    YesToAllButton = 512,
};

// Closing the box answers as Cancel does, else No, else OK. Enter and space mean `standard`: unless it is set, OK or
// Yes.
void WideMessageDlg(const QString& text, TMessageKind kind, int buttons = OkButton,
    std::function<void(TMessageButton)> then = {}, int standard = 0);

void WideShowMessage(const QString& text);

// A question of yes or no: `then` follows a yes and `ifNot` a no, unless `receiver` is gone by then.
void WideAsk(QObject* receiver, const QString& question, std::function<void()> then,
    TMessageButton standard = YesButton, std::function<void()> ifNot = {});

QString FirstOf(QStringList lines); // and their number, where a box with all of them could outgrow the screen

// For a question that comes by itself: the player beneath it takes the mouse, and keeps the keys. Enter means
// `standard`.
QDialog& WideAskBeside(QWidget* window, const QString& text, int buttons, TMessageButton standard,
    std::function<void(TMessageButton)> then);

// There is only one problem box at a time: the next takes its place.
void ShowProblemBox(const QString& text);
void CloseProblemBox();
