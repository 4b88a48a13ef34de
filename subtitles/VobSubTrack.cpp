#include "subtitles/VobSubTrack.h"

#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "core/texts/TextRoutines.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <algorithm>

TVobSubColors TVobSubTrack::DefaultColors()
{
    TVobSubColors colors;
    colors.IsGuessed = true;
    for (size_t i = 0; i < colors.Palette.size(); i++)
        colors.Palette[i] = i % 2 ? 0xFFFFFFFF : 0x80808080;
    return colors;
}

QString PictureReference(int64_t position) { return "$" + QString::number(position, 16).rightJustified(8, u'0'); }

bool TVobSubTrack::Decode(const QString& reference)
{
    bool ok = false;
    const size_t position = size_t(QStringView(reference).mid(1).toULongLong(&ok, 16));
    Image = {};
    if (!ok || position >= size_t(Data.size()))
        return false;
    if (!IsSamples)
        return Image.Decode(UnitInPacks(position), Colors);
    const std::span rest(reinterpret_cast<const uint8_t*>(Data.data()) + position, size_t(Data.size()) - position);
    if (rest.size() < 2)
        return false;
    return Image.Decode(rest.first(std::min<size_t>(rest.size(), size_t(rest[0] << 8 | rest[1]))), Colors);
}

// A unit lies in packs of an MPEG-2 program stream, with those of other languages between them.
std::vector<uint8_t> TVobSubTrack::UnitInPacks(size_t position) const
{
    constexpr size_t packSize = 2048;
    std::vector<uint8_t> unit;
    size_t size = 0;
    int stream = -1;
    for (; position + packSize <= size_t(Data.size()); position += packSize) {
        const std::span pack(reinterpret_cast<const uint8_t*>(Data.data()) + position, packSize);
        const auto startsWith = [&](size_t at, uint8_t code) {
            return pack[at] == 0 && pack[at + 1] == 0 && pack[at + 2] == 1 && pack[at + 3] == code;
        };
        const auto sizeAt = [&](size_t at) { return size_t(pack[at] << 8 | pack[at + 1]); };

        size_t packet = 14 + (pack[13] & 7);
        if (startsWith(packet, 0xBB)) // a system header
            packet += 6 + sizeAt(packet + 4);
        if (!startsWith(0, 0xBA) || packet + 9 > packSize || !startsWith(packet, 0xBD))
            return {};
        size_t payload = packet + 9 + pack[packet + 8];
        const size_t end = std::min(packSize, packet + 6 + sizeAt(packet + 4));
        if (payload + 3 > end)
            return {};
        const int id = pack[payload++];
        if (stream < 0) { // the first pack has a time, and tells the unit's size
            if (!(pack[packet + 7] & 0x80) || (id & 0xE0) != 0x20)
                return {};
            stream = id;
            size = sizeAt(payload);
        } else if (id != stream) {
            continue;
        }
        const auto first = pack.begin() + ptrdiff_t(payload);
        unit.insert(unit.end(), first, first + ptrdiff_t(std::min(end - payload, size - unit.size())));
        if (unit.size() == size)
            return unit;
    }
    return {};
}

void TVobSubTrack::ReadHeaderLine(const QString& line)
{
    const QString text = line.trimmed().toUpper();
    int width = 0, height = 0;
    if (WideScanf(text, u"SIZE:%dX%d", { &width, &height }) == 2)
        FrameSize = { width, height };

    if (text.startsWith("PALETTE:")) {
        Colors.IsGuessed = false;
        const QStringList values = text.sliced(8).split(u',');
        for (qsizetype i = 0; i < std::min<qsizetype>(16, values.size()); i++) {
            bool ok = false;
            if (const uint32_t color = values[i].trimmed().toUInt(&ok, 16); ok)
                Colors.Palette[size_t(i)] = color;
        }
    }

    QString isOn, transparent;
    std::array<int, 4> custom {};
    if (WideScanf(text, u"CUSTOM COLORS:%s, TRIDX:%s, COLORS:%x,%x,%x,%x",
            { &isOn, &transparent, &custom[0], &custom[1], &custom[2], &custom[3] })
        == 6) {
        for (size_t i = 0; i < custom.size(); i++) {
            const bool isTransparent = qsizetype(i) < transparent.size() && transparent[qsizetype(i)] == u'1';
            Colors.Custom[i] = (uint32_t(custom[i]) & 0xFFFFFF) | (isTransparent ? 0 : 0xFF000000);
        }
        Colors.UseCustom = (isOn == "ON" || isOn == "1") && transparent.contains(u'1');
    }
}

// http://dvd.sourceforge.net/dvdinfo/ifo.html: the colours stand in the first program chain.
void TVobSubTrack::ReadIfoPalette(QByteArrayView ifo)
{
    const auto read32 = [&](uint64_t at) -> uint64_t {
        uint64_t value = 0;
        for (uint64_t i = at; i < at + 4; i++)
            value = value << 8 | (i < uint64_t(ifo.size()) ? uint8_t(ifo[qsizetype(i)]) : 0);
        return value;
    };
    const uint64_t chains = read32(204) * 2048;
    const uint64_t palette = chains + read32(chains + 12) + 164;
    if (chains == 0 || palette + 64 > uint64_t(ifo.size()))
        return;
    Colors.IsGuessed = false;
    for (size_t i = 0; i < 16; i++) {
        const uint64_t color = read32(palette + i * 4); // 0, Y, Cr, Cb
        const double y = (double(color >> 16 & 255) - 16) * 255 / 219;
        const double cr = double(color >> 8 & 255) - 128, cb = double(color & 255) - 128;
        const auto toByte = [](double value) { return uint32_t(std::clamp(value, 0.0, 255.0)); };
        Colors.Palette[i] =
            toByte(y + 1.4022 * cr) << 16 | toByte(y - 0.3456 * cb - 0.7145 * cr) << 8 | toByte(y + 1.771 * cb);
    }
}

QByteArray ReadSubFile(const QString& idxName, int64_t atMost)
{
    const auto beside = [&](QStringView extension) { return FindIgnoringCase(WithExtension(idxName, extension)); };
    if (const auto file = LookAt(beside(u".sub")); file && !file->IsFolder)
        return ReadFile(file->Name, std::min(file->Size, atMost)).value_or(QByteArray());
    try {
        if (TRARReader rar; rar.OpenArchive(beside(u".rar"))) {
            if (const auto data = rar.ExtractFile(".sub", atMost))
                return *data;
        }
        if (TZipArchive zip; zip.Open(beside(u".zip")))
            return zip.ExtractFirstContaining(".sub", atMost).value_or(QByteArray());
    } catch (const std::runtime_error&) { // a damaged one, of either kind, has none
    }
    return {};
}
