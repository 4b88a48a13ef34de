#include "platform/text/FolderNames.h"

#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <algorithm>
#include <dirent.h>
#include <memory>

bool FolderName::IsFolder() const { return Kind == Unknown ? FolderExists(Name) : Kind == Folder; }

std::vector<FolderName> NamesIn(const QString& folder)
{
    std::vector<FolderName> names;
    const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(NativeName(folder).constData()), &closedir);
    const QString start = folder.endsWith(u'/') ? folder : folder + u'/';
    while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
        const QByteArrayView name(entry->d_name);
        const bool isKnown = entry->d_type != DT_UNKNOWN && entry->d_type != DT_LNK;
        const auto kind = entry->d_type == DT_DIR ? FolderName::Folder : FolderName::File;
        if (name != "." && name != "..")
            names.push_back({ start + NameFromNative(name), isKnown ? kind : FolderName::Unknown });
    }
    std::ranges::sort(names, [&](const FolderName& first, const FolderName& second) {
        const int order =
            CompareNatural(QStringView(first.Name).sliced(start.size()), QStringView(second.Name).sliced(start.size()));
        return order != 0 ? order < 0 : first.Name < second.Name;
    });
    return names;
}
