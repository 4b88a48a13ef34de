#include "platform/disc/DvdTables.h"

#include <QtEndian>

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// http://dvd.sourceforge.net/dvdinfo/ifo.html has all that follows.
namespace {

constexpr size_t sectorSize = 2048;

// A part of a file. What lies outside reads as 0, and is remembered.
class Table {
public:
    explicit Table(std::span<const uint8_t> bytes)
        : bytes(bytes)
    {
    }

    size_t Size() const { return bytes.size(); }
    uint32_t Number(size_t at, int size)
    {
        uint32_t number = 0;
        for (size_t i = at; i < at + size_t(size); i++)
            number = number << 8 | (i < bytes.size() ? bytes[i] : 0);
        isWhole &= at + size_t(size) <= bytes.size();
        return number;
    }
    Table From(size_t at) const { return Table(at < bytes.size() ? bytes.subspan(at) : std::span<const uint8_t>()); }

    // Most tables say where their last byte is. `least`: of their head and rows.
    bool EndsAt(uint32_t last, size_t least)
    {
        isWhole &= last < bytes.size() && size_t(last) + 1 >= least;
        if (isWhole)
            bytes = bytes.first(size_t(last) + 1);
        return isWhole;
    }
    void Demand(bool holds) { isWhole &= holds; }
    bool IsWhole() const { return isWhole; }

private:
    std::span<const uint8_t> bytes;
    bool isWhole = true;
};

using Check = bool (*)(Table table, int titleSets);

bool IsWholeCommandTable(Table table)
{
    const size_t count = size_t(table.Number(0, 2)) + table.Number(2, 2) + table.Number(4, 2);
    return count <= 255 && table.EndsAt(table.Number(6, 2), 8 + 8 * count);
}

// A chain of cells, with the commands around it.
bool IsWholeChain(Table chain, int)
{
    constexpr size_t head = 0xEC;
    const size_t programs = chain.Number(2, 1), cells = chain.Number(3, 1);
    const struct {
        size_t Place, Size;
    } parts[] = { { 0xE6, programs }, { 0xE8, cells * 24 }, { 0xEA, cells * 4 } };
    for (const auto& part : parts) {
        const size_t at = chain.Number(part.Place, 2);
        chain.Demand(at == 0 ? part.Size == 0 : at >= head && at + part.Size <= chain.Size());
    }
    const size_t map = chain.Number(0xE6, 2);
    for (size_t i = 0; i < programs && map; i++)
        chain.Demand(chain.Number(map + i, 1) >= 1 && chain.Number(map + i, 1) <= cells);
    const size_t commands = chain.Number(0xE4, 2);
    return chain.IsWhole() && chain.Size() >= head
        && (commands == 0 || (commands >= head && IsWholeCommandTable(chain.From(commands))));
}

bool AreWholeChains(Table table, int)
{
    const size_t count = table.Number(0, 2);
    if (!table.EndsAt(table.Number(4, 4), 8 + 8 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        const size_t at = table.Number(8 + 8 * i + 4, 4);
        if (at < 8 + 8 * count || !IsWholeChain(table.From(at), 0))
            return false;
    }
    return true;
}

// Menus, by languages.
bool AreWholeMenus(Table table, int)
{
    const size_t count = table.Number(0, 2);
    if (count == 0 || count > 99 || !table.EndsAt(table.Number(4, 4), 8 + 8 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        const size_t at = table.Number(8 + 8 * i + 4, 4);
        if (at < 8 + 8 * count || !AreWholeChains(table.From(at), 0))
            return false;
    }
    return true;
}

bool AreWholeTitles(Table table, int titleSets)
{
    const size_t count = table.Number(0, 2);
    if (count == 0 || count > 99 || !table.EndsAt(table.Number(4, 4), 8 + 12 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        const int set = int(table.Number(8 + 12 * i + 6, 1)), number = int(table.Number(8 + 12 * i + 7, 1));
        table.Demand(set >= 1 && set <= titleSets && number >= 1 && number <= 99);
    }
    return table.IsWhole();
}

// For each title, where each chapter begins: a chain and a program of it.
bool AreWholeChapters(Table table, int)
{
    const size_t count = table.Number(0, 2);
    if (count == 0 || count > 99 || !table.EndsAt(table.Number(4, 4), 8 + 4 * count))
        return false;
    size_t before = 8 + 4 * count;
    for (size_t i = 0; i <= count; i++) {
        const size_t at = i < count ? table.Number(8 + 4 * i, 4) : table.Size();
        table.Demand(i == 0 ? at == before : at > before && (at - before) % 4 == 0);
        before = at;
    }
    return table.IsWhole();
}

bool AreWholeCells(Table table, int)
{
    return table.EndsAt(table.Number(4, 4), 8 + 12) && (table.Size() - 8) % 12 == 0;
}
bool AreWholeUnits(Table table, int) { return table.EndsAt(table.Number(0, 4), 4) && (table.Size() - 4) % 4 == 0; }

// Rows of this table say where others begin.
template <size_t head, size_t rowSize, size_t place> bool AreWholeRows(Table table, int)
{
    const size_t count = table.Number(head == 8 ? 0 : 2, 2);
    if (!table.EndsAt(table.Number(4, 4), head + rowSize * count))
        return false;
    for (size_t i = 0; i < count; i++)
        table.Demand(table.Number(head + rowSize * i + place, 4) < table.Size());
    return table.IsWhole();
}

struct Row {
    size_t Place; // of the sector where the table begins
    Check IsWhole;
    bool IsNeeded = false;
};
constexpr Row discTables[] = { { 0xC4, AreWholeTitles, true }, { 0xC8, AreWholeMenus }, { 0xD0, AreWholeRows<8, 4, 0> },
    { 0xD8, AreWholeCells }, { 0xDC, AreWholeUnits } };
constexpr Row setTables[] = { { 0xC8, AreWholeChapters, true }, { 0xCC, AreWholeChains, true }, { 0xD0, AreWholeMenus },
    { 0xD4, AreWholeRows<8, 4, 0> }, { 0xD8, AreWholeCells }, { 0xDC, AreWholeUnits }, { 0xE0, AreWholeCells, true },
    { 0xE4, AreWholeUnits, true } };

std::vector<uint8_t> ReadTables(dvd_reader_t* disc, int titleSet)
{
    constexpr ssize_t mostSectors = 8192;
    const std::unique_ptr<dvd_file_t, decltype(&DVDCloseFile)> file(
        DVDOpenFile(disc, titleSet, DVD_READ_INFO_FILE), DVDCloseFile);
    const ssize_t sectors = file ? DVDFileSize(file.get()) : 0;
    if (sectors <= 0 || sectors > mostSectors)
        return {};
    std::vector<uint8_t> bytes(size_t(sectors) * sectorSize);
    const ssize_t got = DVDReadBytes(file.get(), bytes.data(), bytes.size());
    bytes.resize(size_t(std::max<ssize_t>(got, 0)));
    return bytes;
}

bool AreWhole(const std::vector<uint8_t>& bytes, std::span<const Row> rows, int titleSets)
{
    Table file(bytes);
    for (const Row& row : rows) {
        const size_t sector = file.Number(row.Place, 4);
        if (sector == 0 ? row.IsNeeded : !row.IsWhole(file.From(sector * sectorSize), titleSets))
            return false;
    }
    return file.IsWhole();
}

} // namespace

bool AreTablesWhole(dvd_reader_t* disc)
{
    constexpr size_t countPlace = 0x3E, firstChain = 0x84;
    const std::vector<uint8_t> about = ReadTables(disc, 0);
    Table file(about);
    const int titleSets = int(file.Number(countPlace, 2));
    const size_t first = file.Number(firstChain, 4);
    if (titleSets < 1 || titleSets > 99 || !AreWhole(about, discTables, titleSets)
        || (first && !IsWholeChain(file.From(first), 0)))
        return false;
    for (int set = 1; set <= titleSets; set++) {
        if (!AreWhole(ReadTables(disc, set), setTables, titleSets))
            return false;
    }
    return true;
}
