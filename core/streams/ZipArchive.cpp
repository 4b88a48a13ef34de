/*
 * Lists the entries of an archive once and then unpacks them on demand. Open and OpenStream both
 * end in List; Open owns its file, while a stream handed to OpenStream is only pointed to and must
 * last until Close or the next opening. Extracting goes through Unpack, which hands piece after
 * piece to a function and throws EZipError if the entry doesn't prove whole. Unpacking is const
 * but moves the shared stream.
 */
#include "core/streams/ZipArchive.h"

#include "core/streams/GrowingFileStream.h"
#include "core/streams/ZipDirectory.h"
#include "platform/text/FileName.h"

#include <zlib.h>

namespace {

// Some archives part their folders by backslashes.
QString Comparable(QString name) { return FoldedName(name.replace(u'\\', u'/')); }

} // namespace

TZipArchive::TZipArchive() = default;

TZipArchive::~TZipArchive() = default;

bool TZipArchive::Open(const QString& fileName)
{
    Close();
    try {
        file = std::make_unique<TGrowingFileStream>(fileName);
    } catch (const EStreamError&) {
        return false;
    }
    // Set after Close(), which clears it. An archive from OpenStream has none, and its messages
    // begin with the entry's name.
    archiveName = NameInFolder(fileName) + ": ";
    return List(*file);
}

bool TZipArchive::OpenStream(QIODevice& newStream)
{
    Close();
    return List(newStream);
}

bool TZipArchive::List(QIODevice& newStream)
{
    entries = ReadZipDirectory(newStream, newStream.pos());
    stream = &newStream;
    if (entries.empty())
        Close();
    return !entries.empty();
}

void TZipArchive::Close()
{
    entries.clear();
    stream = nullptr;
    file.reset();
    archiveName.clear();
}

QStringList TZipArchive::GetFileNames(bool withPath) const
{
    QStringList names;
    for (const TEntry& entry : entries) {
        const qsizetype folder = std::max(entry.Name.lastIndexOf(u'/'), entry.Name.lastIndexOf(u'\\')) + 1;
        names += withPath ? entry.Name : entry.Name.mid(folder);
    }
    return names;
}

int64_t TZipArchive::SizeOf(int index) const { return At(index).Size; }

// Tells where the entry's bytes stand as they are, for reading them in place; nothing for one that
// is packed or encrypted, or doesn't fit into the stream. The checksum is not looked at here.
std::optional<int64_t> TZipArchive::FindStored(int index) const
{
    const TEntry& entry = At(index);
    if (entry.Flags & encryptedFlag || entry.Method != storedMethod || entry.PackedSize != entry.Size)
        return {};
    const auto data = FindZipData(*stream, entry.Header);
    return data && entry.Size >= 0 && entry.Size <= stream->size() - *data ? data : std::nullopt;
}

QByteArray TZipArchive::Extract(int index, int64_t atMost) const
{
    const TEntry& entry = At(index);
    constexpr int64_t mostBelieved = 16 << 20; // of the size that an archive announces
    QByteArray bytes;
    // An entry that announces 4 GB gets 16 MB at first, and more only as real bytes arrive.
    bytes.reserve(std::clamp<int64_t>(std::min(entry.Size, atMost), 0, mostBelieved));
    Unpack(entry, [&](QByteArrayView piece) {
        if (bytes.size() + piece.size() > atMost)
            throw EZipError(EZipError::TooLarge, archiveName + entry.Name + ": larger than allowed");
        bytes.append(piece);
        return true;
    });
    return bytes;
}

void TZipArchive::ExtractTo(int index, QIODevice& target) const
{
    // Pieces are written before the checksum is known: when this throws, target may already hold
    // part of the entry or all of it.
    Unpack(At(index), [&](QByteArrayView piece) {
        if (target.write(piece.data(), piece.size()) != piece.size())
            throw EStreamError(target.errorString().toStdString());
        return true;
    });
}

std::optional<QByteArray> TZipArchive::ExtractByName(const QString& fullName) const
{
    const QString wanted = Comparable(fullName);
    // The first match in the order of the listing wins. An empty result means that there is none;
    // a match that can't be unpacked throws.
    for (int i = 0; i < Count(); i++) {
        if (Comparable(entries[size_t(i)].Name) == wanted)
            return Extract(i);
    }
    return {};
}

std::optional<QByteArray> TZipArchive::ExtractFirstContaining(const QString& partOfName, int64_t atMost) const
{
    const QString wanted = Comparable(partOfName);
    for (int i = 0; i < Count(); i++) {
        if (Comparable(entries[size_t(i)].Name).contains(wanted))
            return Extract(i, atMost);
    }
    return {};
}

const TZipArchive::TEntry& TZipArchive::At(int index) const
{
    if (index < 0 || index >= Count())
        throw std::out_of_range("Index out of range.");
    return entries[size_t(index)];
}

void TZipArchive::Unpack(const TEntry& entry, const std::function<bool(QByteArrayView)>& take) const
{
    const auto fail = [&](EZipError::TReason reason, const char* text) {
        throw EZipError(reason, archiveName + entry.Name + ": " + text);
    };
    if (entry.Flags & encryptedFlag)
        fail(EZipError::Encrypted, "encrypted");
    if (entry.Method != storedMethod && entry.Method != deflatedMethod)
        fail(EZipError::UnknownMethod, "packed by an unknown method");
    const auto data = FindZipData(*stream, entry.Header);
    // Compared by subtraction, since a huge PackedSize added to *data could overflow. fail throws,
    // so data holds a place from here on.
    if (!data || entry.PackedSize < 0 || entry.PackedSize > stream->size() - *data)
        fail(EZipError::Damaged, "the archive ends early");

    int64_t size = 0;
    uLong checksum = 0;
    const auto check = [&](QByteArrayView piece) {
        size += piece.size();
        checksum = crc32_z(checksum, reinterpret_cast<const Bytef*>(piece.data()), size_t(piece.size()));
        return size <= entry.Size && take(piece); // an entry that is larger than it says is damaged, or a trap
    };
    bool isWhole = true;
    if (entry.Method == deflatedMethod) {
        isWhole = Inflate(*stream, *data, entry.PackedSize, check).has_value();
    } else {
        isWhole = stream->seek(*data);
        for (int64_t left = entry.PackedSize; isWhole && left > 0;) {
            // 150'000 stored bytes come as 65'536, 65'536 and 18'928. An empty piece means that
            // the stream ended or failed, and must stop the loop, as left would no longer shrink.
            const QByteArray piece = stream->read(std::min<int64_t>(left, 1 << 16));
            isWhole = !piece.isEmpty() && check(piece);
            left -= piece.size();
        }
    }
    // The size is compared once more because check only catches too much, not too little.
    if (!isWhole || size != entry.Size || checksum != entry.Checksum)
        fail(EZipError::Damaged, "damaged");
}
