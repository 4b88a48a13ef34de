/*
 * Lists for each stream where its chunks begin, how long they are and which are keys. The OpenDML
 * indexes of the streams are tried first; if one is absent or unusable, their entries are dropped
 * and the idx1 list is read instead, while an AMV file is walked chunk by chunk. Whichever way was
 * taken, KeepApart then trims sizes that reach into the next chunk. A Position is that of a
 * chunk's head, not of its data. Gaps that are noticed throw EHandOver if the index must be whole;
 * otherwise the reader keeps what it has and answers false.
 */
#include "demux/avi/AviIndex.h"

#include <QtEndian>

namespace {

struct TLegacyEntry { // as "idx1" has it
    uint32_t ChunkId = 0, Flags = 0, Offset = 0, Size = 0;
};

// The last two characters of an id, behind those of the stream's number: "00pc" gives 'p' | 'c' <<
// 8.
uint16_t KindOfChunk(uint32_t chunkId) { return uint16_t(chunkId >> 16); }

class TIndexReader {
public:
    TIndexReader(TByteReader& file, TAviHeaders& headers, bool mustBeWhole)
        : file(file)
        , headers(headers)
        , mustBeWhole(mustBeWhole)
    {
    }

    bool Read()
    {
        if (headers.IsAmv)
            ScanAmvChunks();
        else if (!ReadOpenDmlIndex())
            ReadLegacyIndex();
        KeepApart();
        return isWhole;
    }

private:
    void Misses(const char* what);
    void Count(int64_t entries);
    void Add(size_t stream, int64_t position, uint32_t size, bool isKey);
    bool ReadOpenDmlIndex();
    void CheckLastPartIsListed();
    bool ReadStandardIndex(size_t stream, int64_t position);
    void ReadLegacyIndex();
    int64_t FindLegacyIndex();
    std::optional<int64_t> LegacyIndexBase(const TLegacyEntry& first);
    template <class Take> void ForEachLegacyEntry(int64_t start, int64_t size, Take take);
    void ScanAmvChunks();
    void KeepApart();

    TByteReader& file;
    TAviHeaders& headers;
    std::vector<TAviStream>& streams = headers.Streams;
    const bool mustBeWhole;
    bool isWhole = true;
    // Of all streams together. It isn't set back when OpenDML fails, so what was counted there
    // adds to the entries of idx1.
    size_t entryCount = 0;
};

void TIndexReader::Misses(const char* what)
{
    // With mustBeWhole this doesn't return; otherwise the caller has to go on with what it has.
    if (mustBeWhole)
        throw EHandOver(what);
    isWhole = false;
}

// Checks that so many more entries aren't too many, before they are added.
void TIndexReader::Count(int64_t entries)
{
    entryCount += size_t(entries);
    if (entryCount > TSampleIndex::mostSamples)
        throw EHandOver("too many chunks");
}

void TIndexReader::Add(size_t stream, int64_t position, uint32_t size, bool isKey)
{
    streams[stream].Entries.push_back(
        { .Position = position, .Size = std::min(size, TSampleIndex::largestSample), .IsKey = isKey });
}

// ---- OpenDML --------------------------------------------------------------------------------------

bool TIndexReader::ReadOpenDmlIndex()
{
    bool isThere = true;
    for (size_t i = 0; i < streams.size(); i++) {
        isThere &= !streams[i].StandardIndexes.empty();
        for (const int64_t position : streams[i].StandardIndexes)
            isThere = isThere && ReadStandardIndex(i, position);
    }
    // Without this, idx1 would append its entries to those of the streams whose OpenDML index was
    // readable.
    for (size_t i = 0; !isThere && i < streams.size(); i++)
        streams[i].Entries.clear();
    if (isThere)
        CheckLastPartIsListed();
    return isThere;
}

// A recording that broke off has an index only of the parts that were finished.
void TIndexReader::CheckLastPartIsListed()
{
    int64_t lastListed = 0;
    for (const TAviStream& stream : streams)
        lastListed = std::max(lastListed, stream.Entries.empty() ? 0 : stream.Entries.back().Position);
    // Hops from one RIFF part to the next. Each begins at an even position: an end at 1001 means a
    // part at 1002. A part that begins behind the last listed chunk has none in the index.
    for (int64_t part = headers.FirstPartEnd; file.SeekTo(part + (part & 1)) && file.ReadLE32() == FourCC("RIFF");) {
        if (part > lastListed)
            return Misses("the index ends before the film");
        const int64_t size = file.ReadLE32();
        // Counted from behind the size field, so even a size of 0 moves on by 8 bytes.
        part = file.Tell() + size;
    }
}

bool TIndexReader::ReadStandardIndex(size_t stream, int64_t position)
{
    constexpr int longsOfEntry = 2, ofChunks = 1;
    constexpr uint32_t isNoKey = 0x8000'0000;
    file.SeekTo(position);
    file.Skip(aviChunkHeadSize);
    const int longs = file.ReadLE16();
    file.Skip(1); // sub-type
    const int type = file.ReadByte();
    const int64_t count = file.ReadLE32();
    file.Skip(4); // chunk identifier
    // Kept far below the largest int64_t, so that adding a 32-bit offset can't overflow.
    const auto base = int64_t(std::min<uint64_t>(file.ReadLE64(), INT64_MAX / 4));
    file.Skip(4);
    // The reads above aren't checked one by one; HasRunOut covers them all. An entry takes 8
    // bytes, so with 800 left a count above 100 is refused before anything is added.
    if (file.HasRunOut() || longs != longsOfEntry || type != ofChunks || count > file.Left() / 8)
        return false;
    Count(count);
    for (int64_t i = 0; i < count; i++) {
        const uint32_t offset = file.ReadLE32(), size = file.ReadLE32();
        // The offset leads to the data, so the 8 bytes of the head come off. The top bit of the
        // size isn't part of it: 0x80000400 means 1024 bytes and no key.
        Add(stream, base + offset - aviChunkHeadSize, size & ~isNoKey, !(size & isNoKey));
    }
    return true;
}

// ---- the list at the end of a file ----------------------------------------------------------------

// Through the stream's buffer: that of a long film has megabytes.
template <class Take> void TIndexReader::ForEachLegacyEntry(int64_t start, int64_t size, Take take)
{
    constexpr uint32_t isList = 0x01;
    constexpr int64_t entrySize = sizeof(TLegacyEntry);
    file.SeekTo(start);
    for (int64_t left = size; left >= entrySize; left -= TByteReader::bufferSize) {
        // Entries are cut from each view's own beginning, so bufferSize has to be a multiple of
        // their 16 bytes, or one split between two views would be lost.
        const QByteArrayView bytes = file.View(std::min(left, TByteReader::bufferSize));
        for (qsizetype at = 0; at + entrySize <= bytes.size(); at += entrySize) {
            TLegacyEntry entry;
            // Fills the struct as four numbers in a row, so its fields must keep the order and
            // width they have in the file.
            qFromLittleEndian<uint32_t>(bytes.data() + at, 4, &entry);
            if (const size_t stream = AviStreamNumber(entry.ChunkId);
                stream < streams.size() && !(entry.Flags & isList))
                take(stream, entry);
        }
    }
}

// Answers its size, and stands at its entries. 0: there is none.
int64_t TIndexReader::FindLegacyIndex()
{
    constexpr int mostChunksBetween = 16;
    const int64_t nextPart = headers.FirstPartEnd + (headers.FirstPartEnd & 1);
    if (file.SeekTo(nextPart) && file.Peek(4) == QByteArrayView("RIFF"))
        Misses("the index covers only the first part");
    file.SeekTo(headers.DataEnd);
    for (int i = 0; i < mostChunksBetween && !file.AtEnd(); i++) {
        const uint32_t id = file.ReadLE32();
        const int64_t size = file.ReadLE32();
        // If the index must be whole, an idx1 that claims more bytes than are left is passed over
        // like any other chunk. Otherwise the part that exists is used: of 1600 bytes with 1000
        // left, 62 entries.
        if (id == FourCC("idx1") && (size <= file.Left() || !mustBeWhole)) {
            isWhole &= size <= file.Left();
            return std::min(size, file.Left());
        }
        file.Skip(size + (size & 1));
    }
    Misses("no index");
    return 0;
}

// Its offsets count from the file's beginning or from the list's type. The first chunk shows from which.
std::optional<int64_t> TIndexReader::LegacyIndexBase(const TLegacyEntry& first)
{
    // With DataStart at 2052, an offset of 4 leads to 2048 + 4, the first chunk. Only the stream
    // numbers are compared, not the kinds of chunk.
    for (const int64_t base : { headers.DataStart - 4, int64_t(0) }) {
        if (file.SeekTo(base + first.Offset) && AviStreamNumber(file.ReadLE32()) == AviStreamNumber(first.ChunkId))
            return base;
    }
    Misses("the index doesn't lead to the chunks");
    return {};
}

void TIndexReader::ReadLegacyIndex()
{
    constexpr uint32_t isKey = 0x10;
    // FindLegacyIndex has to run first: it leaves the file at the entries, and Tell picks that up.
    const int64_t size = FindLegacyIndex(), start = file.Tell();
    Count(size / int64_t(sizeof(TLegacyEntry)));
    std::vector<size_t> counts(streams.size());
    TLegacyEntry first;
    ForEachLegacyEntry(start, size, [&](size_t stream, const TLegacyEntry& entry) {
        if (KindOfChunk(entry.ChunkId) == KindOfChunk(FourCC("00pc")))
            throw EHandOver("its palette changes");
        counts[stream]++;
        // Entries without bytes are replaced until one with bytes comes; that one decides the
        // base.
        if (first.Size == 0)
            first = entry;
    });
    const auto base = size > 0 ? LegacyIndexBase(first) : std::nullopt;
    if (!base)
        return;
    for (size_t i = 0; i < streams.size(); i++)
        streams[i].Entries.reserve(counts[i]);

    int64_t listedEnd = 0;
    ForEachLegacyEntry(start, size, [&](size_t stream, const TLegacyEntry& entry) {
        Add(stream, *base + entry.Offset, entry.Size, entry.Flags & isKey);
        // With the padding byte: a chunk of 101 bytes at 1000 ends at 1110.
        listedEnd = std::max(listedEnd, *base + entry.Offset + aviChunkHeadSize + entry.Size + (entry.Size & 1));
    });
    if (listedEnd < headers.DataEnd && file.SeekTo(listedEnd) && AviStreamNumber(file.ReadLE32()) < streams.size())
        Misses("the index ends before the film");
}

// ---- AMV ------------------------------------------------------------------------------------------

// An AMV file has no index, no size of its list of chunks and no padding.
void TIndexReader::ScanAmvChunks()
{
    for (int64_t position = headers.DataStart; file.SeekTo(position);) {
        const size_t stream = AviStreamNumber(file.ReadLE32());
        const uint32_t size = file.ReadLE32();
        // The way the walk normally ends, hence no call of Misses.
        if (file.HasRunOut() || stream == noAviStream)
            return;
        // Chunks of streams without a header count too, so the limit holds for the walk as a
        // whole.
        Count(1);
        if (stream < streams.size())
            Add(stream, position, size, true);
        position += aviChunkHeadSize + size;
    }
}

// A chunk ends before the next one begins, whatever an entry says of its size: the times of sound go by that.
void TIndexReader::KeepApart()
{
    for (TAviStream& stream : streams) {
        for (const TAviStream& other : streams) {
            auto next = other.Entries.begin();
            for (TIndexedSample& entry : stream.Entries) {
                // Moves only forward, which takes the entries of a stream to be in order of
                // position. An entry doesn't limit itself, as equal positions are passed over.
                while (next != other.Entries.end() && next->Position <= entry.Position)
                    ++next;
                if (next == other.Entries.end())
                    break;
                // Chunks at 1000 and 1500 leave room for 492 bytes, so a listed size of 600
                // becomes 492.
                const int64_t room = std::max<int64_t>(next->Position - entry.Position - aviChunkHeadSize, 0);
                entry.Size = uint32_t(std::min<int64_t>(entry.Size, room));
            }
        }
    }
}

} // namespace

// The answer can be dropped: a gap throws here.
void AviReadIndex(TByteReader& file, TAviHeaders& headers) { TIndexReader(file, headers, true).Read(); }

bool AviReadPartOfIndex(TByteReader& file, TAviHeaders& headers) { return TIndexReader(file, headers, false).Read(); }
