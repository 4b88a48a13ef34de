#include "demux/avi/AviHeaders.h"

#include "platform/text/CodePage.h"

#include <QtEndian>

namespace {

constexpr int64_t fileHeadSize = 12;
constexpr uint16_t amvSoundTag = 0x4D41;

struct TAviIndexEntry { // as "idx1" has it
    uint32_t ChunkId = 0, Flags = 0, Offset = 0, Size = 0;
};

uint16_t KindOfChunk(uint32_t chunkId) { return uint16_t(chunkId >> 16); }

class TAviReader {
public:
    TAviReader(TByteReader& file, bool isAmv)
        : file(file)
        , isAmv(isAmv)
    {
    }

    std::vector<TAviStream> Read()
    {
        WalkChunks();
        if (dataStart == 0)
            throw EHandOver("no list of chunks");
        if (isAmv)
            ScanChunks();
        else if (!ReadOpenDmlIndex())
            ReadLegacyIndex();
        return std::move(streams);
    }

private:
    void WalkChunks();
    void ReadChunk(uint32_t id, int64_t size);
    void ReadStreamHeader(TByteReader fields);
    void ReadStreamFormat(QByteArray format);
    void ReadSuperIndex(TByteReader fields);

    void Count(int64_t entries);
    void Add(size_t stream, int64_t position, uint32_t size, bool isKey);
    bool ReadOpenDmlIndex();
    void CheckLastPartIsListed();
    bool ReadStandardIndex(size_t stream, int64_t position);
    void ReadLegacyIndex();
    int64_t FindLegacyIndex();
    int64_t LegacyIndexBase(const TAviIndexEntry& first);
    template <class Take> void ForEachLegacyEntry(int64_t start, int64_t size, Take take);
    void ScanChunks();

    TByteReader& file;
    const bool isAmv;
    std::vector<TAviStream> streams;
    QByteArray mainHeader;
    int64_t dataStart = 0, dataEnd = 0; // of the first "movi" list
    int64_t firstRiffEnd = 0;
    size_t entryCount = 0;
};

// ---- headers --------------------------------------------------------------------------------------

// Lists are entered, up to that of the film's chunks.
void TAviReader::WalkChunks()
{
    file.SeekTo(4);
    firstRiffEnd = aviChunkHeadSize + file.ReadLE32();
    for (int64_t next = fileHeadSize; file.SeekTo(next) && !file.AtEnd();) {
        const uint32_t id = file.ReadLE32();
        const int64_t size = file.ReadLE32(), end = file.Tell() + size + (size & 1);
        if (id == 0)
            return;
        if (id != FourCC("LIST")) {
            ReadChunk(id, size);
            next = end;
            continue;
        }
        const uint32_t type = file.ReadLE32();
        if (type == FourCC("movi")) {
            dataStart = file.Tell();
            dataEnd = end;
            return;
        }
        next = type == FourCC("hdrl") || type == FourCC("strl") ? file.Tell() : std::max(end, file.Tell());
    }
}

void TAviReader::ReadChunk(uint32_t id, int64_t size)
{
    if (id == FourCC("avih") || id == FourCC("amvh"))
        mainHeader = file.ReadBlock(size);
    else if (id == FourCC("strh"))
        ReadStreamHeader(file.Part(size));
    if (streams.empty())
        return;
    switch (id) {
    case FourCC("strf"):
        ReadStreamFormat(file.ReadBlock(size));
        break;
    case FourCC("strn"):
        streams.back().Name = TextFromBytes(file.View(size).toByteArray().constData());
        break;
    case FourCC("vprp"): {
        TByteReader fields = file.Part(size);
        fields.Skip(20);
        streams.back().AspectY = fields.ReadLE16();
        streams.back().AspectX = fields.ReadLE16();
        break;
    }
    case FourCC("indx"):
        ReadSuperIndex(TByteReader(file.ReadBlock(size)));
        break;
    }
}

void TAviReader::ReadStreamHeader(TByteReader fields)
{
    if (streams.size() == noAviStream)
        throw EHandOver("too many streams");
    TAviStream& stream = streams.emplace_back();
    if (isAmv) { // its stream headers are blank
        TByteReader main(mainHeader);
        main.Skip(40);
        stream.Type = streams.size() == 1 ? FourCC("vids") : FourCC("auds");
        stream.Scale = 1;
        stream.Rate = main.ReadLE32();
        return;
    }
    stream.Type = fields.ReadLE32();
    if (fields.ReadLE32() == FourCC("Axan"))
        throw EHandOver("its sound is not what its format says");
    fields.Skip(12); // flags, priority, language, initial frames
    stream.Scale = fields.ReadLE32();
    stream.Rate = fields.ReadLE32();
    stream.Start = fields.ReadLE32();
    fields.Skip(12); // length, buffer size, quality
    stream.SampleSize = fields.ReadLE32();
}

void TAviReader::ReadStreamFormat(QByteArray format)
{
    TAviStream& stream = streams.back();
    if (isAmv && stream.Type == FourCC("vids")) {
        TByteReader main(mainHeader);
        main.Skip(32);
        const int width = int(main.ReadLE32()), height = int(main.ReadLE32());
        TDemuxVideoTrack track;
        track.SetFormat(FourCC("AMVV"), width, height);
        format = track.Format;
    } else if (isAmv && format.size() >= 2) {
        format[0] = char(amvSoundTag & 0xFF);
        format[1] = char(amvSoundTag >> 8);
    }
    stream.Format = std::move(format);
}

void TAviReader::ReadSuperIndex(TByteReader fields)
{
    constexpr int ofIndexes = 0, entrySize = 16;
    fields.Skip(3); // longs of an entry, sub-type
    if (fields.ReadByte() != ofIndexes)
        return;
    const uint32_t count = fields.ReadLE32();
    fields.Skip(16); // chunk identifier, reserved
    for (uint32_t i = 0; i < count && fields.Left() >= entrySize; i++) {
        streams.back().StandardIndexes.push_back(int64_t(fields.ReadLE64()));
        fields.Skip(8); // size, duration
    }
}

// ---- indexes --------------------------------------------------------------------------------------

// Before they are added.
void TAviReader::Count(int64_t entries)
{
    entryCount += size_t(entries);
    if (entryCount > TSampleIndex::mostSamples)
        throw EHandOver("too many chunks");
}

void TAviReader::Add(size_t stream, int64_t position, uint32_t size, bool isKey)
{
    streams[stream].Entries.push_back(
        { .Position = position, .Size = std::min(size, TSampleIndex::largestSample), .IsKey = isKey });
}

bool TAviReader::ReadOpenDmlIndex()
{
    bool isWhole = true;
    for (size_t i = 0; i < streams.size(); i++) {
        isWhole &= !streams[i].StandardIndexes.empty();
        for (const int64_t position : streams[i].StandardIndexes)
            isWhole = isWhole && ReadStandardIndex(i, position);
    }
    for (size_t i = 0; !isWhole && i < streams.size(); i++)
        streams[i].Entries.clear();
    if (isWhole)
        CheckLastPartIsListed();
    return isWhole;
}

// A recording that broke off has an index only of the parts that were finished.
void TAviReader::CheckLastPartIsListed()
{
    int64_t lastListed = 0;
    for (const TAviStream& stream : streams)
        lastListed = std::max(lastListed, stream.Entries.empty() ? 0 : stream.Entries.back().Position);
    for (int64_t part = firstRiffEnd; file.SeekTo(part + (part & 1)) && file.ReadLE32() == FourCC("RIFF");) {
        if (part > lastListed)
            throw EHandOver("the index ends before the film");
        const int64_t size = file.ReadLE32();
        part = file.Tell() + size;
    }
}

bool TAviReader::ReadStandardIndex(size_t stream, int64_t position)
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
    const auto base = int64_t(std::min<uint64_t>(file.ReadLE64(), INT64_MAX / 4));
    file.Skip(4);
    if (file.HasRunOut() || longs != longsOfEntry || type != ofChunks || count > file.Left() / 8)
        return false;
    Count(count);
    for (int64_t i = 0; i < count; i++) {
        const uint32_t offset = file.ReadLE32(), size = file.ReadLE32();
        Add(stream, base + offset - aviChunkHeadSize, size & ~isNoKey, !(size & isNoKey));
    }
    return true;
}

// Through the stream's buffer: that of a long film has megabytes.
template <class Take> void TAviReader::ForEachLegacyEntry(int64_t start, int64_t size, Take take)
{
    constexpr uint32_t isList = 0x01;
    constexpr int64_t entrySize = sizeof(TAviIndexEntry);
    file.SeekTo(start);
    for (int64_t left = size; left >= entrySize; left -= TByteReader::bufferSize) {
        const QByteArrayView bytes = file.View(std::min(left, TByteReader::bufferSize));
        for (qsizetype at = 0; at + entrySize <= bytes.size(); at += entrySize) {
            TAviIndexEntry entry;
            qFromLittleEndian<uint32_t>(bytes.data() + at, 4, &entry);
            if (const size_t stream = AviStreamNumber(entry.ChunkId);
                stream < streams.size() && !(entry.Flags & isList))
                take(stream, entry);
        }
    }
}

// Answers its size, and stands at its entries.
int64_t TAviReader::FindLegacyIndex()
{
    constexpr int mostChunksBetween = 16;
    if (file.SeekTo(firstRiffEnd + (firstRiffEnd & 1)) && file.Peek(4) == QByteArrayView("RIFF"))
        throw EHandOver("the index covers only the first part");
    file.SeekTo(dataEnd);
    for (int i = 0; i < mostChunksBetween && !file.AtEnd(); i++) {
        const uint32_t id = file.ReadLE32();
        const int64_t size = file.ReadLE32();
        if (id == FourCC("idx1") && size <= file.Left())
            return size;
        file.Skip(size + (size & 1));
    }
    throw EHandOver("no index");
}

// Its offsets count from the file's beginning or from the list's type. The first chunk shows from which.
int64_t TAviReader::LegacyIndexBase(const TAviIndexEntry& first)
{
    for (const int64_t base : { dataStart - 4, int64_t(0) }) {
        if (file.SeekTo(base + first.Offset) && AviStreamNumber(file.ReadLE32()) == AviStreamNumber(first.ChunkId))
            return base;
    }
    throw EHandOver("the index doesn't lead to the chunks");
}

void TAviReader::ReadLegacyIndex()
{
    constexpr uint32_t isKey = 0x10;
    const int64_t size = FindLegacyIndex(), start = file.Tell();
    Count(size / int64_t(sizeof(TAviIndexEntry)));
    std::vector<size_t> counts(streams.size());
    TAviIndexEntry first;
    ForEachLegacyEntry(start, size, [&](size_t stream, const TAviIndexEntry& entry) {
        if (KindOfChunk(entry.ChunkId) == KindOfChunk(FourCC("00pc")))
            throw EHandOver("its palette changes");
        counts[stream]++;
        if (first.Size == 0)
            first = entry;
    });
    for (size_t i = 0; i < streams.size(); i++)
        streams[i].Entries.reserve(counts[i]);

    const int64_t base = LegacyIndexBase(first);
    int64_t listedEnd = 0;
    ForEachLegacyEntry(start, size, [&](size_t stream, const TAviIndexEntry& entry) {
        Add(stream, base + entry.Offset, entry.Size, entry.Flags & isKey);
        listedEnd = std::max(listedEnd, base + entry.Offset + aviChunkHeadSize + entry.Size + (entry.Size & 1));
    });
    if (listedEnd < dataEnd && file.SeekTo(listedEnd) && AviStreamNumber(file.ReadLE32()) < streams.size())
        throw EHandOver("the index ends before the film");
}

// AMV has no index, no size of its list and no padding.
void TAviReader::ScanChunks()
{
    for (int64_t position = dataStart; file.SeekTo(position);) {
        const size_t stream = AviStreamNumber(file.ReadLE32());
        const uint32_t size = file.ReadLE32();
        if (file.HasRunOut() || stream == noAviStream)
            return;
        Count(1);
        if (stream < streams.size())
            Add(stream, position, size, true);
        position += aviChunkHeadSize + size;
    }
}

} // namespace

std::vector<TAviStream> AviParseHeaders(TByteReader& stream, bool isAmv) { return TAviReader(stream, isAmv).Read(); }

size_t AviStreamNumber(uint32_t chunkId)
{
    const uint32_t tens = (chunkId & 0xFF) - '0', units = (chunkId >> 8 & 0xFF) - '0';
    return tens <= 9 && units <= 9 ? 10 * tens + units : noAviStream;
}
