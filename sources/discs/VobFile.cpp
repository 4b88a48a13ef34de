/*
 * Joins the numbered files of a title set into one row of sectors and learns from its table where
 * each film begins. TVobFile::Open checks the table, has ReadFilms evaluate it and then lists the
 * parts. ReadSectors later maps a sector to its part and keeps only that one open. A single
 * TSectorFile serves the table and all parts, so the table must be closed first. Its lock guards
 * the file pointer and the interruption, not the reading itself.
 */
#include "sources/discs/VobFile.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QtEndian>

#include <algorithm>
#include <map>
#include <optional>
#include <set>

// ---- one file -------------------------------------------------------------------------------------

bool TSectorFile::Open(const QString& fileName)
{
    const auto opened = std::make_shared<PatientFile>();
    opened->PassOverSpots();
    {
        std::lock_guard hold(lock);
        file = opened;
        // The file is in place before it opens, and takes over an earlier interruption, so that
        // Interrupt also reaches an Open that is waiting. For the same reason Open runs outside
        // the lock.
        opened->Interrupt(isInterrupted);
    }
    if (Succeeded(opened->Open(fileName)))
        return true;
    Close();
    return false;
}

void TSectorFile::Close()
{
    std::lock_guard hold(lock);
    file.reset();
}

size_t TSectorFile::ReadSectors(int64_t first, std::span<std::byte> to)
{
    size_t actual = 0;
    // Read without the lock, or Interrupt would have to wait for the very read it should end.
    if (!file || Failed(file->Read(first * SectorSize, to, actual)))
        return 0;
    return actual / SectorSize;
}

void TSectorFile::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    isInterrupted = interrupted;
    if (file)
        file->Interrupt(interrupted);
}

// ---- the set --------------------------------------------------------------------------------------

// One table says where the cells lie, and of which film each is; another where the units begin, which are up to a
// second long. http://dvd.sourceforge.net/dvdinfo/ifo.html
void TVobFile::ReadFilms(std::span<const std::byte> head)
{
    constexpr size_t cellsPlace = 0xE0, unitsPlace = 0xE4, cellsHead = 8, unitsHead = 4, cellRow = 12;
    constexpr size_t mostFilms = 1000;
    const auto number = [](std::span<const std::byte> bytes, size_t at) {
        return qFromBigEndian<uint32_t>(bytes.data() + at);
    };
    const auto read = [&](size_t place, size_t headSize) {
        constexpr size_t mostSectors = 512;
        std::vector<std::byte> table(mostSectors * TSectorFile::SectorSize);
        table.resize(file.ReadSectors(number(head, place), table) * TSectorFile::SectorSize);
        // The last word of each table's head gives the offset of its last byte, hence the 1. A
        // table that can't be read stays empty and yields no films.
        if (!table.empty())
            table.resize(std::min<size_t>(table.size(), size_t(number(table, headSize - 4)) + 1));
        return table;
    };
    films.clear();
    const std::vector<std::byte> cells = read(cellsPlace, cellsHead), units = read(unitsPlace, unitsHead);
    // Sorted by sector, because the table needn't list the cells in the order in which they lie.
    std::map<int64_t, uint32_t> filmAt;
    for (size_t at = cellsHead; at + cellRow <= cells.size(); at += cellRow)
        filmAt[number(cells, at + 4)] = number(cells, at) >> 16;
    std::set<uint32_t> seen;
    std::optional<uint32_t> last;
    for (const auto& [sector, film] : filmAt) {
        // Neighbouring cells of one film become one entry: cells at 0 and 500 of film 1 and at 900
        // of film 2 give films at 0 and 900.
        if (last == film)
            continue;
        last = film;
        films.push_back({ sector, sector });
        // A film that turns up again after another has no single range. Then no films are listed,
        // and the clocks stay as they are.
        if (!seen.insert(film).second || films.size() > mostFilms) { // angles lie between each other
            films.clear();
            return;
        }
    }
    for (size_t at = unitsHead; at + 4 <= units.size() && !films.empty(); at += 4) {
        const int64_t unit = number(units, at);
        const auto next = std::ranges::upper_bound(films, unit, {}, &TFilm::Start);
        // With films at 0 and 900, units at 0, 400, 880, 900 and 1200 make 880 and 1200 the last
        // ones.
        if (next != films.begin())
            std::prev(next)->LastUnit = std::max(std::prev(next)->LastUnit, unit);
    }
}

bool TVobFile::Open(const QString& ifoName)
{
    constexpr int mostParts = 100;
    constexpr std::string_view mark = "DVDVIDEO-VTS";
    std::array<std::byte, TSectorFile::SectorSize> table {};
    const bool isTable = file.Open(ifoName) && file.ReadSectors(0, table) == 1
        && std::ranges::equal(mark, std::span(table).first(mark.size()), {}, [](char one) { return std::byte(one); });
    if (isTable)
        ReadFilms(table);
    file.Close();
    if (!isTable)
        return false;
    const std::vector<FileEntry> folder = ListFolder(FolderOfFile(ifoName));
    const QString base = WithExtension(NameInFolder(ifoName), u"").chopped(1); // "VTS_01_"
    for (int number = 0; number < mostParts; number++) {
        const QString name = base + QString::number(number) + ".vob";
        const auto found = std::ranges::find_if(folder, [&](const FileEntry& entry) {
            return !entry.IsFolder && NameInFolder(entry.Name).compare(name, Qt::CaseInsensitive) == 0;
        });
        if (found == folder.end()) {
            if (number > 0)
                break;
            continue; // a set may have no menus
        }
        if (found->Size % TSectorFile::SectorSize != 0)
            return false;
        // An empty file covers no sector and gets no part.
        if (found->Size > 0)
            parts.push_back({ found->Name, end, end + found->Size / TSectorFile::SectorSize });
        end += found->Size / TSectorFile::SectorSize;
        // Part 0 holds the menus. If it has 100 sectors, the titles' sector 0 is sector 100 of the
        // whole row; without it, both counts agree.
        if (number == 0)
            start = end;
    }
    return end > start;
}

size_t TVobFile::ReadSectors(int64_t first, std::span<std::byte> to)
{
    const int64_t at = start + first;
    // The first part that ends behind the sector holds it, as the parts adjoin. With ends at 100
    // and 600, sector 100 falls into the second.
    const auto part = std::ranges::upper_bound(parts, at, {}, &TPart::End);
    if (first < 0 || part == parts.end())
        return 0;
    if (openPart != &*part) {
        // Opening gives up the file held before, so after a failure no part may count as open, and
        // the next read tries again.
        openPart = nullptr;
        if (!file.Open(part->FileName))
            return 0;
        openPart = &*part;
    }
    // A read never crosses into the next part: 10 sectors before the end, a request for 16 yields
    // 10, and the caller has to ask again.
    const size_t left = size_t((part->End - at) * TSectorFile::SectorSize);
    return file.ReadSectors(at - part->Start, to.first(std::min(left, to.size())));
}
