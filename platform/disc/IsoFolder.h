// The file system of a CD or of its image, with its short names, "MPEGAV" and "AVSEQ01.DAT", or the long ones that most
// discs have beside them. Of a damaged one it finds less; libiso9660 would fall over it.
#pragma once

#include <QString>

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

constexpr int64_t IsoSector = 2048; // bytes of data

struct IsoEntry {
    QString Name;
    int64_t Sector = 0, Size = 0; // where it begins; in bytes
    bool IsFolder = false;
    bool HasLongNames = false; // and so do those in it
};

using ReadIsoSector = std::function<bool(int64_t sector, std::span<std::byte> to)>; // false: it can't be read

IsoEntry RootOfIso(const ReadIsoSector& read);          // empty: there is no such file system
IsoEntry LongNamedRootOfIso(const ReadIsoSector& read); // else the same as the other
std::vector<IsoEntry> EntriesOfIso(const ReadIsoSector& read, const IsoEntry& folder);
