/*
 * Finds the root folder of an ISO 9660 file system and lists what lies in a folder, reading
 * sectors through a function that the caller gives. A root comes from one of the volume
 * descriptors, and EntriesOfIso takes it, or a folder it has listed before, and walks the records
 * in its sectors. Whether names are long is noted in each entry, so that its own folder is later
 * read the same way. Lengths are checked before they are used, and what can't be read is left out.
 */
#include "platform/disc/IsoFolder.h"

#include <QtEndian>

#include <algorithm>
#include <optional>
#include <string_view>

// https://ecma-international.org/publications-and-standards/standards/ecma-119
// Long names: https://pismotec.com/cfs/jolspec.html
namespace {

using Bytes = std::span<const std::byte>;

int Number(Bytes bytes, size_t at) { return std::to_integer<int>(bytes[at]); }

struct Record {
    IsoEntry Entry;
    int Length = 0;
    bool GoesOn = false; // a large file has several
};

// One byte stands for the folder itself, or for the one above it.
QString NameFrom(Bytes bytes, bool isLong)
{
    const auto* const text = reinterpret_cast<const char*>(bytes.data());
    // A name of one byte is taken as it is even among long ones, since IsItselfOrParent knows the
    // two special entries by it. The version goes: "AVSEQ01.DAT;1" becomes "AVSEQ01.DAT".
    if (!isLong || bytes.size() < 2)
        return QString::fromLatin1(text, qsizetype(bytes.size())).section(';', 0, 0);
    QString name;
    for (size_t at = 0; at + 2 <= bytes.size(); at += 2)
        name += QChar(qFromBigEndian<uint16_t>(text + at));
    return name.section(';', 0, 0);
}

// Section 9.1. Nothing: the sector has no more, or it is damaged.
std::optional<Record> ReadRecord(Bytes bytes, bool isLong)
{
    enum { Folder = 2, NotLast = 0x80 };
    constexpr size_t head = 33, place = 2, size = 10, flags = 25, nameLength = 32;
    // A record with a name of 12 bytes must be at least 45 long and end within the bytes given.
    // The zeros after the last record fail this too, which ends the loop in EntriesOfIso; one that
    // passes moves that loop on by at least 33 bytes.
    if (bytes.size() < head || Number(bytes, 0) < int(head) + Number(bytes, nameLength)
        || size_t(Number(bytes, 0)) > bytes.size())
        return {};
    const Bytes name = bytes.subspan(head, size_t(Number(bytes, nameLength)));
    return Record { { NameFrom(name, isLong), qFromLittleEndian<uint32_t>(&bytes[place]),
                        qFromLittleEndian<uint32_t>(&bytes[size]), (Number(bytes, flags) & Folder) != 0, isLong },
        Number(bytes, 0), (Number(bytes, flags) & NotLast) != 0 };
}

constexpr int64_t firstDescriptor = 16;
enum DescriptorKind { PlainNames = 1, LongNames = 2 };

// Section 8.4 and 8.5. Nothing: there is no descriptor of that kind.
std::optional<IsoEntry> RootIn(const ReadIsoSector& read, int64_t descriptor, DescriptorKind kind)
{
    constexpr size_t encoding = 88, root = 156;
    constexpr std::string_view mark = "CD001", wide = "%/";
    std::array<std::byte, size_t(IsoSector)> sector;
    const auto has = [&](size_t at, std::string_view text) {
        return std::ranges::equal(
            text, std::span(sector).subspan(at, text.size()), {}, [](char one) { return std::byte(one); });
    };
    // The read comes first, as the buffer holds nothing of use before it.
    if (!read(descriptor, sector) || Number(sector, 0) != kind || !has(1, mark)
        || (kind == LongNames && !has(encoding, wide)))
        return {};
    const auto record = ReadRecord(std::span(sector).subspan(root), kind == LongNames);
    return record ? std::optional(record->Entry) : std::nullopt;
}

bool IsItselfOrParent(const QString& name) { return name.size() == 1 && name.front() <= QChar(1); }

} // namespace

// Without a descriptor the entry has size 0, so EntriesOfIso lists nothing for it.
IsoEntry RootOfIso(const ReadIsoSector& read) { return RootIn(read, firstDescriptor, PlainNames).value_or(IsoEntry()); }

IsoEntry LongNamedRootOfIso(const ReadIsoSector& read)
{
    constexpr int64_t mostDescriptors = 16;
    // Looks at sectors 17 to 31. One that can't be read or is of another kind is passed over and
    // doesn't end the search.
    for (int64_t sector = firstDescriptor + 1; sector < firstDescriptor + mostDescriptors; sector++) {
        if (const auto root = RootIn(read, sector, LongNames))
            return *root;
    }
    return RootOfIso(read);
}

std::vector<IsoEntry> EntriesOfIso(const ReadIsoSector& read, const IsoEntry& folder)
{
    constexpr int64_t mostSectors = 1024;
    std::vector<IsoEntry> entries;
    bool goesOn = false;
    // The size comes from the disc, so a wrong one could keep the drive busy for very long; the
    // limit stops at 2 MiB of records.
    for (int64_t i = 0; i < std::min(folder.Size / IsoSector, mostSectors); i++) {
        std::array<std::byte, size_t(IsoSector)> sector;
        // What was found in the sectors before is still returned.
        if (!read(folder.Sector + i, sector))
            break;
        Bytes rest = sector;
        while (const auto record = ReadRecord(rest, folder.HasLongNames)) {
            rest = rest.subspan(size_t(record->Length));
            // The parts of a large file become one entry, which keeps the first sector and adds up
            // the sizes. goesOn is set only when there are entries, so there is a last one to
            // compare with.
            if (goesOn && record->Entry.Name == entries.back().Name)
                entries.back().Size += record->Entry.Size;
            else if (!IsItselfOrParent(record->Entry.Name))
                entries.push_back(record->Entry);
            goesOn = record->GoesOn && !entries.empty();
        }
    }
    return entries;
}
