#include "demux/avi/AviHeaders.h"

#include "platform/text/CodePage.h"

namespace {

constexpr int64_t fileHeadSize = 12;
constexpr uint16_t amvSoundTag = 0x4D41;

class THeaderReader {
public:
    THeaderReader(TByteReader& file, bool isAmv)
        : file(file)
        , isAmv(isAmv)
    {
    }

    TAviHeaders Read();

private:
    void ReadChunk(uint32_t id, int64_t size);
    void ReadStreamHeader(TByteReader fields);
    void ReadStreamFormat(QByteArray format);
    void ReadSuperIndex(TByteReader fields);

    TByteReader& file;
    const bool isAmv;
    TAviHeaders headers;
    std::vector<TAviStream>& streams = headers.Streams;
};

// Lists are entered, up to that of the film's chunks.
TAviHeaders THeaderReader::Read()
{
    headers.IsAmv = isAmv;
    file.SeekTo(4);
    headers.FirstPartEnd = aviChunkHeadSize + file.ReadLE32();
    for (int64_t next = fileHeadSize; file.SeekTo(next) && !file.AtEnd();) {
        const uint32_t id = file.ReadLE32();
        const int64_t size = file.ReadLE32(), end = file.Tell() + size + (size & 1);
        if (id == 0)
            break;
        if (id != FourCC("LIST")) {
            ReadChunk(id, size);
            next = end;
            continue;
        }
        const uint32_t type = file.ReadLE32();
        if (type == FourCC("movi")) {
            headers.DataStart = file.Tell();
            headers.DataEnd = end;
            return std::move(headers);
        }
        next = type == FourCC("hdrl") || type == FourCC("strl") ? file.Tell() : std::max(end, file.Tell());
    }
    throw EHandOver("no list of chunks");
}

void THeaderReader::ReadChunk(uint32_t id, int64_t size)
{
    if (id == FourCC("avih") || id == FourCC("amvh")) {
        headers.MainHeaderAt = file.Tell();
        headers.MainHeader = file.ReadBlock(size);
    } else if (id == FourCC("strh")) {
        ReadStreamHeader(file.Part(size));
    }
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

void THeaderReader::ReadStreamHeader(TByteReader fields)
{
    if (streams.size() == noAviStream)
        throw EHandOver("too many streams");
    TAviStream& stream = streams.emplace_back();
    stream.HeaderAt = file.Tell() - fields.Left();
    if (isAmv) { // its stream headers are blank
        TByteReader main(headers.MainHeader);
        main.Skip(40);
        stream.Type = streams.size() == 1 ? FourCC("vids") : FourCC("auds");
        stream.Scale = 1;
        stream.Rate = main.ReadLE32();
        return;
    }
    stream.Type = fields.ReadLE32();
    stream.Handler = fields.ReadLE32();
    if (stream.Handler == FourCC("Axan"))
        throw EHandOver("its sound is not what its format says");
    fields.Skip(12); // flags, priority, language, initial frames
    stream.Scale = fields.ReadLE32();
    stream.Rate = fields.ReadLE32();
    stream.Start = fields.ReadLE32();
    stream.Length = fields.ReadLE32();
    fields.Skip(8); // buffer size, quality
    stream.SampleSize = fields.ReadLE32();
}

void THeaderReader::ReadStreamFormat(QByteArray format)
{
    TAviStream& stream = streams.back();
    if (isAmv && stream.Type == FourCC("vids")) {
        TByteReader main(headers.MainHeader);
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

void THeaderReader::ReadSuperIndex(TByteReader fields)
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

} // namespace

TAviHeaders AviReadHeaders(TByteReader& file, bool isAmv) { return THeaderReader(file, isAmv).Read(); }

size_t AviStreamNumber(uint32_t chunkId)
{
    const uint32_t tens = (chunkId & 0xFF) - '0', units = (chunkId >> 8 & 0xFF) - '0';
    return tens <= 9 && units <= 9 ? 10 * tens + units : noAviStream;
}
