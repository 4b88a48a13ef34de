#include "platform/disc/IsoFolder.h"

#include <QtEndian>

#include <algorithm>
#include <optional>
#include <string_view>

// https://ecma-international.org/publications-and-standards/standards/ecma-119
namespace {

using Bytes = std::span<const std::byte>;

int Number(Bytes bytes, size_t at) { return std::to_integer<int>(bytes[at]); }

struct Record {
    IsoEntry Entry;
    int Length = 0;
    bool GoesOn = false; // a large file has several
};

// Section 9.1. Nothing: the sector has no more, or it is damaged.
std::optional<Record> ReadRecord(Bytes bytes)
{
    enum { Folder = 2, NotLast = 0x80 };
    constexpr size_t head = 33, place = 2, size = 10, flags = 25, nameLength = 32;
    if (bytes.size() < head || Number(bytes, 0) < int(head) + Number(bytes, nameLength)
        || size_t(Number(bytes, 0)) > bytes.size())
        return {};
    const Bytes name = bytes.subspan(head, size_t(Number(bytes, nameLength)));
    return Record {
        { QString::fromLatin1(reinterpret_cast<const char*>(name.data()), qsizetype(name.size())).section(';', 0, 0),
            qFromLittleEndian<uint32_t>(&bytes[place]), qFromLittleEndian<uint32_t>(&bytes[size]),
            (Number(bytes, flags) & Folder) != 0 },
        Number(bytes, 0), (Number(bytes, flags) & NotLast) != 0
    };
}

bool IsItselfOrParent(const QString& name) { return name.size() == 1 && name.front() <= QChar(1); }

} // namespace

IsoEntry RootOfIso(const ReadIsoSector& read)
{
    constexpr int64_t descriptor = 16; // section 8.4
    constexpr size_t root = 156;
    constexpr std::string_view mark = "\1CD001";
    std::array<std::byte, size_t(IsoSector)> sector;
    if (!read(descriptor, sector)
        || !std::ranges::equal(mark, std::span(sector).first(mark.size()), {}, [](char one) { return std::byte(one); }))
        return {};
    const auto record = ReadRecord(std::span(sector).subspan(root));
    return record ? record->Entry : IsoEntry();
}

std::vector<IsoEntry> EntriesOfIso(const ReadIsoSector& read, const IsoEntry& folder)
{
    constexpr int64_t mostSectors = 1024;
    std::vector<IsoEntry> entries;
    bool goesOn = false;
    for (int64_t i = 0; i < std::min(folder.Size / IsoSector, mostSectors); i++) {
        std::array<std::byte, size_t(IsoSector)> sector;
        if (!read(folder.Sector + i, sector))
            break;
        Bytes rest = sector;
        while (const auto record = ReadRecord(rest)) {
            rest = rest.subspan(size_t(record->Length));
            if (goesOn && record->Entry.Name == entries.back().Name)
                entries.back().Size += record->Entry.Size;
            else if (!IsItselfOrParent(record->Entry.Name))
                entries.push_back(record->Entry);
            goesOn = record->GoesOn && !entries.empty();
        }
    }
    return entries;
}
