#include "engine/builder/FileProbes.h"

#include "platform/text/Files.h"

#include <QtEndian>

#include <algorithm>
#include <optional>

namespace {

uint32_t Number(QByteArrayView bytes, qsizetype at)
{
    return at + 4 <= bytes.size() ? qFromLittleEndian<uint32_t>(bytes.data() + at) : 0;
}

// ---- AVI ------------------------------------------------------------------------------------------
// https://learn.microsoft.com/windows/win32/directshow/avi-riff-file-reference

constexpr qsizetype chunkHead = 8;
constexpr int64_t longestHeader = 1 << 20;
constexpr int deepestList = 8;

struct TChunk {
    QByteArray Name;
    int64_t At = 0; // of its content
    int64_t Size = 0;

    int64_t End() const { return At + Size + (Size & 1); }
};

std::optional<TChunk> ReadChunk(QFile& file, int64_t at)
{
    if (!file.seek(at))
        return std::nullopt;
    const QByteArray head = file.read(chunkHead);
    if (head.size() < chunkHead)
        return std::nullopt;
    return TChunk { head.first(4), at + chunkHead, Number(head, 4) };
}

bool IsPictureSane(QByteArrayView format)
{
    constexpr uint32_t largest = 0x80000, deepest = 32;
    const uint32_t size = Number(format, 0), width = Number(format, 4), height = Number(format, 8);
    const uint32_t bits = Number(format, 12) >> 16, colours = Number(format, 32);
    return size <= largest && width <= largest && height <= largest && bits <= deepest && colours == 0;
}

// The content of a "LIST" chunk.
bool IsHeaderSane(QByteArrayView list, int depth = 0)
{
    bool isPicture = false;
    for (qsizetype at = 4; at + chunkHead <= list.size();) {
        const QByteArrayView name = list.sliced(at, 4);
        const qsizetype size = Number(list, at + 4);
        at += chunkHead;
        const QByteArrayView content = list.sliced(at, std::min(size, list.size() - at));
        if (name == "GDAT" || (name == "LIST" && (depth == deepestList || !IsHeaderSane(content, depth + 1))))
            return false;
        if (name == "strh")
            isPicture = content.startsWith("vids");
        if (name == "strf" && isPicture && !IsPictureSane(content))
            return false;
        at += content.size() + (size & 1);
    }
    return true;
}

} // namespace

bool IsAVIDamaged(const QString& fileName)
{
    constexpr int mostChunks = 11;
    constexpr int64_t lostEnd = 1024; // so much of the list may be missing
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        return false;
    const QByteArray start = file.read(12);
    const QByteArray form = start.mid(8);
    if (!start.startsWith("RIFF") || (form != "AVI " && form != "AVIX" && form != "AVI\x19"))
        return false;
    auto chunk = ReadChunk(file, start.size());
    if (!chunk || chunk->Name != "LIST" || form == "AVI\x19"
        || !IsHeaderSane(file.read(std::min(chunk->Size, longestHeader))))
        return true;
    for (int i = 0; i < mostChunks; i++) {
        chunk = ReadChunk(file, chunk->End());
        if (!chunk || (i == 0 && chunk->Size == 0))
            return true;
        if (chunk->Name == "idx1" && chunk->At + chunk->Size - lostEnd <= file.size())
            return false;
    }
    return true;
}
