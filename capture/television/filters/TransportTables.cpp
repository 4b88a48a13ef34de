#include "capture/television/filters/TransportTables.h"

#include "core/streams/ByteReader.h"
#include "platform/text/CodePage.h"

#include <algorithm>

namespace {

constexpr int programmesPid = 0, servicesPid = 0x11, americanPid = 0x1FFB;
enum TTable { ProgrammeTable = 0, StreamTable = 2, ServiceTable = 0x42, TerrestrialTable = 0xC8, CableTable = 0xC9 };

bool IsPicture(int streamType)
{
    constexpr int types[] = { 0x01, 0x02, 0x10, 0x1B, 0x24, 0x42, 0x80, 0xEA };
    return std::ranges::count(types, streamType) > 0;
}

bool NeedsKey(QByteArrayView descriptors)
{
    constexpr uint32_t conditionalAccess = 0x09;
    bool isFound = false;
    for (TByteReader reader(descriptors); reader.Left() > 0; reader.Skip(reader.ReadByte()))
        isFound |= reader.ReadByte() == conditionalAccess;
    return isFound;
}

// EN 300 468, annex A: the first byte may name the table of characters.
QString TextOfStation(QByteArrayView bytes)
{
    constexpr int firstCharacter = 0x20;
    QByteArray text = bytes.toByteArray();
    QByteArray table = "ISO6937";
    if (!text.isEmpty() && uint8_t(text[0]) < firstCharacter) {
        const int code = text[0];
        const int longCode = code == 0x10 && text.size() > 2 ? uint8_t(text[2]) : 0;
        table = longCode                   ? "ISO-8859-" + QByteArray::number(longCode)
            : code >= 0x01 && code <= 0x0B ? "ISO-8859-" + QByteArray::number(code + 4)
            : code == 0x11                 ? QByteArray("UTF-16BE")
            : code == 0x12                 ? QByteArray("EUC-KR")
            : code == 0x13                 ? QByteArray("GB2312")
            : code == 0x14                 ? QByteArray("BIG5")
                                           : QByteArray("UTF-8");
        text.remove(0, longCode ? 3 : 1);
    }
    QString name = TextFromCodePage(text, table);
    name.removeIf([](QChar character) { return character.category() == QChar::Other_Control; }); // emphasis
    return name.trimmed();
}

} // namespace

int PidOf(std::span<const std::byte> packet) { return (int(packet[1]) & 0x1F) << 8 | int(packet[2]); }

// ---- sections -------------------------------------------------------------------------------------

void TTransportTables::Read(std::span<const std::byte> packet)
{
    const int pid = PidOf(packet);
    const bool isTable = pid == programmesPid || pid == servicesPid || pid == americanPid
        || std::ranges::count(programmes, pid, &TProgramme::MapPid);
    const int head = int(packet[3]);
    if (!isTable || !(head & 0x10))
        return;
    const size_t start = head & 0x20 ? 5 + size_t(packet[4]) : 4;
    if (start >= packet.size())
        return;
    const bool beginsUnit = (int(packet[1]) & 0x40) != 0;
    for (const QByteArray& section : sections[pid].Add(beginsUnit, packet.subspan(start))) {
        if (ChecksumOfSection(section) == 0)
            TakeSection(pid, QByteArrayView(section).chopped(TTableSections::ChecksumSize));
    }
}

void TTransportTables::TakeSection(int pid, QByteArrayView section)
{
    const int table = uint8_t(section[0]);
    if (pid == programmesPid && table == ProgrammeTable)
        TakeProgrammes(section);
    else if (pid == servicesPid && table == ServiceTable)
        TakeServices(section);
    else if (pid == americanPid && (table == TerrestrialTable || table == CableTable))
        TakeAmericanChannels(section);
    else if (table == StreamTable)
        TakeStreams(section);
}

// ---- tables ---------------------------------------------------------------------------------------

TProgramme* TTransportTables::Find(int number)
{
    const auto found = std::ranges::find(programmes, number, &TProgramme::Number);
    return found == programmes.end() ? nullptr : &*found;
}

void TTransportTables::TakeProgrammes(QByteArrayView section)
{
    TByteReader reader(section.sliced(TTableSections::HeadSize));
    while (reader.Left() > 0) {
        const int number = reader.ReadBE16(), pid = reader.ReadBE16() & 0x1FFF;
        if (TProgramme* known = Find(number))
            known->MapPid = pid;
        else if (number != 0) // which isn't a programme
            programmes.push_back({ number, pid, names[number] });
    }
}

void TTransportTables::TakeStreams(QByteArrayView section)
{
    TByteReader reader(section);
    reader.Skip(3);
    TProgramme* const programme = Find(reader.ReadBE16());
    if (!programme)
        return;
    reader.Skip(3);
    programme->Pids = { reader.ReadBE16() & 0x1FFF };
    programme->HasPicture = false;
    programme->IsEncrypted = NeedsKey(reader.View(reader.ReadBE16() & 0x0FFF));
    while (reader.Left() > 0) {
        programme->HasPicture |= IsPicture(reader.ReadByte());
        programme->Pids.push_back(reader.ReadBE16() & 0x1FFF);
        programme->IsEncrypted |= NeedsKey(reader.View(reader.ReadBE16() & 0x0FFF));
    }
}

void TTransportTables::TakeServices(QByteArrayView section)
{
    constexpr uint32_t serviceDescriptor = 0x48;
    TByteReader reader(section);
    reader.Skip(11);
    while (reader.Left() > 0) {
        const int number = reader.ReadBE16();
        reader.Skip(1);
        TByteReader about(reader.View(reader.ReadBE16() & 0x0FFF));
        while (about.Left() > 0) {
            const uint32_t tag = about.ReadByte();
            TByteReader descriptor(about.View(about.ReadByte()));
            if (tag != serviceDescriptor)
                continue;
            descriptor.Skip(1);
            descriptor.Skip(descriptor.ReadByte()); // who sends it
            names[number] = TextOfStation(descriptor.View(descriptor.ReadByte()));
            if (TProgramme* programme = Find(number))
                programme->Name = names[number];
        }
    }
}

void TTransportTables::TakeAmericanChannels(QByteArrayView section)
{
    TByteReader reader(section);
    reader.Skip(9);
    for (uint32_t left = reader.ReadByte(); left > 0 && reader.Left() > 0; left--) {
        const QByteArrayView name = reader.View(14);
        reader.Skip(10);
        const int number = reader.ReadBE16();
        reader.Skip(4);
        reader.Skip(reader.ReadBE16() & 0x03FF);
        names[number] = TextFromCodePage(name, "UTF-16BE").section(QChar(), 0, 0).trimmed();
        if (TProgramme* programme = Find(number))
            programme->Name = names[number];
    }
}

std::vector<std::byte> TableOfOne(const TProgramme& programme, int count)
{
    const auto high = [](int value) { return uint8_t(value >> 8); };
    const auto low = [](int value) { return uint8_t(value); };
    std::vector<uint8_t> packet { 0x47, 0x40, 0x00, uint8_t(0x10 | (count & 0x0F)), 0, ProgrammeTable, 0xB0, 13, 0, 1,
        0xC1, 0, 0, high(programme.Number), low(programme.Number), uint8_t(0xE0 | high(programme.MapPid)),
        low(programme.MapPid) };
    const uint32_t sum = ChecksumOfSection(QByteArrayView(packet).sliced(5));
    for (int shift = 24; shift >= 0; shift -= 8)
        packet.push_back(uint8_t(sum >> shift));
    packet.resize(TTransportTables::PacketSize, 0xFF);
    const auto* bytes = reinterpret_cast<const std::byte*>(packet.data());
    return { bytes, bytes + packet.size() };
}
