#include "sources/flic/FlicFile.h"

#include <algorithm>

namespace {

constexpr int headerSize = 128, frameHeadSize = 16, chunkHeadSize = 6;
constexpr int64_t mostPixels = 1 << 26;
constexpr size_t mostFrames = 1 << 20;

enum TFlicMagic { Fli = 0xAF11, Flc = 0xAF12, FrameMagic = 0xF1FA };
enum TChunkType { Color256 = 4, DeltaFlc = 7, Color64 = 11, DeltaFli = 12, Black = 13, ByteRun = 15, Copy = 16 };

// One row, which nothing may pass.
class TRow {
public:
    explicit TRow(std::span<uint8_t> pixels)
        : left(pixels)
    {
    }

    bool IsFull() const { return left.empty(); }
    void Skip(size_t count) { Take(count); }
    void Copy(TByteReader& data, size_t count)
    {
        const auto to = Take(count);
        data.ReadBlock(std::as_writable_bytes(to));
        data.Skip(int64_t(count - to.size()));
    }
    void Repeat(uint8_t pixel, size_t count) { std::ranges::fill(Take(count), pixel); }
    void RepeatPair(uint8_t first, uint8_t second, size_t count)
    {
        const auto to = Take(2 * count);
        for (size_t i = 0; i < to.size(); i++)
            to[i] = i % 2 ? second : first;
    }

private:
    std::span<uint8_t> Take(size_t count)
    {
        const auto taken = left.first(std::min(count, left.size()));
        left = left.subspan(taken.size());
        return taken;
    }

    std::span<uint8_t> left;
};

} // namespace

TFlicFile::TFlicFile(IByteSource& source)
    : file(source)
{
}

// ---- the list of frames ---------------------------------------------------------------------------

bool TFlicFile::Open()
{
    constexpr int colours = 8;
    const QByteArray bytes = file.ReadBlock(headerSize);
    TByteReader header(bytes);
    header.Skip(4); // size
    const int magic = header.ReadLE16();
    header.Skip(2); // the number of frames, which may be wrong
    width = header.ReadLE16();
    height = header.ReadLE16();
    const int depth = header.ReadLE16();
    header.Skip(2); // flags
    const Time speed = std::max<Time>(header.ReadLE16(), 1);
    if (file.HasRunOut() || (magic != Fli && magic != Flc) || depth != colours || width == 0 || height == 0
        || int64_t(width) * height > mostPixels)
        return false;
    frameTime = speed * second / (magic == Fli ? 70 : 1000);
    for (int64_t next = headerSize; frames.size() < mostFrames && file.SeekTo(next);) {
        const int64_t size = file.ReadLE32();
        const int type = file.ReadLE16();
        if (file.HasRunOut() || size < frameHeadSize) // a size of 0 would lead nowhere
            break;
        if (type == FrameMagic && !ReadFrame(next))
            break;
        next += size; // another type is a prefix, or a note for an editor
    }
    if (frames.empty())
        return false;
    pixels.resize(size_t(width) * size_t(height));
    return true;
}

// False: it isn't all there.
bool TFlicFile::ReadFrame(int64_t start)
{
    file.SeekTo(start);
    const int64_t end = start + file.ReadLE32();
    file.Skip(2); // type
    const int chunks = file.ReadLE16();
    if (end > file.Size())
        return false;
    TFrame frame { start + frameHeadSize, end };
    bool isFull = false;
    int colours = 0;
    file.SeekTo(frame.Position);
    for (int i = 0; i < chunks && file.Tell() + chunkHeadSize <= end; i++) {
        const int64_t next = file.Tell() + std::max<int64_t>(file.ReadLE32(), chunkHeadSize);
        const int type = file.ReadLE16();
        isFull |= type == Black || type == ByteRun || type == Copy;
        if (type == Color256 || type == Color64)
            colours = std::max(colours, ReadPalette(file, 0));
        file.SeekTo(next);
    }
    palette.fill(0);
    frame.IsKey = isFull && colours == int(palette.size());
    frames.push_back(frame);
    return true;
}

// ---- pictures -------------------------------------------------------------------------------------

int TFlicFile::FirstToDecode(int frame) const
{
    const int first = decoded <= frame ? decoded + 1 : 0;
    for (int key = frame; key > first; key--) {
        if (frames[size_t(key)].IsKey)
            return key;
    }
    return first;
}

void TFlicFile::DecodeNext(int number)
{
    const TFrame& frame = frames[size_t(number)];
    if (number == 0) { // it may state only what isn't black
        std::ranges::fill(pixels, uint8_t(0));
        palette.fill(0);
    }
    for (int64_t next = frame.Position; next + chunkHeadSize <= frame.End && file.SeekTo(next);) {
        const int64_t size = file.ReadLE32();
        const int type = file.ReadLE16();
        if (size < chunkHeadSize)
            break;
        const QByteArray data = file.ReadBlock(std::min(next + size, frame.End) - file.Tell());
        DecodeChunk(type, TByteReader(data));
        next += size;
    }
    decoded = number;
}

void TFlicFile::DecodeChunk(int type, TByteReader data)
{
    switch (type) {
    case Color256:
        ReadPalette(data, 0);
        break;
    case Color64:
        ReadPalette(data, 2);
        break;
    case Black:
        std::ranges::fill(pixels, uint8_t(0));
        break;
    case Copy:
        ReadCopy(data);
        break;
    case ByteRun:
        ReadRuns(data);
        break;
    case DeltaFli:
        ReadByteChanges(data);
        break;
    case DeltaFlc:
        ReadWordChanges(data);
        break;
    }
}

// Answers how many colours were set. Those of 6 bits are spread over the whole range.
int TFlicFile::ReadPalette(TByteReader& data, int shift)
{
    const auto widened = [shift](uint8_t part) { return shift ? uint32_t(uint8_t(part << 2 | part >> 4)) : part; };
    int set = 0;
    size_t index = 0;
    for (int packets = data.ReadLE16(); packets > 0 && !data.HasRunOut(); packets--) {
        index += data.ReadByte();
        const int stated = data.ReadByte();
        for (int left = stated ? stated : 256; left > 0 && index < palette.size() && !data.HasRunOut(); left--, set++) {
            const uint32_t red = widened(data.ReadByte()), green = widened(data.ReadByte());
            palette[index++] = red << 16 | green << 8 | widened(data.ReadByte());
        }
    }
    return set;
}

// Some writers fill each row up to four bytes.
void TFlicFile::ReadCopy(TByteReader& data)
{
    const int filled = (width + 3) / 4 * 4;
    const int between = data.Left() >= int64_t(filled) * height ? filled - width : 0;
    for (int y = 0; y < height; y++) {
        data.ReadBlock(std::as_writable_bytes(RowOf(y)));
        data.Skip(between);
    }
}

void TFlicFile::ReadRuns(TByteReader& data)
{
    for (int y = 0; y < height && !data.HasRunOut(); y++) {
        TRow row(RowOf(y));
        data.Skip(1); // the number of packets, which a wide row passes
        while (!row.IsFull() && !data.HasRunOut()) {
            if (const int count = int8_t(data.ReadByte()); count < 0)
                row.Copy(data, size_t(-count));
            else
                row.Repeat(data.ReadByte(), size_t(count));
        }
    }
}

void TFlicFile::ReadByteChanges(TByteReader& data)
{
    const int first = data.ReadLE16(), end = std::min(first + data.ReadLE16(), height);
    for (int y = first; y < end && !data.HasRunOut(); y++) {
        TRow row(RowOf(y));
        for (int packets = data.ReadByte(); packets > 0 && !data.HasRunOut(); packets--) {
            row.Skip(data.ReadByte());
            if (const int count = int8_t(data.ReadByte()); count > 0)
                row.Copy(data, size_t(count));
            else
                row.Repeat(data.ReadByte(), size_t(-count));
        }
    }
}

void TFlicFile::ReadWordChanges(TByteReader& data)
{
    int y = 0;
    for (int lines = data.ReadLE16(); lines > 0 && y < height && !data.HasRunOut();) {
        const int word = data.ReadLE16();
        if ((word & 0xC000) == 0xC000) {
            y += 0x10000 - word;
            continue;
        }
        const auto line = RowOf(y);
        if (word & 0x8000) { // a row of odd length ends with a single pixel
            line.back() = uint8_t(word);
            continue;
        }
        TRow row(line);
        for (int packets = word; packets > 0 && !data.HasRunOut(); packets--) {
            row.Skip(data.ReadByte());
            if (const int count = int8_t(data.ReadByte()); count > 0) {
                row.Copy(data, 2 * size_t(count));
            } else {
                const uint8_t pixel = data.ReadByte();
                row.RepeatPair(pixel, data.ReadByte(), size_t(-count));
            }
        }
        y++;
        lines--;
    }
}
