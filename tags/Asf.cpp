#include "tags/Asf.h"

#include "platform/text/Files.h"
#include "tags/TagText.h"

namespace {

constexpr int64_t objectHeaderSize = 24; // identifier and size
constexpr int64_t largestHeader = 64 << 20;
constexpr int firstLyricsStart = 1'572'864'000;
constexpr int64_t prerollMs = 3000;

struct TPlacedObject {
    Guid Id;
    int64_t Start = 0, End = 0;
};

std::optional<TPlacedObject> ObjectAt(QIODevice& file, int64_t position)
{
    const QByteArray header = ReadAt(file, position, objectHeaderSize);
    TByteReader bytes(header);
    const Guid id = Asf::ReadGuid(bytes);
    const uint64_t size = bytes.ReadLE(8);
    if (bytes.HasRunOut() || size < objectHeaderSize || size > uint64_t(INT64_MAX - position))
        return {};
    return TPlacedObject { id, position, position + int64_t(size) };
}

void AddLine(int64_t start, const QString& text, QStringList& lines)
{
    lines += QStringLiteral("<SYNC Start=") + QString::number(start) + QStringLiteral("><P Class=KRCC>\r") + text;
}

void AddLyrics(QString text, QStringList& lines)
{
    int start = firstLyricsStart;
    text.replace(QLatin1StringView("\r\n"), QLatin1StringView("\n")).replace(u'\r', u'\n');
    if (text.endsWith(u'\n'))
        text.chop(1);
    for (const QString& line : text.split(u'\n', text.isEmpty() ? Qt::SkipEmptyParts : Qt::KeepEmptyParts))
        AddLine(start++, line, lines);
}

// Whatever their type, since some writers call text bytes. Only those of timed lyrics really are.
bool HoldsLyrics(const Asf::TDescriptor& descriptor)
{
    constexpr int bytes = 1;
    const bool isTimed = descriptor.Name == u"WM/Lyrics_Synchronised" && descriptor.Type == bytes;
    return descriptor.Name.contains(u"WM/Lyrics") && !isTimed;
}

// Here an attribute's value follows its name.
void ReadExtensionLyrics(TByteReader& data, QStringList& lines)
{
    static constexpr QByteArrayView name("W\0M\0/\0L\0y\0r\0i\0c\0s\0\0\0", 20);
    data.Skip(18);
    const QByteArrayView attributes = data.View(data.ReadLE(4));
    if (const qsizetype at = attributes.indexOf(name); at >= 0)
        AddLyrics(TagTextUtf16(attributes.sliced(at + name.size())), lines);
}

void ReadScriptCommands(TByteReader& data, QStringList& lines)
{
    data.Skip(16);
    uint64_t commands = data.ReadLE(2);
    for (uint64_t types = data.ReadLE(2); types > 0; types--)
        data.Skip(data.ReadLE(2) * 2);
    for (; commands > 0 && data.Left() > 0; commands--) {
        const int64_t time = int64_t(data.ReadLE(4));
        data.Skip(2); // its type
        AddLine(time - prerollMs, TagTextUtf16(data.View(data.ReadLE(2) * 2)), lines);
    }
}

} // namespace

Guid Asf::ReadGuid(TByteReader& bytes)
{
    Guid guid { bytes.ReadLE32(), bytes.ReadLE16(), bytes.ReadLE16() };
    for (uint8_t& byte : guid.d)
        byte = bytes.ReadByte();
    return guid;
}

std::optional<Asf::TObject> Asf::Next(TByteReader& objects)
{
    const Guid id = ReadGuid(objects);
    const uint64_t size = objects.ReadLE(8);
    if (objects.HasRunOut() || size < objectHeaderSize)
        return {};
    const auto data = int64_t(std::min(size - objectHeaderSize, uint64_t(objects.Left())));
    return TObject { id, objects.Part(data) };
}

std::optional<Asf::TDescriptor> Asf::NextDescriptor(TByteReader& descriptors)
{
    TDescriptor descriptor;
    descriptor.Name = TagTextUtf16(descriptors.View(descriptors.ReadLE(2)));
    descriptor.Type = int(descriptors.ReadLE(2));
    descriptor.Value = descriptors.View(descriptors.ReadLE(2));
    return descriptors.HasRunOut() ? std::nullopt : std::optional(descriptor);
}

std::optional<QByteArray> Asf::ReadHeader(QIODevice& file)
{
    const std::optional<TPlacedObject> header = ObjectAt(file, 0);
    if (!header || header->Id != Header)
        return {};
    constexpr int64_t start = objectHeaderSize + 6; // behind the number of objects, which their sizes say too
    return ReadAt(file, start, std::min(header->End - start, largestHeader));
}

int ProbeAsfStream(QIODevice& file)
{
    constexpr int looksAt = 6;
    const std::optional<QByteArray> header = Asf::ReadHeader(file);
    if (!header)
        return 0;
    std::optional<uint64_t> codecs;
    for (TByteReader objects(*header); auto object = Asf::Next(objects);) {
        if (object->Id == Asf::CodecList) {
            object->Data.Skip(16);
            codecs = object->Data.ReadLE(4);
        }
    }
    std::optional<TPlacedObject> object = ObjectAt(file, 0);
    for (int i = 1; i < looksAt && object; i++) {
        object = ObjectAt(file, object->End);
        if (object && (object->Id == Asf::SimpleIndex || (codecs == 1u && object->End == file.size())))
            return 2;
    }
    return 1;
}

int ProbeAsfFile(const QString& fileName)
{
    QFile file;
    return OpenFile(file, fileName, QIODevice::ReadOnly) ? ProbeAsfStream(file) : -1;
}

void ReadAsfLyrics(QIODevice& file, QStringList& lines)
{
    const std::optional<QByteArray> header = Asf::ReadHeader(file);
    if (!header)
        return;
    for (TByteReader objects(*header); auto object = Asf::Next(objects);) {
        if (object->Id == Asf::ExtendedContentDescription) {
            object->Data.Skip(2);
            while (const auto descriptor = Asf::NextDescriptor(object->Data)) {
                if (HoldsLyrics(*descriptor))
                    AddLyrics(TagTextUtf16(descriptor->Value), lines);
            }
        } else if (object->Id == Asf::HeaderExtension) {
            ReadExtensionLyrics(object->Data, lines);
        } else if (object->Id == Asf::ScriptCommand) {
            ReadScriptCommands(object->Data, lines);
            return;
        }
    }
}

void ReadAsfLyrics(const QString& fileName, QStringList& lines)
{
    QFile file;
    if (OpenFile(file, fileName, QIODevice::ReadOnly))
        ReadAsfLyrics(file, lines);
}
