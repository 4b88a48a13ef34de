// Asking for files. The dialogs are shown and not waited for.
#pragma once

#include "platform/text/Files.h"

#include <QStringList>

#include <functional>

class QObject;
class QWidget;
class TFileDialog;

struct TFileQuestion {
    enum TKind { OneFile, Files, Folder, NewFile };

    TKind Kind = OneFile;
    QString Caption = {}; // empty: "Open", or "Save"
    QString Filter = {};  // "label|*.avi;*.mkv|other label|*.*"
    QString Start = {};   // a folder with its "/", or a file that is proposed
    bool AsksToReplace = true;
    bool MakesFolder = false;  // that of Start
    bool ProposesFree = false; // "Copy (2) of film.srt" where Start is taken
};

// `then` hears nothing of a question that was cancelled.
TFileDialog& AskForFiles(QWidget* owner, const TFileQuestion& question, std::function<void(const QStringList&)> then);

// About a file that is there, where no dialog has asked: see WideAsk. Enter keeps it.
void AskToReplace(
    QObject* receiver, const QString& fileName, std::function<void()> then, std::function<void()> ifKept = {});

QString FreeName(const QString& wanted); // "Copy (2) of film.srt" where that is taken; it may block

// Leads a dialog to the folder or file that a worker finds, and shows it then. Where a file system keeps the worker
// waiting, the dialog is shown after half a second and stays where it is.
using TPlaceFinder = std::function<std::optional<FileEntry>()>;
void ShowWhenFound(TFileDialog& dialog, TPlaceFinder find);
TPlaceFinder FirstPlaceOf(const QStringList& names); // that is a folder, or stands in one
