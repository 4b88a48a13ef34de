/*
 * Presents a sound track as one run of bytes: a header of 44 bytes made up in memory, then the
 * track's sectors as the drive gives them. OpenTrack must succeed before Read gives anything. Read
 * takes each piece from the header or from the block of sectors that Fill keeps between calls. The
 * flag that Interrupt sets is atomic, so another thread can end a long Read.
 */
#include "sources/discs/CDDAStream.h"

#include "platform/disc/DiscTrack.h"

#include <QtEndian>

#include <cstring>

namespace {

// http://soundfile.sapp.org/doc/WaveFormat/
std::array<std::byte, 44> WaveHeader(int64_t dataSize)
{
    // The members add up to 44 bytes without padding; with another size, bit_cast wouldn't
    // compile.
    struct {
        char Riff[4] = { 'R', 'I', 'F', 'F' };
        quint32_le RiffSize;
        char Wave[8] = { 'W', 'A', 'V', 'E', 'f', 'm', 't', ' ' };
        quint32_le FormatSize { 16 };
        quint16_le Format { 1 }, Channels { 2 };
        quint32_le Rate { 44100 }, BytesOfSecond { 176400 };
        quint16_le BlockAlign { 4 }, Bits { 16 };
        char Data[4] = { 'd', 'a', 't', 'a' };
        quint32_le DataSize;
    } header;
    // Counts what follows this field: the sound and the header's 44 bytes less its first 8.
    header.RiffSize = uint32_t(dataSize + 36);
    header.DataSize = uint32_t(dataSize);
    return std::bit_cast<std::array<std::byte, 44>>(header);
}

} // namespace

bool TCDDAStream::OpenTrack(const QString& fileName)
{
    const bool wasOpen = disc != nullptr;
    disc.reset();
    dataSize = 0;
    const auto asked = wasOpen ? std::nullopt : FindDiscTrack(fileName);
    auto opened = asked && asked->Number > 0 ? RawDisc::Open(asked->Drive) : nullptr;
    const CDTrack* track = opened ? opened->FindSound(asked->Number) : nullptr;
    if (!track)
        return false;
    start = track->Start;
    dataSize = (track->End - track->Start) * RawDisc::SectorSize;
    header = WaveHeader(dataSize);
    // Comes last, since Read takes a disc as the sign that start, size and header are set.
    disc = std::move(opened);
    return true;
}

int64_t TCDDAStream::Size(int64_t& available) { return available = dataSize + int64_t(header.size()); }

Result TCDDAStream::Read(int64_t position, std::span<std::byte> to, size_t& actual)
{
    actual = 0;
    if (!disc || position < 0)
        return E_FAIL;
    while (actual < to.size()) {
        const int64_t at = position + int64_t(actual);
        std::span<const std::byte> source;
        // A read of 10 bytes at 40 takes 4 from here and, on the next round, 6 from the first
        // sector.
        if (at < int64_t(header.size())) {
            source = std::span(header).subspan(size_t(at));
        } else if (const int64_t sound = at - int64_t(header.size()); sound < dataSize) {
            if (isInterrupted)
                return E_ABORT;
            if (!Fill(sound / RawDisc::SectorSize))
                return E_FAIL;
            source = std::span<const std::byte>(block)
                         .first(size_t(blockLength) * RawDisc::SectorSize)
                         .subspan(size_t(sound - blockStart * RawDisc::SectorSize));
        } else {
            break;
        }
        const size_t count = std::min(source.size(), to.size() - actual);
        std::memcpy(to.data() + actual, source.data(), count);
        actual += count;
    }
    return S_OK;
}

// Many sectors at once, but for a damaged place, where each counts.
bool TCDDAStream::Fill(int64_t sector)
{
    if (sector >= blockStart && sector < blockStart + blockLength)
        return true;
    // At sector 30 of 40 this asks for 10 sectors instead of 16, and if that fails for sector 30
    // alone.
    const int64_t left = dataSize / RawDisc::SectorSize - sector;
    for (const int64_t count : { std::min<int64_t>(left, sectorsAtOnce), int64_t(1) }) {
        // A failed read may have spoilt the block, so it counts as empty until one succeeds.
        blockLength = 0;
        if (disc->ReadSound(start + sector, std::span(block).first(size_t(count) * RawDisc::SectorSize))) {
            blockStart = sector;
            blockLength = int(count);
            return true;
        }
    }
    return false;
}

QStringList ListCDAudioTracks(const QString& drive)
{
    QStringList names;
    if (const auto disc = RawDisc::Open(drive)) {
        for (const CDTrack& track : disc->Tracks()) {
            if (track.IsSound)
                names += DiscTrack { drive, track.Number, {} }.Name();
        }
    }
    return names;
}
