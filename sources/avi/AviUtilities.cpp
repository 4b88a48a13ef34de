#include "sources/avi/AviUtilities.h"

#include "demux/avi/AviHeaders.h"
#include "demux/avi/AviParser.h"
#include "filterbase/streams/FileSource.h"
#include "platform/text/Files.h"

#include <QtEndian>

namespace {

constexpr int deepestList = 8;

uint32_t ReadId(TByteReader& file) { return file.ReadLE32(); }

bool IsPictureSane(TByteReader format)
{
    constexpr int largest = 0x80000, deepest = 32;
    const uint32_t size = format.ReadLE32(), width = format.ReadLE32();
    const auto height = int32_t(format.ReadLE32()); // below 0 where the rows go down
    format.Skip(2);                                 // planes
    const int bits = format.ReadLE16();
    format.Skip(16); // compression, size, resolution
    const uint32_t colours = format.ReadLE32();
    return size <= uint32_t(largest) && width <= uint32_t(largest) && height <= largest && bits <= deepest
        && colours == 0;
}

// The content of a "LIST" chunk.
bool IsAVIHeaderSane(TByteReader list, int depth = 0)
{
    list.Skip(4); // its type
    for (bool isPicture = false; list.Left() >= aviChunkHeadSize;) {
        const uint32_t id = ReadId(list);
        const int64_t size = list.ReadLE32();
        TByteReader content = list.Part(size);
        list.Skip(size & 1);
        if (id == FourCC("GDAT")
            || (id == FourCC("LIST")
                && (depth == deepestList || !IsAVIHeaderSane(content.Part(content.Left()), depth + 1))))
            return false;
        if (id == FourCC("strh"))
            isPicture = content.ReadLE32() == FourCC("vids");
        else if (id == FourCC("strf") && isPicture && !IsPictureSane(content.Part(content.Left())))
            return false;
    }
    return true;
}

// Such an entry would put off all that comes after it.
bool ReachesFarIntoNext(TByteReader& file, int64_t listEnd)
{
    constexpr uint32_t isList = 0x01;
    constexpr int64_t far = 32 << 10;
    int64_t start = 0, end = 0; // of the chunk before
    while (file.Tell() < listEnd) {
        file.Skip(4); // which stream
        const uint32_t flags = file.ReadLE32();
        const int64_t offset = file.ReadLE32(), size = file.ReadLE32();
        if (file.HasRunOut())
            break;
        if (flags & isList)
            continue;
        if (offset > start && end > offset + far)
            return true;
        start = offset;
        end = offset + size;
    }
    return false;
}

// None: it can't be read, or is no AVI file.
std::optional<TAviHeaders> HeadersOf(const QString& name)
try {
    TFileSource source;
    if (!source.Open(name))
        return {};
    TByteReader file(source);
    return AviReadHeaders(file, false);
} catch (const std::exception&) {
    return {};
}

bool Continues(const TAviStream& next, const TAviStream& first)
{
    if (next.Type != first.Type || next.Handler != first.Handler || next.Scale != first.Scale
        || next.Rate != first.Rate)
        return false;
    const auto fields = [&](const TAviStream& stream) -> QByteArray {
        const QByteArray& format = stream.Format;
        switch (stream.Type) {
        case FourCC("vids"):
            return format.mid(4, 8) + format.mid(16, 4); // width, height, compression
        case FourCC("auds"):
            return format.mid(0, 4) + format.mid(12, 2); // tag, channels, bytes of a block
        default:
            return format;
        }
    };
    return fields(next) == fields(first);
}

} // namespace

TAviIndexState CheckAVIIndex(const QString& fileName)
try {
    TFileSource source;
    return source.Open(fileName) ? CheckAVIIndex(source) : NoAvi;
} catch (const EReadFailed&) {
    return NoAvi;
}

TAviIndexState CheckAVIIndex(IByteSource& source)
{
    constexpr int mostChunks = 11;
    constexpr int64_t lostEnd = 1024; // so much of the list may be missing
    constexpr int64_t longestHeader = 1 << 20;
    TByteReader file(source);
    const bool isRiff = ReadId(file) == FourCC("RIFF");
    file.Skip(4);
    const uint32_t form = ReadId(file);
    constexpr uint32_t damagedForm = FourCC("AVI\x19");
    if (!isRiff || (form != FourCC("AVI ") && form != FourCC("AVIX") && form != damagedForm))
        return NoAvi;
    const uint32_t id = ReadId(file);
    const int64_t headerSize = file.ReadLE32(), headerAt = file.Tell();
    const QByteArray header = file.ReadBlock(std::min(headerSize, longestHeader));
    if (id != FourCC("LIST") || form == damagedForm || !IsAVIHeaderSane(TByteReader(header)))
        return DamagedAvi;
    file.SeekTo(headerAt + headerSize + (headerSize & 1));
    for (int i = 0; i < mostChunks; i++) {
        const uint32_t chunk = ReadId(file);
        const int64_t size = file.ReadLE32(), end = file.Tell() + size;
        if (file.HasRunOut() || (i == 0 && size == 0))
            return DamagedAvi;
        if (chunk == FourCC("idx1") && end - lostEnd <= file.Size()) {
            if (ReachesFarIntoNext(file, end))
                return DamagedAvi;
            file.SeekTo(end + (end & 1));
            file.Skip(4 + 4 + 4 + 4); // the next part's head, form and first chunk
            return file.ReadLE32() == 0 ? IndexedAvi : IndexedStart;
        }
        file.SeekTo(end + (size & 1));
    }
    return DamagedAvi;
}

std::vector<Time> GetAVIKeyFrameList(const QString& fileName, std::stop_token stop)
try {
    auto source = std::make_unique<TFileSource>();
    std::optional<TDemuxContext> file; // has the source later, so it must outlive the callback too
    const std::stop_callback giveUp(stop, [bytes = source.get()] { bytes->InterruptForGood(); });
    if (!source->Open(fileName))
        return {};
    file.emplace(std::move(source));
    return file->Open(ProbeAviInAnyState) ? file->Parser().KeyFrames() : std::vector<Time>();
} catch (const std::exception&) {
    return {};
}

void TrimAVIJoinList(QStringList& files)
{
    const auto first = files.isEmpty() ? std::nullopt : HeadersOf(files.front());
    for (qsizetype i = 1; i < files.size(); i++) {
        const auto next = first ? HeadersOf(files[i]) : std::nullopt;
        if (!next || !std::ranges::equal(next->Streams, first->Streams, Continues)) {
            files.resize(i);
            return;
        }
    }
}

bool WriteAVIFrameRate(const QString& fileName, uint32_t rate, uint32_t scale)
{
    constexpr int64_t scaleInStream = 20, reservedInMain = 40;
    const auto headers = HeadersOf(fileName);
    QFile file;
    if (!headers || headers->MainHeader.size() < reservedInMain + 8 || rate == 0 || scale == 0
        || !OpenFile(file, fileName, QIODevice::ReadWrite))
        return false;
    const auto write = [&](int64_t position, std::initializer_list<uint32_t> numbers) {
        QByteArray bytes(qsizetype(numbers.size() * sizeof(uint32_t)), Qt::Uninitialized);
        qToLittleEndian<uint32_t>(std::data(numbers), qsizetype(numbers.size()), bytes.data());
        return file.seek(position) && file.write(bytes) == bytes.size();
    };
    const uint64_t microseconds = uint64_t(1'000'000) * scale / rate;
    bool isWritten = write(headers->MainHeaderAt, { uint32_t(std::min<uint64_t>(microseconds, UINT32_MAX)) })
        && write(headers->MainHeaderAt + reservedInMain, { scale, rate });
    for (const TAviStream& stream : headers->Streams) {
        if (stream.Type == FourCC("vids"))
            isWritten = isWritten && write(stream.HeaderAt + scaleInStream, { scale, rate });
    }
    return isWritten && file.flush();
}
