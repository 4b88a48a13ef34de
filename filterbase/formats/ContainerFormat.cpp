#include "filterbase/formats/ContainerFormat.h"

#include "platform/text/Files.h"

#include <algorithm>

namespace {

// Bytes that can't be there count as missing.
class TStart {
public:
    explicit TStart(QByteArrayView bytes)
        : bytes(bytes)
    {
    }

    bool Has(qsizetype at, QByteArrayView text) const
    {
        return at + text.size() <= bytes.size() && bytes.sliced(at, text.size()) == text;
    }
    template <size_t count> bool HasOneOf(qsizetype at, const QByteArrayView (&texts)[count]) const
    {
        return std::any_of(std::begin(texts), std::end(texts), [&](QByteArrayView text) { return Has(at, text); });
    }

    bool HasOggPage() const
    {
        for (qsizetype at = 0; at < bytes.size() - 4; at += 4) {
            if (Has(at, "OggS"))
                return true;
        }
        return false;
    }

    // Five packets in a row begin with their mark.
    bool HasPackets(qsizetype length) const
    {
        constexpr char mark = 0x47;
        for (qsizetype at = 0; at + 4 * length < bytes.size(); at++) {
            int found = 0;
            while (found < 5 && bytes[at + found * length] == mark)
                found++;
            if (found == 5)
                return true;
        }
        return false;
    }

    int CountOf(QByteArrayView code) const
    {
        int count = 0;
        for (qsizetype at = bytes.indexOf(code); at >= 0; at = bytes.indexOf(code, at + 1))
            count++;
        return count;
    }

private:
    const QByteArrayView bytes;
};

constexpr QByteArrayView mp4Boxes[] = { "moov", "wide", "ftyp" };
constexpr QByteArrayView aviForms[] = { "AVI LIST", "AVI\x19LIST", "AVIXLIST", "AVI JUNK" };

} // namespace

TContainerCode DetectContainerFormat(QByteArrayView bytes, QString* fourCC)
{
    using enum TContainerCode;
    const TStart start(bytes);
    if (fourCC)
        fourCC->clear();
    if (start.Has(0, "\x30\x26\xB2\x75"))
        return Asf;
    if (start.Has(0, "\x1A\x45\xDF\xA3"))
        return Matroska;
    if (start.Has(0, ".RMF") || start.Has(0, ".ra"))
        return RealMedia;
    if (start.Has(185, "ftyp") || start.Has(214, "ftyp"))
        return ShiftedMp4;
    if (start.HasOneOf(4, mp4Boxes))
        return Mp4;
    if (start.HasOggPage())
        return Ogg;
    if (start.HasOneOf(8, aviForms)) {
        if (fourCC && bytes.size() >= 116)
            *fourCC = QString::fromLatin1(bytes.sliced(112, 4)).toUpper();
        return Avi;
    }
    if (start.Has(8, "AMV LIST"))
        return Amv;
    if (start.Has(0, "RIFF") && start.Has(8, "CDXAfmt "))
        return VideoCd;
    if (start.HasPackets(188) || start.HasPackets(192))
        return TransportStream;
    constexpr QByteArrayView pack("\0\0\1\xBA", 4);
    const int packs = start.CountOf(pack);
    const int sequences = start.CountOf(QByteArrayView("\0\0\1\xB3", 4));
    if (packs <= 2 && sequences <= 2)
        return Unknown;
    if (sequences > packs)
        return MpegVideo;
    constexpr int mark = 0xF0, ofMpeg1 = 0x20; // behind the first pack's code
    return (bytes[bytes.indexOf(pack) + pack.size()] & mark) == ofMpeg1 ? SystemStream : ProgramStream;
}

TContainerCode DetectContainerOfFile(const QString& fileName)
{
    const auto entry = LookAt(fileName);
    QFile file;
    if (!entry || entry->IsFolder || entry->Size <= 0 || !OpenFile(file, fileName, QIODevice::ReadOnly))
        return TContainerCode::Unknown;
    return DetectContainerFormat(file.read(containerStart));
}

QString ContainerName(TContainerKind kind)
{
    static constexpr const char* names[] = { "", "ASF", "Matroska", "RealMedia", "QuickTime or MP4", "Ogg", "AVI",
        "MPEG", "AMV" };
    return QString::fromLatin1(names[size_t(kind)]);
}
