// Plain file dialogs in the person's language. They are shown and not waited for.
#pragma once

#include "platform/text/Files.h"

#include <QStringList>

#include <functional>

class QFileDialog;
class QObject;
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

// About a file that is there, where no dialog has asked: see WideAsk.
void AskToReplace(QObject* receiver, const QString& fileName, std::function<void()> then);

// For a dialog with more in it. It begins in the home folder.
void PrepareFileDialog(QFileDialog& dialog, const TFileQuestion& question);

// Leads a dialog to the folder or file that a worker finds, and shows it then. Where a file system keeps the worker
// waiting, the dialog is shown after half a second and stays where it is.
using TPlaceFinder = std::function<std::optional<FileEntry>()>;
void ShowWhenFound(QFileDialog& dialog, TPlaceFinder find);
TPlaceFinder FirstPlaceOf(const QStringList& names); // that is a folder, or stands in one
