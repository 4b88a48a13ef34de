// What stands in a folder, without touching it: behind a name may be a server that is slow, or gone.
#pragma once

#include "platform/text/Files.h"

struct FolderName {
    enum TKind { File, Folder, Unknown }; // as far as the folder itself says: of a link it says nothing

    QString Name; // the whole path
    TKind Kind = Unknown;

    bool operator==(const FolderName&) const = default;
    bool MayBeFile() const { return Kind != Folder; }
    bool IsFolder() const; // looks at it where that is unknown: see LookShortly
};

std::vector<FolderName> NamesIn(const QString& folder); // the same as ListFolder has

// Only those that aren't spelled the same in all code pages, without their folder and in no order: a thousand lists
// that lie in one folder each ask for them.
QStringList NamesBeyondAscii(const QString& folder);

// Nothing, too, where the file system hasn't answered after a second.
std::optional<FileEntry> LookShortly(const QString& name);

// Of a file that isn't found: it is on a stick that was pulled out, or on a share that isn't connected now.
bool IsOfAbsentDisk(const QString& name);
