#include "demux/mp4/MovFormats.h"

#include "demux/mpeg/SequenceHeaders.h"

#include <QColor>
#include <QtEndian>

#include <numeric>

namespace {

// ---- descriptors ----------------------------------------------------------------------------------

// The value of the next descriptor, if it has that tag.
std::optional<QByteArrayView> ReadDescriptor(TByteReader& reader, int tag)
{
    if (reader.ReadByte() != tag)
        return {};
    int64_t length = 0;
    for (int i = 0, part = 0x80; i < 4 && part & 0x80; i++) {
        part = reader.ReadByte();
        length = length << 7 | (part & 0x7F);
    }
    return reader.Peek(length);
}

void SkipStreamFields(TByteReader& reader)
{
    constexpr int dependsOnStream = 0x80, hasAddress = 0x40, hasClockStream = 0x20;
    reader.Skip(2);
    const int flags = reader.ReadByte();
    reader.Skip(flags & dependsOnStream ? 2 : 0);
    reader.Skip(flags & hasAddress ? reader.ReadByte() : 0);
    reader.Skip(flags & hasClockStream ? 2 : 0);
}

// ---- palettes -------------------------------------------------------------------------------------

using TPalette = std::vector<QRgb>;

TPalette GreyRamp(int count)
{
    TPalette greys;
    for (int i = 0; i < count; i++) {
        const int grey = 255 - i * 255 / (count - 1);
        greys.push_back(qRgb(grey, grey, grey));
    }
    return greys;
}

TPalette DefaultPalette(int count)
{
    if (count <= 4)
        return GreyRamp(count);
    if (count == 16) {
        return { 0xFFFFFF, 0xFCF305, 0xFF6402, 0xDD0806, 0xF20884, 0x4600A5, 0x0000D4, 0x02ABEA, 0x1FB714, 0x006411,
            0x562C05, 0x90713A, 0xC0C0C0, 0x808080, 0x404040, 0x000000 };
    }
    // A cube of six steps from white down, the steps between them in red, green, blue and grey, and black.
    TPalette colours;
    for (int i = 215; i > 0; i--)
        colours.push_back(qRgb(i / 36 * 0x33, i / 6 % 6 * 0x33, i % 6 * 0x33));
    for (const QRgb tint : { 0x110000, 0x001100, 0x000011, 0x111111 }) {
        for (const QRgb step : { 14, 13, 11, 10, 8, 7, 5, 4, 2, 1 })
            colours.push_back(tint * step);
    }
    colours.push_back(0);
    return colours;
}

TPalette ReadColourTable(TByteReader& fields, int count)
{
    constexpr int areInOrder = 0x8000;
    const uint32_t first = fields.ReadBE32();
    const int flags = fields.ReadBE16();
    const uint32_t last = fields.ReadBE16();
    if (last <= first)
        return DefaultPalette(count);
    TPalette colours(size_t(count), 0);
    for (uint32_t i = first; i <= last && !fields.AtEnd(); i++) {
        const uint32_t stated = fields.ReadBE16(), index = flags & areInOrder ? i : stated;
        const int red = fields.ReadBE16() >> 8, green = fields.ReadBE16() >> 8, blue = fields.ReadBE16() >> 8;
        if (index < colours.size())
            colours[index] = qRgb(red, green, blue);
    }
    return colours;
}

// Blue, green, red and 0 for each colour. The reader stands at the table's identifier, and afterwards behind the table.
QByteArray ReadPalette(TByteReader& fields, uint32_t format, int bits, bool isGrey)
{
    const bool hasTable = fields.ReadBE16() == 0;
    if (bits != 1 && bits != 2 && bits != 4 && bits != 8)
        return {};
    const int count = 1 << bits;
    TPalette colours = hasTable ? ReadColourTable(fields, count) : isGrey ? GreyRamp(count) : DefaultPalette(count);
    if (isGrey && !hasTable && format == FourCC("cvid"))
        std::ranges::reverse(colours);
    QByteArray bytes;
    for (const QRgb colour : colours)
        bytes.append(char(qBlue(colour))).append(char(qGreen(colour))).append(char(qRed(colour))).append('\0');
    return bytes;
}

// ---- pictures -------------------------------------------------------------------------------------

// QuickTime's old codecs. Those that have colours by number get a palette, the others the whole description.
constexpr uint32_t paletteFormats[] = { FourCC("rle "), FourCC("smc "), FourCC("cvid"), FourCC("8BPS") };
constexpr uint32_t plainFormats[] = { FourCC("rpza"), FourCC("SVQ1"), FourCC("SVQ3"), FourCC("jpeg"), FourCC("mjpa"),
    FourCC("mjpb"), FourCC("png "), FourCC("h263"), FourCC("s263"), FourCC("dvc "), FourCC("dvcp"), FourCC("dvpp") };

bool IsAmong(uint32_t format, std::span<const uint32_t> formats)
{
    return std::ranges::find(formats, format) != formats.end();
}

QByteArrayView BehindStartCode(QByteArrayView bytes, char code)
{
    const char mark[] = { 0, 0, 1, code };
    const qsizetype at = bytes.indexOf(QByteArrayView(mark, sizeof mark));
    return at < 0 ? QByteArrayView() : bytes.sliced(at + qsizetype(sizeof mark));
}

// The headers of a stream end where its first group or picture begins.
QByteArrayView HeadersOf(QByteArrayView sample, std::initializer_list<char> endCodes)
{
    for (const char code : endCodes) {
        if (const QByteArrayView rest = BehindStartCode(sample, code); !rest.isNull())
            sample.chop(rest.size() + 4);
    }
    return sample;
}

struct TPictureCoding {
    uint32_t Compression;
    QByteArrayView Extra;
    TVideoSequenceInfo Sequence = {};
};

TPictureCoding AvcCodingOf(const TMovTrack& track, const TAtom& extensions)
{
    constexpr qsizetype firstSet = 8; // behind its length
    TPictureCoding coding { FourCC("avc1"), extensions.Child(FourCC("avcC")).Bytes };
    if (coding.Extra.size() <= firstSet || (coding.Extra[5] & 0x1F) == 0)
        track.HandOver("no parameter sets");
    if (!ReadH264SequenceParameters(coding.Sequence, coding.Extra.sliced(firstSet + 1)))
        coding.Sequence = {};
    return coding;
}

TPictureCoding MpegCodingOf(const TMovTrack& track, const TAtom& extensions, QByteArrayView firstSample)
{
    constexpr int mpeg4Visual = 0x20, firstMpeg2 = 0x60, lastMpeg2 = 0x65, mpeg1 = 0x6A;
    const auto descriptor =
        ParseESDescriptor(extensions.Child(FourCC("esds"))).value_or(TESDescriptor { mpeg4Visual, 0, {} });
    const int type = descriptor.ObjectType;
    const QByteArrayView headers = descriptor.DecoderSpecific.isEmpty() ? firstSample : descriptor.DecoderSpecific;
    if (type == mpeg4Visual) {
        TPictureCoding coding { FourCC("MP4V"), HeadersOf(headers, { '\xB3', '\xB6' }) };
        if (!ReadMpeg4VolHeader(coding.Sequence, BehindStartCode(coding.Extra, 0x20)))
            coding.Sequence = {};
        return coding;
    }
    if (type != mpeg1 && (type < firstMpeg2 || type > lastMpeg2))
        track.HandOver(QString("pictures of object type 0x%1").arg(type, 0, 16));
    TPictureCoding coding { type == mpeg1 ? FourCC("MPG1") : FourCC("MPG2"), HeadersOf(headers, { '\xB8', 0 }) };
    if (ReadMpegSequenceHeader(coding.Sequence, BehindStartCode(coding.Extra, '\xB3')))
        ReadMpegSequenceExtension(coding.Sequence, BehindStartCode(coding.Extra, '\xB5'));
    else
        coding.Sequence = {};
    return coding;
}

std::optional<Colour> ReadColour(const TAtom& atom)
{
    TByteReader fields(atom.Bytes);
    const uint32_t kind = fields.ReadLE32();
    if (kind != FourCC("nclc") && kind != FourCC("nclx"))
        return {};
    fields.Skip(2); // primaries
    const int transfer = fields.ReadBE16(), matrix = fields.ReadBE16();
    return ColourOfCodes(
        matrix, transfer, kind == FourCC("nclx") ? std::optional<bool>(fields.ReadByte() >> 7) : std::nullopt);
}

// As it is stated, else as it follows from a size for showing that differs from the described one. 0: neither.
std::pair<int64_t, int64_t> PixelShapeOf(const TMovTrack& track, QSize described, const TAtom& stated)
{
    if (PeekBE32(stated.Bytes) && PeekBE32(stated.Bytes, 4))
        return { PeekBE32(stated.Bytes), PeekBE32(stated.Bytes, 4) };
    if (described == QSize(track.Width, track.Height))
        return {};
    return { int64_t(track.Width) * described.height(), int64_t(track.Height) * described.width() };
}

// The container's word goes before the codec's.
void SetAspect(TDemuxVideoTrack& record, std::pair<int64_t, int64_t> pixel, const TVideoSequenceInfo& sequence)
{
    const BitmapInfoHeader bitmap = record.Bitmap();
    int64_t x = bitmap.biWidth * pixel.first, y = bitmap.biHeight * pixel.second;
    if (x == 0 || y == 0)
        std::tie(x, y) = std::pair(sequence.AspectX, sequence.AspectY);
    if (x == 0 || y == 0)
        return;
    const int64_t divisor = std::max(std::gcd(x, y), std::max(x, y) / INT32_MAX + 1);
    record.AspectX = int(x / divisor);
    record.AspectY = int(y / divisor);
}

// Two fields stored one after the other, the lower one first: the pictures themselves don't say so.
bool HasLowerFieldFirst(const TAtom& extensions) { return PeekBE16(extensions.Child(FourCC("fiel")).Bytes) == 0x0206; }

// ---- sub-pictures ---------------------------------------------------------------------------------

QByteArray VobSubHeaderOf(const TMovTrack& track, QByteArrayView palette)
{
    constexpr int colours = 16;
    const bool hasSize = track.Width > 0 && track.Height > 0;
    QString header = QString("# VobSub index file, v7 (do not modify this line!)\nsize: %1x%2\n")
                         .arg(hasSize ? track.Width : 720)
                         .arg(hasSize ? track.Height : 576);
    if (palette.size() < 4 * colours)
        return header.toLatin1();
    const auto limited = [](double value) { return std::clamp(int(std::lround(value)), 0, 255); };
    QStringList entries;
    for (TByteReader reader(palette); entries.size() < colours;) {
        reader.Skip(1); // in the order of a DVD's table
        const int y = limited((reader.ReadByte() - 16) * 255 / 219.0), cr = reader.ReadByte() - 128,
                  cb = reader.ReadByte() - 128;
        const QColor colour(limited(y + 1.4022 * cr), limited(y - 0.3456 * cb - 0.7145 * cr), limited(y + 1.771 * cb));
        entries += colour.name().mid(1);
    }
    return (header + "palette: " + entries.join(',') + '\n').toLatin1();
}

} // namespace

std::optional<TESDescriptor> ParseESDescriptor(const TAtom& atom)
{
    constexpr int streamTag = 3, decoderConfigTag = 4, decoderSpecificTag = 5;
    TByteReader reader = atom.Fields();
    if (ReadDescriptor(reader, streamTag))
        SkipStreamFields(reader);
    else
        reader.Skip(2); // only the stream's number
    if (!ReadDescriptor(reader, decoderConfigTag))
        return {};
    TESDescriptor descriptor;
    descriptor.ObjectType = reader.ReadByte();
    reader.Skip(8); // stream type, buffer size, highest bit rate
    descriptor.AverageBitRate = reader.ReadBE32();
    descriptor.DecoderSpecific = ReadDescriptor(reader, decoderSpecificTag).value_or(QByteArrayView());
    return descriptor;
}

void HandOverFormat(const TMovTrack& track)
{
    QByteArray name(4, ' ');
    qToLittleEndian(track.Description.Type, name.data());
    std::ranges::replace_if(
        name, [](char letter) { return letter < ' ' || letter > '~'; }, '?');
    track.HandOver(QString("format \"%1\" is not known").arg(QString::fromLatin1(name)));
}

void SetupMovVideoTrack(TDemuxVideoTrack& record, const TMovTrack& track, QByteArrayView firstSample)
{
    constexpr qsizetype sizeOffset = 24, depthOffset = 74;
    const TAtom& description = track.Description;
    const uint32_t format = description.Type;
    int width = PeekBE16(description.Bytes, sizeOffset), height = PeekBE16(description.Bytes, sizeOffset + 2);
    if (width == 0 && height == 0)
        std::tie(width, height) = std::pair(track.Width, track.Height);

    TByteReader fields(description.From(depthOffset).Bytes);
    const int depth = fields.ReadBE16();
    const bool isGrey = depth > 32;
    const int bits = isGrey ? depth & 31 : depth;
    const QByteArray palette = ReadPalette(fields, format, bits, isGrey);
    const TAtom extensions = description.From(depthOffset + fields.Tell());

    TPictureCoding coding { format == FourCC("png ") ? FourCC("mpng") : format, description.Bytes };
    if (format == FourCC("avc1"))
        coding = AvcCodingOf(track, extensions);
    else if (format == FourCC("mp4v"))
        coding = MpegCodingOf(track, extensions, firstSample);
    else if (IsAmong(format, paletteFormats))
        coding.Extra = palette;
    else if (!IsAmong(format, plainFormats))
        HandOverFormat(track);
    if ((format == FourCC("jpeg") || format == FourCC("mjpa") || format == FourCC("mjpb"))
        && HasLowerFieldFirst(extensions))
        track.HandOver("its lower field is stored first");
    if (extensions.Child(FourCC("st3d")))
        track.HandOver("pictures for two eyes");

    // Some writers describe the size for showing, or that of whole blocks. The pictures have the codec's.
    const QSize described(width, height), coded(coding.Sequence.Width, coding.Sequence.Height);
    const QSize size = coded.isEmpty() ? described : coded;
    record.SetFormat(coding.Compression, size.width(), size.height(), coding.Extra, bits);
    record.Colours = ReadColour(extensions.Child(FourCC("colr")));
    record.Profile = uint32_t(coding.Sequence.Profile);
    record.Level = uint32_t(coding.Sequence.Level);
    record.BitRate = uint32_t(coding.Sequence.BitRate);
    SetAspect(record, PixelShapeOf(track, described, extensions.Child(FourCC("pasp"))), coding.Sequence);
}

void SetupMovSubtitleTrack(TDemuxSubtitleTrack& record, const TMovTrack& track)
{
    constexpr int subPictures = 0xE0;
    const uint32_t format = track.Description.Type;
    if (format == FourCC("tx3g") || format == FourCC("text"))
        return;
    const auto descriptor = ParseESDescriptor(track.Description.From(8).Child(FourCC("esds")));
    if (format != FourCC("mp4s") || !descriptor || descriptor->ObjectType != subPictures)
        HandOverFormat(track);
    record.Subtype = MEDIASUBTYPE_VOBSUB;
    record.Header = VobSubHeaderOf(track, descriptor->DecoderSpecific);
}
