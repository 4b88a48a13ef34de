// The names under which lists hold what lies in an archive, or in the image of a disc: "zip:///films/a.zip,3" is its
// fourth entry.
#pragma once

#include "platform/graph/Result.h"

#include <QString>

#include <optional>

struct TArchiveEntry {
    enum TKind { Zip, Rar, Iso };
    TKind Kind = Zip;
    QString Archive;
    int Index = 0;

    QString Name() const;
};

std::optional<TArchiveEntry> ParseArchiveEntry(const QString& name); // none: it is another kind of name
bool MayBeDiscImage(const QString& fileName);                        // looks at nothing but the name
inline bool IsInArchive(const QString& name) { return ParseArchiveEntry(name).has_value(); }

// Why an entry doesn't open.
constexpr Result E_ARCHIVE_LOCKED = Code(0x80071772);
constexpr Result E_ARCHIVE_UNSUPPORTED = Code(0x80070032); // packed in a way that nobody here knows
constexpr Result E_ARCHIVE_DAMAGED = Code(0x80070570);
constexpr Result E_DISK_FULL = Code(0x80070070);   // it can't be unpacked
constexpr Result E_CANNOT_MAKE = Code(0x80070052); // for want of a file to unpack it into
