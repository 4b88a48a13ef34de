// RAR archives without compression, as the old kind has them. No free program makes any.
#pragma once

#include <QByteArray>
#include <QtEndian>

#include <algorithm>
#include <utility>
#include <vector>

#include <zlib.h>

struct TRarFile {
    enum TFlags { Volume = 0x0001, Solid = 0x0008, NewNames = 0x0010, HeadersLocked = 0x0080, FirstVolume = 0x0100 };
    enum TEntryFlags {
        FromBefore = 1,
        GoesOn = 2,
        Locked = 4,
        Continued = 16
    }; // the last: with what was packed before

    static QByteArray Number(auto number)
    {
        QByteArray bytes(sizeof number, '\0');
        qToLittleEndian(number, bytes.data());
        return bytes;
    }
    static uint32_t Checksum(const QByteArray& bytes)
    {
        return uint32_t(crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), uInt(bytes.size())));
    }
    static QByteArray Block(uint8_t kind, int flags, const QByteArray& body)
    {
        const QByteArray head = Number(kind) + Number(uint16_t(flags)) + Number(uint16_t(7 + body.size())) + body;
        return Number(uint16_t(Checksum(head))) + head;
    }

    explicit TRarFile(int flags = 0)
        : Bytes(QByteArray("Rar!\x1A\x07\0", 7) + Block(0x73, flags, QByteArray(6, '\0')))
    {
    }
    TRarFile& Add(const QByteArray& name, const QByteArray& data, int flags = 0, const QByteArray& whole = {})
    {
        const uint32_t size = uint32_t(whole.isEmpty() ? data.size() : whole.size());
        const uint32_t checksum = Checksum(flags & GoesOn || whole.isEmpty() ? data : whole);
        constexpr uint8_t unix = 3, version = 29;
        Bytes += Block(0x74, 0x8000 | flags,
                     Number(uint32_t(data.size())) + Number(size) + Number(unix) + Number(checksum)
                         + Number(uint32_t(0x50210000)) + Number(version) + Number(Method)
                         + Number(uint16_t(name.size())) + Number(uint32_t(0100644)) + name)
            + data;
        return *this;
    }
    QByteArray Ended(bool goesOn = false) const { return Bytes + Block(0x7B, 0x4000 | goesOn, {}); }

    QByteArray Bytes;
    uint8_t Method = 0x30; // as it is
};

// One file over several volumes.
inline std::vector<QByteArray> RarVolumes(const QByteArray& name, const QByteArray& data, qsizetype partSize)
{
    std::vector<QByteArray> volumes;
    for (qsizetype at = 0; at < data.size(); at += partSize) {
        const bool goesOn = at + partSize < data.size();
        TRarFile volume(TRarFile::Volume | TRarFile::NewNames | (at ? 0 : TRarFile::FirstVolume));
        volume.Add(
            name, data.mid(at, partSize), (at ? TRarFile::FromBefore : 0) | (goesOn ? TRarFile::GoesOn : 0), data);
        volumes.push_back(volume.Ended(goesOn));
    }
    return volumes;
}
