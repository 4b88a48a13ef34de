/*
 * Gathers what the objects of an ASF header say into one TAsfHeader. Read walks through them, goes
 * into the header extension as well, and hands what it finds to ReadObject, which picks a reader
 * by identifier and passes over unknown ones. The readers file their findings under stream
 * numbers, where number 0 collects what is said of the whole file. An object can speak of a stream
 * or a language that is described later, so Complete joins these only at the end. Content that is
 * not dealt with here ends the reading with EHandOver.
 */
#include "demux/asf/AsfHeader.h"

#include "demux/mpeg/AudioFrames.h"
#include "tags/Asf.h"
#include "tags/TagText.h"

#include <QLocale>

#include <numeric>

namespace {

constexpr Guid extendedStreamProperties = "{14E6A5CB-C672-4332-8399-A96952065B5A}"_guid;
constexpr Guid marker = "{F487CD01-A951-11CF-8EE6-00C00C205365}"_guid;
constexpr Guid metadata = "{C5F8CBEA-5BAF-4877-8467-AA8C44FA4CCA}"_guid;
constexpr Guid metadataLibrary = "{44231C94-9498-49D1-A141-1D134E457054}"_guid;
constexpr Guid languageList = "{7C4346A9-EFE0-4BFC-B229-393EDE415C85}"_guid;
constexpr Guid streamBitrateProperties = "{7BF875CE-468D-11D1-8D82-006097C9A2B2}"_guid;
constexpr Guid contentEncryption = "{2211B3FB-BD23-11D2-B4B7-00A0C955FC6E}"_guid;
constexpr Guid extendedContentEncryption = "{298AE614-2622-4C17-B935-DAE07EE9289C}"_guid;
constexpr Guid advancedContentEncryption = "{43058533-6981-49E6-9B74-AD12CB86D58C}"_guid;

constexpr Guid videoMedia = "{BC19EFC0-5B4D-11CF-A8FD-00805F5C442B}"_guid;
constexpr Guid jpegMedia = "{B61BE100-5B4E-11CF-A8FD-00805F5C442B}"_guid;
constexpr Guid embeddedAudio = "{31178C9D-03E1-4528-B582-3DF9DB22F503}"_guid;
constexpr Guid audioSpread = "{BFC3CD50-618F-11CF-8BB2-00AA00B4E220}"_guid;
constexpr Guid pixelAspectExtension = "{1B1EE554-F9EA-4BC8-821A-376B74E4C4B8}"_guid;

// The number takes the lower seven bits of its field; in the stream properties the bits above hold
// flags such as `encrypted`.
constexpr int streamNumberMask = 0x7F;
constexpr uint64_t longestTime = uint64_t(second) * 3600 * 24 * 365;

Time ReadTime(TByteReader& data, Time unit = 1)
{
    const uint64_t count = data.ReadLE(8);
    // Dividing the limit, not multiplying the count, keeps a huge count from overflowing. What
    // comes to a year or more is taken for damage and reads as 0.
    return count < longestTime / uint64_t(unit) ? Time(count) * unit : 0;
}

class THeaderReader {
public:
    TAsfHeader Read(QByteArrayView bytes)
    {
        for (TByteReader objects(bytes); auto object = Asf::Next(objects);) {
            if (object->Id != Asf::HeaderExtension) {
                ReadObject(*object);
                continue;
            }
            object->Data.Skip(22); // reserved, and the size once more
            while (auto inner = Asf::Next(object->Data))
                ReadObject(*inner);
        }
        // This has to be a copy: the next line erases entry 0 if it has neither picture nor sound.
        // The brackets create the entry if nothing was said of the whole file, so the copy is then
        // a blank one.
        const TAsfStream all = header.Streams[0];
        std::erase_if(header.Streams, [](const auto& each) { return !each.second.Video && !each.second.Audio; });
        for (auto& [number, stream] : header.Streams)
            Complete(stream, all);
        // The result is moved out, so a reader serves for one header.
        return std::move(header);
    }

private:
    void ReadObject(Asf::TObject& object)
    {
        const Guid& id = object.Id;
        if (id == Asf::FileProperties)
            ReadFileProperties(object.Data);
        else if (id == Asf::StreamProperties)
            ReadStreamProperties(object.Data);
        else if (id == extendedStreamProperties)
            ReadExtendedStreamProperties(object.Data);
        else if (id == streamBitrateProperties)
            ReadBitRates(object.Data);
        else if (id == marker)
            ReadMarkers(object.Data);
        else if (id == languageList)
            ReadLanguages(object.Data);
        else if (id == metadata || id == metadataLibrary)
            ReadMetadata(object.Data);
        else if (id == Asf::ExtendedContentDescription)
            ReadDescriptors(object.Data);
        else if (id == contentEncryption || id == extendedContentEncryption || id == advancedContentEncryption)
            throw EHandOver("encryption");
    }

    // Section 3.2
    void ReadFileProperties(TByteReader& data)
    {
        constexpr int broadcast = 1;
        data.Skip(40); // identifier, size, date, number of packets
        const Time playDuration = ReadTime(data);
        data.Skip(8); // how long it takes to send
        header.Preroll = ReadTime(data, millisecond);
        // While a broadcast is being written its length isn't known, so the field is ignored.
        header.PlayDuration = data.ReadLE(4) & broadcast ? 0 : playDuration;
        const auto smallestPacket = int64_t(data.ReadLE(4));
        header.PacketSize = int64_t(data.ReadLE(4));
        // The file states a smallest and a largest size. Only where they agree can one PacketSize
        // stand for all packets.
        if (smallestPacket != header.PacketSize || header.PacketSize > TByteReader::bufferSize)
            throw EHandOver("packets of different sizes, or very large ones");
    }

    // Section 3.3
    void ReadStreamProperties(TByteReader& data)
    {
        constexpr int encrypted = 0x8000;
        const Guid type = Asf::ReadGuid(data), correctionType = Asf::ReadGuid(data);
        data.Skip(8); // an offset that the times already hold
        const uint64_t formatSize = data.ReadLE(4), correctionSize = data.ReadLE(4), flags = data.ReadLE(2);
        data.Skip(4);
        TByteReader format = data.Part(int64_t(formatSize));
        TByteReader correction = data.Part(int64_t(correctionSize));
        // The brackets create the entry if the stream is new. If another object spoke of it
        // before, its language, bit rate or shape is already there and stays.
        TAsfStream& stream = header.Streams[flags & streamNumberMask];
        if (flags & encrypted)
            throw EHandOver("encryption");
        if (type == jpegMedia)
            throw EHandOver("a stream of still pictures");
        // A stream can be described on its own and again within its extended properties. The first
        // description that gave a format stays. The checks for encryption and still pictures come
        // before this, so they apply to a repeated one too.
        if (stream.Video || stream.Audio)
            return;

        if (type == videoMedia) {
            format.Skip(11); // the size, which the bitmap header repeats
            ReadVideoFormat(format, stream);
        } else if (type == Asf::AudioMedia) {
            // Streams of other types end up here, and the condition itself reads 16 bytes of their
            // format. Those that hold no sound get neither Video nor Audio, and Read drops them.
            ReadAudioFormat(format, stream);
        } else if (Asf::ReadGuid(format) == embeddedAudio) {
            format.Skip(48); // the rest of a media type
            ReadAudioFormat(format, stream);
            stream.IsRecorded = true;
        }
        if (stream.Audio && correctionType == audioSpread) {
            stream.Spread.Span = correction.ReadByte();
            const int packetLength = int(correction.ReadLE(2));
            stream.Spread.ChunkLength = int(correction.ReadLE(2));
            // A packet of 2048 bytes in chunks of 256 gives 8 chunks. A chunk length of 0 would
            // otherwise divide by zero.
            stream.Spread.Chunks = packetLength / std::max(stream.Spread.ChunkLength, 1);
        }
    }

    static void ReadVideoFormat(TByteReader& format, TAsfStream& stream)
    {
        format.Skip(4); // its size, which a palette exceeds
        const auto width = int32_t(format.ReadLE(4)), height = int32_t(format.ReadLE(4));
        format.Skip(2); // planes
        const int bitCount = int(format.ReadLE(2));
        const auto compression = uint32_t(format.ReadLE(4));
        format.Skip(20);
        stream.IsRecorded = compression == FourCC("DVR ");
        constexpr int longestSide = 32767;
        // The fields were read without a check, so a block that ended early is noticed only here,
        // before its numbers are used. A negative height is allowed, as it stands for rows that
        // run from the top.
        if (format.HasRunOut() || width < 0 || width > longestSide || height < -longestSide || height > longestSide)
            throw EHandOver("a picture format that is damaged");
        stream.Video.emplace().SetFormat(compression, width, height, format.View(format.Left()), bitCount);
    }

    static void ReadAudioFormat(TByteReader& format, TAsfStream& stream)
    {
        TByteReader block(format.View(format.Left()));
        const WaveFormat wave = ReadWaveFormat(block);
        // The codec's own bytes follow the wave format, and cbSize tells how many there are.
        stream.Audio.emplace().SetFormat(wave, block.ReadBlock(wave.cbSize));
        stream.Audio->IsFramed = !HasFramesOfItsOwn(wave.wFormatTag);
    }

    // Section 4.1
    void ReadExtendedStreamProperties(TByteReader& data)
    {
        data.Skip(48); // times, rates and buffers
        TAsfStream& stream = header.Streams[data.ReadLE(2) & streamNumberMask];
        // This is a place in the language list, which may not have been read yet. Complete looks
        // it up.
        stream.Language = data.ReadLE(2);
        stream.FrameDuration = ReadTime(data);
        uint64_t names = data.ReadLE(2), extensions = data.ReadLE(2);
        // A count that is too high in a damaged file does no more than use up the data, since the
        // loop also stops when nothing is left.
        for (; names > 0 && data.Left() > 0; names--) {
            data.Skip(2); // its language
            data.Skip(data.ReadLE(2));
        }
        for (; extensions > 0 && data.Left() > 0; extensions--) {
            // Within braces the values are read from left to right, so the identifier comes before
            // the size. Extensions with an unknown identifier are kept as well.
            stream.Extensions.push_back({ Asf::ReadGuid(data), int(data.ReadLE(2)) });
            TByteReader info = data.Part(data.ReadLE32());
            // A shape that is already known is not replaced. The information is a part of its own,
            // so whatever is left unread in it doesn't shift the next extension.
            if (stream.Extensions.back().System == pixelAspectExtension && !stream.PixelWidth) {
                stream.PixelWidth = info.ReadByte();
                stream.PixelHeight = info.ReadByte();
            }
        }
        // The stream properties may stand in here instead of at the top level, and are then read
        // in the same way.
        if (auto inner = Asf::Next(data); inner && inner->Id == Asf::StreamProperties)
            ReadStreamProperties(inner->Data);
    }

    // Section 3.12
    void ReadBitRates(TByteReader& data)
    {
        for (uint64_t count = data.ReadLE(2); count > 0 && data.Left() > 0; count--) {
            TAsfStream& stream = header.Streams[data.ReadLE(2) & streamNumberMask];
            stream.BitRate = uint32_t(data.ReadLE(4));
        }
    }

    // Section 3.7
    void ReadMarkers(TByteReader& data)
    {
        data.Skip(16);
        uint64_t count = data.ReadLE(4);
        data.Skip(2);
        data.Skip(data.ReadLE(2)); // the name of the list
        for (; count > 0; count--) {
            data.Skip(8); // its place in the data
            const Time time = ReadTime(data);
            data.Skip(10); // length of the entry, time of sending, flags
            // The length counts characters of 16 bits, hence the doubling.
            const QString name = TagTextUtf16(data.View(data.ReadLE(4) * 2));
            // The count alone could ask for billions of rounds. The first marker that doesn't fit
            // ends the loop and isn't added, while those before it stay.
            if (data.HasRunOut())
                return;
            header.Markers.push_back({ time, name });
        }
    }

    // Section 4.6
    void ReadLanguages(TByteReader& data)
    {
        for (uint64_t count = data.ReadLE(2); count > 0 && data.Left() > 0; count--) {
            const QString tag = TagTextUtf16(data.View(data.ReadByte())); // "en-us"
            const QLocale::Language language = QLocale::codeToLanguage(tag.section(u'-', 0, 0));
            // "de-de" becomes "ger". An unknown language still adds an empty string, since streams
            // refer to this list by position and the later ones would otherwise move up.
            languages += language > QLocale::C ? QLocale::languageToCode(language, QLocale::ISO639Part2B) : QString();
        }
    }

    // Sections 4.7 and 4.8
    void ReadMetadata(TByteReader& data)
    {
        for (uint64_t count = data.ReadLE(2); count > 0 && data.Left() > 0; count--) {
            data.Skip(2); // its language
            const uint64_t stream = data.ReadLE(2), nameSize = data.ReadLE(2);
            data.Skip(2); // its type
            const uint64_t valueSize = data.ReadLE(4);
            // The name has to be taken before the value, which lies behind it.
            const QString name = TagTextUtf16(data.View(nameSize));
            NoteAttribute(stream & streamNumberMask, name, data.View(valueSize));
        }
    }

    // Section 3.11
    void ReadDescriptors(TByteReader& data)
    {
        data.Skip(2); // their number
        while (const auto descriptor = Asf::NextDescriptor(data))
            NoteAttribute(0, descriptor->Name, descriptor->Value);
    }

    void NoteAttribute(int stream, const QString& name, QByteArrayView value)
    {
        // ID3 tags keep pictures in frames named APIC, or PIC in older ones, so a search for the
        // shorter name finds both.
        if (name == u"WM/Picture" || (name == u"ID3" && value.contains(QByteArrayView("PIC"))))
            throw EHandOver("a cover picture");
        const auto number = [value] {
            // Values come in different widths. Up to four bytes are read, so one of two bytes is
            // read whole and one of eight by its lower half.
            return int64_t(TByteReader(value).ReadLE(int(std::min<qsizetype>(value.size(), 4))));
        };
        if (name == u"AspectRatioX")
            header.Streams[stream].PixelWidth = number();
        if (name == u"AspectRatioY")
            header.Streams[stream].PixelHeight = number();
    }

    // `all` is what was said of no stream in particular.
    void Complete(TAsfStream& stream, const TAsfStream& all) const
    {
        // One of the two is present, as Read has erased the other streams before.
        TDemuxTrack& track = stream.Video ? static_cast<TDemuxTrack&>(*stream.Video) : *stream.Audio;
        // A position beyond the end of the list gives an empty string.
        if (stream.Language)
            track.Language = languages.value(qsizetype(*stream.Language));
        if (!stream.Video)
            return;
        stream.Video->FrameDuration = stream.FrameDuration;
        // Width and height only make sense as a pair, so a stream that has just one of them takes
        // both from the whole file.
        const TAsfStream& shaped = stream.PixelWidth && stream.PixelHeight ? stream : all;
        const BitmapInfoHeader bitmap = stream.Video->Bitmap();
        const int64_t x = shaped.PixelWidth * bitmap.biWidth, y = shaped.PixelHeight * std::abs(bitmap.biHeight);
        // 1440 x 1080 with pixels of 4:3 gives 5760 and 3240, whose common divisor 360 leaves
        // 16:9. If a factor is 0, x && y fails before the division, and the aspect ratio stays as
        // it was.
        if (const int64_t common = std::gcd(x, y); x && y && std::max(x, y) / common <= INT32_MAX) {
            stream.Video->AspectX = int(x / common);
            stream.Video->AspectY = int(y / common);
        }
    }

    TAsfHeader header;
    QStringList languages;
};

} // namespace

TAsfHeader ReadAsfHeader(QByteArrayView objects) { return THeaderReader().Read(objects); }
