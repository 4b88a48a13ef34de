#include "tags/WmaFile.h"

#include "tags/Asf.h"
#include "tags/OggVorbis.h"
#include "tags/TagText.h"

#include <QHash>
#include <QIODevice>

#include <cmath>

namespace {

constexpr qsizetype longestText = 500; // bytes

QString Text(QByteArrayView value) { return TagTextUtf16(value.first(std::min(value.size(), longestText))); }

struct TWmaHeader {
    uint64_t PlayDuration = 0; // 100 ns, with the preroll
    uint64_t Preroll = 0;      // ms
    uint64_t MaximumBitRate = 0;
    uint64_t Channels = 0, SampleRate = 0, BytesPerSecond = 0;
    QHash<QString, QString> Texts;  // by the upper-case name of the attribute
    QHash<QString, QString> Others; // the second and later values of one that has several
};

void ReadFileProperties(TByteReader& data, TWmaHeader& header)
{
    data.Skip(40); // identifier, size, creation date, packets
    header.PlayDuration = data.ReadLE(8);
    data.Skip(8); // the time that sending takes
    header.Preroll = data.ReadLE(8);
    data.Skip(12); // flags, packet sizes
    header.MaximumBitRate = data.ReadLE(4);
}

void ReadStreamProperties(TByteReader& data, TWmaHeader& header)
{
    if (Asf::ReadGuid(data) != Asf::AudioMedia)
        return;
    data.Skip(16 + 8 + 4 + 4 + 2 + 4 + 2); // error correction, offset, lengths, flags, reserved, the codec's tag
    header.Channels = data.ReadLE(2);
    header.SampleRate = data.ReadLE(4);
    header.BytesPerSecond = data.ReadLE(4);
}

void ReadContentDescription(TByteReader& data, TWmaHeader& header)
{
    static const QString names[] = { "WM/TITLE", "WM/AUTHOR", "", "WM/DESCRIPTION", "" }; // the copyright, the rating
    uint64_t lengths[5];
    for (uint64_t& length : lengths)
        length = data.ReadLE(2);
    for (int i = 0; i < 5; i++) {
        const QString text = Text(data.View(lengths[i]));
        if (!text.isEmpty())
            header.Texts[names[i]] = text;
    }
}

void ReadExtendedDescription(TByteReader& data, TWmaHeader& header)
{
    for (uint64_t left = data.ReadLE(2); left > 0; left--) {
        const auto descriptor = Asf::NextDescriptor(data);
        if (!descriptor)
            return;
        if (descriptor->Type == 0)
            header.Texts[descriptor->Name.toUpper()] = Text(descriptor->Value);
    }
}

void ReadMetadataLibrary(TByteReader& data, TWmaHeader& header)
{
    for (uint64_t left = data.ReadLE(2); left > 0 && !data.HasRunOut(); left--) {
        data.Skip(4); // language, stream
        const uint64_t nameSize = data.ReadLE(2), type = data.ReadLE(2), size = data.ReadLE(4);
        QString name = Text(data.View(int64_t(nameSize))).toUpper();
        if (name == "AUTHOR")
            name = "WM/AUTHOR";
        if (const QString value = Text(data.View(int64_t(size))); type == 0)
            AddToTag(header.Others[name], value);
    }
}

void ReadHeaderExtension(TByteReader& data, TWmaHeader& header)
{
    data.Skip(18); // reserved
    for (TByteReader objects = data.Part(int64_t(data.ReadLE(4))); auto object = Asf::Next(objects);) {
        if (object->Id == Asf::MetadataLibrary)
            ReadMetadataLibrary(object->Data, header);
    }
}

TWmaHeader ReadWmaHeader(QByteArrayView bytes)
{
    TWmaHeader header;
    for (TByteReader objects(bytes); auto object = Asf::Next(objects);) {
        if (object->Id == Asf::FileProperties)
            ReadFileProperties(object->Data, header);
        else if (object->Id == Asf::StreamProperties)
            ReadStreamProperties(object->Data, header);
        else if (object->Id == Asf::ContentDescription)
            ReadContentDescription(object->Data, header);
        else if (object->Id == Asf::ExtendedContentDescription)
            ReadExtendedDescription(object->Data, header);
        else if (object->Id == Asf::HeaderExtension)
            ReadHeaderExtension(object->Data, header);
    }
    return header;
}

} // namespace

void TWMAfile::ReadFromFile(QIODevice& file)
{
    *this = {};
    const std::optional<QByteArray> bytes = Asf::ReadHeader(file);
    if (!bytes)
        return;
    const TWmaHeader header = ReadWmaHeader(*bytes);
    const auto isWithin = [](uint64_t value, uint64_t least, uint64_t most) { return value >= least && value <= most; };
    Valid = isWithin(header.MaximumBitRate, 1, 6'399'999) && isWithin(header.Channels, 1, 6)
        && isWithin(header.SampleRate, 8000, 96000) && isWithin(header.BytesPerSecond, 1, 79'999);
    if (!Valid)
        return;
    FileSize = file.size();
    Channels = int(header.Channels);
    SampleRate = int(header.SampleRate);
    Duration = double(header.PlayDuration) / 1e7 - double(header.Preroll) / 1e3;
    BitRate = int(header.BytesPerSecond * 8 / 1000);
    if (Duration > 0)
        BitRate = int(std::min(std::nearbyint(double(FileSize) * 8 / 1000 / Duration), 65535.));
    else // a broadcast doesn't know
        Duration = double(FileSize) * 8 / double(header.MaximumBitRate);
    Title = header.Texts.value("WM/TITLE");
    Artist = header.Texts.value("WM/AUTHOR");
    AddToTag(Artist, header.Others.value("WM/AUTHOR"));
    Album = header.Texts.value("WM/ALBUMTITLE");
    Track = header.Texts.value("WM/TRACK").toInt();
    Year = header.Texts.value("WM/YEAR");
    Genre = header.Texts.value("WM/GENRE");
    AddToTag(Genre, header.Others.value("WM/GENRE"));
    Comment = header.Texts.value("WM/DESCRIPTION");
}

const char* TWMAfile::GetChannelModeName() const { return ChannelModeName(Channels); }
