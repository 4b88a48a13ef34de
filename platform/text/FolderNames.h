// What stands in a folder, without touching it: behind a name may be a server that is slow, or gone.
#pragma once

#include <QString>

#include <vector>

struct FolderName {
    enum TKind { File, Folder, Unknown }; // as far as the folder itself says

    QString Name; // the whole path
    TKind Kind = Unknown;

    bool IsFolder() const; // where the kind is unknown, as of links, it may take long; so look at the name first
};

std::vector<FolderName> NamesIn(const QString& folder); // the same as ListFolder has
