/*
 * Decides whether the tables in a disc's information files hold together. AreTablesWhole reads the
 * file of the whole disc, takes the number of title sets from it and then reads the file of each
 * set. AreWhole goes through a list of rows, each naming the place where a table's sector is
 * written and the function that checks that table. These functions work on a Table, a view that
 * remembers when something outside it was read. Views borrow the bytes that ReadTables returned,
 * so those must outlive the check.
 */
#include "platform/disc/DvdTables.h"

#include <QtEndian>

#include <algorithm>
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
    // The highest byte comes first: 01 02 reads as 258. One read past the end leaves isWhole false
    // for good, so a caller may read several numbers and ask once.
    uint32_t Number(size_t at, int size)
    {
        uint32_t number = 0;
        for (size_t i = at; i < at + size_t(size); i++)
            number = number << 8 | (i < bytes.size() ? bytes[i] : 0);
        isWhole &= at + size_t(size) <= bytes.size();
        return number;
    }
    // The part begins with an isWhole of its own, so what fails in it must come back as a
    // checker's answer.
    Table From(size_t at) const { return Table(at < bytes.size() ? bytes.subspan(at) : std::span<const uint8_t>()); }

    // Most tables say where their last byte is; some discs leave it at 0. `least`: of their head and rows.
    bool EndsAt(uint32_t last, size_t least)
    {
        // `last` counts from 0: 2047 means 2048 bytes.
        const size_t size = last ? size_t(last) + 1 : bytes.size();
        isWhole &= size <= bytes.size() && size >= least;
        if (isWhole)
            bytes = bytes.first(size);
        return isWhole;
    }
    void Demand(bool holds) { isWhole &= holds; }
    bool IsWhole() const { return isWhole; }

private:
    std::span<const uint8_t> bytes;
    bool isWhole = true;
};

bool IsWholeCommandTable(Table table)
{
    // Each command takes 8 bytes behind a head of 8: counts of 2, 1 and 0 need 32 bytes.
    const size_t count = size_t(table.Number(0, 2)) + table.Number(2, 2) + table.Number(4, 2);
    return count <= 255 && table.EndsAt(table.Number(6, 2), 8 + 8 * count);
}

// A chain of cells, with the commands around it.
bool IsWholeChain(Table chain)
{
    constexpr size_t head = 0xEC;
    const size_t programs = chain.Number(2, 1), cells = chain.Number(3, 1);
    const struct {
        size_t Place, Size;
    } parts[] = { { 0xE6, programs }, { 0xE8, cells * 24 }, { 0xEA, cells * 4 } };
    for (const auto& part : parts) {
        const size_t at = chain.Number(part.Place, 2);
        // A place of 0 will do only for a part without rows. With 2 programs and 3 cells the parts
        // are 2, 72 and 12 bytes long.
        chain.Demand(at == 0 ? part.Size == 0 : at >= head && at + part.Size <= chain.Size());
    }
    const size_t map = chain.Number(0xE6, 2);
    for (size_t i = 0; i < programs && map; i++)
        chain.Demand(chain.Number(map + i, 1) >= 1 && chain.Number(map + i, 1) <= cells);
    const size_t commands = chain.Number(0xE4, 2);
    return chain.IsWhole() && chain.Size() >= head
        && (commands == 0 || (commands >= head && IsWholeCommandTable(chain.From(commands))));
}

bool AreWholeChains(Table table)
{
    const size_t count = table.Number(0, 2);
    // EndsAt cuts the table down first, so that no chain can reach beyond it. Places count from
    // the table's start, and one that points into the head or the rows is refused below.
    if (!table.EndsAt(table.Number(4, 4), 8 + 8 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        const size_t at = table.Number(8 + 8 * i + 4, 4);
        if (at < 8 + 8 * count || !IsWholeChain(table.From(at)))
            return false;
    }
    return true;
}

// Menus, by languages.
bool AreWholeMenus(Table table)
{
    const size_t count = table.Number(0, 2);
    if (count == 0 || count > 99 || !table.EndsAt(table.Number(4, 4), 8 + 8 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        const size_t at = table.Number(8 + 8 * i + 4, 4);
        if (at < 8 + 8 * count || !AreWholeChains(table.From(at)))
            return false;
    }
    return true;
}

bool AreWholeTitles(Table table)
{
    const size_t count = table.Number(0, 2);
    return count > 0 && table.EndsAt(table.Number(4, 4), 8 + 12 * count);
}

// For each title, the place of its list of chapters.
bool AreWholeChapters(Table table)
{
    const size_t count = table.Number(0, 2);
    if (!table.EndsAt(table.Number(4, 4), 8 + 4 * count))
        return false;
    for (size_t i = 0; i < count; i++)
        table.Demand(table.Number(8 + 4 * i, 4) <= table.Size());
    return table.IsWhole();
}

struct Row {
    size_t Place; // of the sector where the table begins
    bool (*IsWhole)(Table table);
    bool IsNeeded;
};
constexpr Row discTables[] = { { 0xC4, AreWholeTitles, true }, { 0xC8, AreWholeMenus, false } };
constexpr Row setTables[] = { { 0xC8, AreWholeChapters, true }, { 0xCC, AreWholeChains, true },
    { 0xD0, AreWholeMenus, false } };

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
    // A short read leaves a shorter file and a failed one none, so numbers behind its end show up
    // as outside.
    bytes.resize(size_t(std::max<ssize_t>(got, 0)));
    return bytes;
}

bool AreWhole(const std::vector<uint8_t>& bytes, std::span<const Row> rows)
{
    Table file(bytes);
    for (const Row& row : rows) {
        const size_t sector = file.Number(row.Place, 4);
        if (sector == 0 ? row.IsNeeded : !row.IsWhole(file.From(sector * sectorSize)))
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
    // The first chain's place is in bytes, unlike the sectors in the rows. Both numbers read above
    // lie before the places in discTables, so a file that ends ahead of them is refused by
    // AreWhole.
    if (titleSets < 1 || titleSets > 99 || !AreWhole(about, discTables) || (first && !IsWholeChain(file.From(first))))
        return false;
    for (int set = 1; set <= titleSets; set++) {
        if (!AreWhole(ReadTables(disc, set), setTables))
            return false;
    }
    return true;
}
