// The names of what is captured, and files that never take the place of another.
#pragma once

#include <QFile>

#include <stdexcept>

struct TPlayer;

// What a person is told when a file can't be made.
struct ECaptureFailure : std::runtime_error {
    explicit ECaptureFailure(const QString& text);
    static ECaptureFailure OfFile(const QString& name, const QString& why = qt_error_string(errno));
    static ECaptureFailure OfRest(const QString& name, const QString& why); // the file holds what came before
    static ECaptureFailure OfEncoder(const QString& fileName);

    QString Text;
};

// Both with their "/".
QString StoredFolder(const QString& stored);    // what a setting means
QString CaptureFolderOf(const TPlayer& player); // the usual one where a person has emptied the field

// One name in a folder, whatever the text holds, and short enough for numbers and an extension to follow.
QString SafeFileName(const QString& text);
QString TitleOfMedia(const QString& fileName); // such a name for a file or an address, without its extension

QString NameOfItem(const TPlayer& player); // such a name for what plays: its file, its channel or its camera

// Opens a new file for writing, and makes its folders. Where the name is taken a number is added: "a (2).mkv".
// Answers with the name, or throws.
QString CreateNewFile(QFile& file, const QString& wanted);

// False: the disk is full or gone, and the file's errorString says so.
bool WriteAll(QFile& file, QByteArrayView bytes);

// Waits until the disk has all of it, and throws where it doesn't get it: into a file on a stick that was pulled out
// one can go on writing.
void CheckArrived(const QString& name);

QString PictureSavedText(const QString& fileName);
QString FileSavedText(const QString& fileName);
