// forms/tools/FileQuestion.h
// Plain file dialogs in the person's language. They are shown and not waited for.
#pragma once

#include <QStringList>

#include <functional>

class QFileDialog;
class QWidget;

struct TFileQuestion {
    enum TKind { OneFile, Files, Folder, NewFile };

    TKind Kind = OneFile;
    QString Caption = {}; // empty: "Open", or "Save"
    QString Filter = {};  // "label|*.avi;*.mkv|other label|*.*"
    QString Start = {};   // a folder with its "/", or a file that is proposed
};

// `then` hears nothing of a question that was cancelled.
QFileDialog& AskForFiles(QWidget* owner, const TFileQuestion& question, std::function<void(const QStringList&)> then);

void PrepareFileDialog(QFileDialog& dialog, const TFileQuestion& question); // for one with more in it
