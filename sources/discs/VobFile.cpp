#include "sources/discs/VobFile.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QtEndian>

#include <algorithm>
#include <map>
#include <set>

// ---- one file -------------------------------------------------------------------------------------

bool TLBAFile::Open(const QString& fileName)
{
    const auto opened = std::make_shared<PatientFile>();
    {
        std::lock_guard hold(lock);
        file = opened;
        opened->Interrupt(isInterrupted);
    }
    if (Succeeded(opened->Open(fileName)))
        return true;
    Close();
    return false;
}

void TLBAFile::Close()
{
    std::lock_guard hold(lock);
    file.reset();
}

size_t TLBAFile::ReadSectors(int64_t first, std::span<std::byte> to)
{
    size_t actual = 0;
    if (!file || Failed(file->Read(first * SectorSize, to, actual)))
        return 0;
    return actual / SectorSize;
}

void TLBAFile::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    isInterrupted = interrupted;
    if (file)
        file->Interrupt(interrupted);
}

// ---- the set --------------------------------------------------------------------------------------

// The table of cells says where each lies, and of which film it is: only within one does the clock run on.
// http://dvd.sourceforge.net/dvdinfo/ifo.html
void TVobFile::ReadFilms(std::span<const std::byte> table)
{
    constexpr size_t place = 0xE0, head = 8, row = 12, mostSectors = 512, mostFilms = 32;
    const auto number = [](std::span<const std::byte> bytes, size_t at) {
        return qFromBigEndian<uint32_t>(bytes.data() + at);
    };
    films.clear();
    std::vector<std::byte> cells(mostSectors * TLBAFile::SectorSize);
    cells.resize(file.ReadSectors(number(table, place), cells) * TLBAFile::SectorSize);
    if (cells.size() < head)
        return;
    std::map<int64_t, int> filmAt;
    const size_t end = std::min<size_t>(cells.size(), size_t(number(cells, 4)) + 1);
    for (size_t at = head; at + row <= end; at += row)
        filmAt[number(cells, at + 4)] = int(number(cells, at) >> 16);
    std::set<int> seen;
    int last = -1;
    for (const auto& [sector, film] : filmAt) {
        if (std::exchange(last, film) == film)
            continue;
        films.push_back(sector);
        if (!seen.insert(film).second || films.size() > mostFilms) { // angles lie between each other
            films.clear();
            return;
        }
    }
}

bool TVobFile::Open(const QString& ifoName)
{
    constexpr int mostParts = 100;
    constexpr std::string_view mark = "DVDVIDEO-VTS";
    std::array<std::byte, TLBAFile::SectorSize> table {};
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
        if (found->Size % TLBAFile::SectorSize != 0)
            return false;
        if (found->Size > 0)
            parts.push_back({ found->Name, end, end + found->Size / TLBAFile::SectorSize });
        end += found->Size / TLBAFile::SectorSize;
        if (number == 0)
            start = end;
    }
    if (!films.empty() && (films.front() != 0 || films.back() >= end - start))
        films.clear();
    return end > start;
}

size_t TVobFile::ReadSectors(int64_t first, std::span<std::byte> to)
{
    const int64_t at = start + first;
    const auto part = std::ranges::upper_bound(parts, at, {}, &TPart::End);
    if (first < 0 || part == parts.end())
        return 0;
    if (openPart != &*part) {
        openPart = nullptr;
        if (!file.Open(part->FileName))
            return 0;
        openPart = &*part;
    }
    const size_t left = size_t((part->End - at) * TLBAFile::SectorSize);
    return file.ReadSectors(at - part->Start, to.first(std::min(left, to.size())));
}
