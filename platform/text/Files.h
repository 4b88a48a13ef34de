// The only place that opens, lists and tests a person's files: Qt's own classes lose names that aren't UTF-8.
// Every call may block for as long as the file system does, so callers with a window use a worker.
#pragma once

#include <QFile>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <optional>
#include <vector>

struct FileEntry {
    QString Name; // the whole path
    bool IsFolder = false;
    int64_t Size = 0;
    int64_t Modified = 0;              // seconds since 1970
    uint64_t Device = 0, Identity = 0; // the same for two names of one file; folder walks stop at a cycle by it

    bool operator==(const FileEntry&) const = default;
};

std::optional<FileEntry> LookAt(const QString& name);
bool FileExists(const QString& name); // a file, not a folder
bool FolderExists(const QString& name);
bool IsClosed(const QString& name); // to this person: the file, the folder, or one on the way to it

// What a folder holds, in the order of names; hidden entries too.
std::vector<FileEntry> ListFolder(const QString& folder);

// The existing entry that equals `name` but for its case, or an empty text. An exact one goes first.
QString FindIgnoringCase(const QString& name);

// Where one of these fails, errno says why.
bool OpenFile(QFile& file, const QString& name, QIODevice::OpenMode mode);
std::optional<QByteArray> ReadFile(const QString& name, int64_t atMost = 64 << 20); // none: missing or larger

// Writes a temporary file beside it and renames that, so a reader sees the old one or the new one. Where the folder
// refuses that, the file itself is written.
bool WriteFile(const QString& name, QByteArrayView bytes, QString* error = nullptr);
void RemoveUnfinished(const QString& name); // temporary files of this one that a killed program left

bool RemoveFile(const QString& name);
bool RenameFile(const QString& from, const QString& to); // never over another file
bool MakeFolders(const QString& folder);

// The folders of the player, each with its "/" at the end. What it ships is looked up in the user's first, then
// among the shipped; writing goes to the user's. With "VTLCfg.ini" beside the program both are that folder,
// unless the settings in it say otherwise.
QString ProgramFolder();
QString SharedFolder();  // "share/", beside which the player was installed; empty: it wasn't
QString ShippedFolder(); // "vantorel/" there, or "data/" beside the program
QString UserFolder();
bool IsPortable();
void SetPortable(bool portable);
void SetFoldersForTests(const QString& program, const QString& user);
QString FindShipped(const QString& relativeName);                  // ignores case; empty when there is none
std::vector<FileEntry> ListShipped(const QString& relativeFolder); // both merged, the user's entry wins
