#include "forms/information/MediaTypeDump.h"

#include "core/texts/Placeholders.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/graph/Formats.h"

namespace {

struct TNamedGuid {
    Guid Id;
    const char* Name;
};

// clang-format off
#define NAMED(id) { id, #id }
#define BY_CODE(code) { SubtypeOf(#code), "MEDIASUBTYPE_" #code }
constexpr TNamedGuid namedGuids[] = {
    { MEDIATYPE_AnalogVideo, "MEDIATYPE_Analogvideo" },
    NAMED(MEDIATYPE_Audio), NAMED(MEDIATYPE_AUXLine21Data), NAMED(MEDIATYPE_Interleaved), NAMED(MEDIATYPE_Midi),
    NAMED(MEDIATYPE_MPEG2_PES), NAMED(MEDIATYPE_ScriptCommand), NAMED(MEDIATYPE_Stream), NAMED(MEDIATYPE_Subtitle),
    NAMED(MEDIATYPE_Text), NAMED(MEDIATYPE_Video),
    { SubtypeOf("file"), "MEDIATYPE_File" },

    NAMED(FORMAT_VideoInfo), NAMED(FORMAT_VideoInfo2), NAMED(FORMAT_WaveFormatEx), NAMED(FORMAT_MPEGVideo),
    NAMED(FORMAT_DvInfo), NAMED(FORMAT_AnalogVideo), NAMED(FORMAT_SubtitleInfo),
    { FORMAT_MPEG2Video, "FORMAT_MPEG2_VIDEO" },
    { FORMAT_VorbisFormatIllustrated, "FORMAT_VorbisFormat" },

    BY_CODE(CLPL), BY_CODE(YUYV), BY_CODE(IYUV), BY_CODE(YVU9), BY_CODE(Y411), BY_CODE(Y41P), BY_CODE(YUY2),
    BY_CODE(YVYU), BY_CODE(UYVY), BY_CODE(Y211), BY_CODE(YV12), BY_CODE(CLJR), BY_CODE(IF09), BY_CODE(CPLA),
    BY_CODE(MJPG), BY_CODE(TVMJ), BY_CODE(WAKE), BY_CODE(CFCC), BY_CODE(IJPG), BY_CODE(Plum), BY_CODE(DVCS),
    BY_CODE(DVSD), BY_CODE(MDVF), BY_CODE(dvhd), BY_CODE(dvsl), BY_CODE(DIVX), BY_CODE(I420), BY_CODE(NV12),
    { SubtypeOf("dvsd"), "MEDIASUBTYPE_dvsd_" },
    { SubtypeOf("MP42"), "MEDIASUBTYPE_MS-MPEG4" },
    { SubtypeOf(0x0075), "MEDIASUBTYPE_VOXWARE_MetaSound" },

    NAMED(MEDIASUBTYPE_RGB1), NAMED(MEDIASUBTYPE_RGB4), NAMED(MEDIASUBTYPE_RGB8), NAMED(MEDIASUBTYPE_RGB565),
    NAMED(MEDIASUBTYPE_RGB555), NAMED(MEDIASUBTYPE_RGB24), NAMED(MEDIASUBTYPE_RGB32), NAMED(MEDIASUBTYPE_ARGB32),
    NAMED(MEDIASUBTYPE_MPEG1Packet), NAMED(MEDIASUBTYPE_MPEG1Payload), NAMED(MEDIASUBTYPE_MPEG1AudioPayload),
    NAMED(MEDIASUBTYPE_MPEG1System), NAMED(MEDIASUBTYPE_MPEG1VideoCD), NAMED(MEDIASUBTYPE_MPEG1Video),
    NAMED(MEDIASUBTYPE_MPEG1Audio), NAMED(MEDIASUBTYPE_Avi), NAMED(MEDIASUBTYPE_QTMovie), NAMED(MEDIASUBTYPE_PCM),
    NAMED(MEDIASUBTYPE_WAVE), NAMED(MEDIASUBTYPE_AU), NAMED(MEDIASUBTYPE_AIFF), NAMED(MEDIASUBTYPE_DRM_Audio),
    NAMED(MEDIASUBTYPE_IEEE_FLOAT), NAMED(MEDIASUBTYPE_DOLBY_AC3_SPDIF), NAMED(MEDIASUBTYPE_RAW_SPORT),
    NAMED(MEDIASUBTYPE_SPDIF_TAG_241h), NAMED(MEDIASUBTYPE_MPEG2_PROGRAM), NAMED(MEDIASUBTYPE_MPEG2_TRANSPORT),
    NAMED(MEDIASUBTYPE_MPEG2_VIDEO), NAMED(MEDIASUBTYPE_MPEG2_AUDIO), NAMED(MEDIASUBTYPE_DOLBY_AC3),
    NAMED(MEDIASUBTYPE_DVD_SUBPICTURE), NAMED(MEDIASUBTYPE_DVD_LPCM_AUDIO), NAMED(MEDIASUBTYPE_DTS),
    NAMED(MEDIASUBTYPE_SDDS), NAMED(MEDIASUBTYPE_Vorbis), NAMED(MEDIASUBTYPE_Vorbis2), NAMED(MEDIASUBTYPE_UTF8),
    NAMED(MEDIASUBTYPE_SSA), NAMED(MEDIASUBTYPE_ASS), NAMED(MEDIASUBTYPE_USF), NAMED(MEDIASUBTYPE_VOBSUB),
};
#undef NAMED
#undef BY_CODE

constexpr uint16_t ac3Tag = 0x2000;

// https://www.rfc-editor.org/rfc/rfc2361, and those that came into use after it.
constexpr std::pair<uint16_t, const char*> waveTags[] = {
    { 0x0001, "PCM" }, { 0x0002, "ADPCM" }, { 0x0003, "IEEE_FLOAT" }, { 0x0006, "ALAW" }, { 0x0007, "MULAW" },
    { 0x0008, "DTS" }, { 0x0011, "DVI_ADPCM" }, { 0x0022, "DSPGROUP_TRUESPEECH" }, { 0x0031, "GSM610" },
    { 0x0050, "MPEG" }, { 0x0055, "MPEGLAYER3" }, { 0x0075, "VOXWARE_RT29" }, { 0x0092, "DOLBY_AC3_SPDIF" },
    { 0x00FF, "AAC" }, { 0x0160, "WMA1" }, { 0x0161, "WMA2" }, { 0x0162, "WMA_PRO" }, { 0x0163, "WMA_LOSSLESS" },
    { ac3Tag, "DOLBY_AC3" }, { 0x2001, "DTS" }, { 0x674F, "VORBIS" }, { 0xF1AC, "FLAC" }, { 0xFFFE, "EXTENSIBLE" },
};
// clang-format on

constexpr auto unknown = "Unknown";

QString WaveTagName(uint16_t tag)
{
    const auto* found = std::ranges::find(waveTags, tag, [](const auto& row) { return row.first; });
    return found == std::end(waveTags) ? unknown : found->second;
}

QString CompressionName(uint32_t code)
{
    return SameFourCCText(code, FourCC("DXVA")) ? "DXVA" : BitmapCompressionName(code);
}

QString HexBytes(const QByteArray& bytes)
{
    return bytes.isEmpty() ? QString() : QString::fromLatin1(bytes.toHex(' ').toUpper() + ' ');
}

// Lines of the form "name: value".
struct TDump {
    void Head(const char* name) { Lines << QString() << QString(name) + ':'; }
    void Text(const char* name, const QString& value) { Lines << QString(name) + ": " + value; }
    void Number(const char* name, int64_t value) { Text(name, QString::number(value)); }
    void Flags(const char* name, uint32_t value) { Text(name, QString::asprintf("$%08X", value)); }
    void Truth(const char* name, bool value) { Text(name, value ? "True" : "False"); }
    void Id(const char* name, const Guid& id) { Text(name, GuidName(id) + '(' + GuidText(id) + ')'); }
    void Area(const char* name, Rect32 area)
    {
        Text(name, QString::asprintf("(%d,%d)-(%d,%d)", area.left, area.top, area.right, area.bottom));
    }

    QStringList Lines;
};

template <class Header> void DumpVideoInfo(TDump& dump, const Header& header)
{
    dump.Lines << "VIDEOINFOHEADER:";
    dump.Area("rcSource", header.rcSource);
    dump.Area("rcTarget", header.rcTarget);
    dump.Number("dwBitRate", header.dwBitRate);
    dump.Number("dwBitErrorRate", header.dwBitErrorRate);
    dump.Number("AvgTimePerFrame", header.AvgTimePerFrame);
    if constexpr (std::is_same_v<Header, VideoInfoHeader2>) {
        dump.Head("VIDEOINFOHEADER2");
        dump.Flags("dwInterlaceFlags", header.dwInterlaceFlags);
        dump.Flags("dwCopyProtectFlags", header.dwCopyProtectFlags);
        dump.Number("dwPictAspectRatioX", header.dwPictAspectRatioX);
        dump.Number("dwPictAspectRatioY", header.dwPictAspectRatioY);
        dump.Flags("dwControlFlags", header.dwControlFlags);
        dump.Flags("dwReserved2", header.dwReserved2);
    }
}

void DumpBitmap(TDump& dump, const BitmapInfoHeader& bitmap)
{
    dump.Head("BITMAPINFOHEADER");
    dump.Number("biSize", bitmap.biSize);
    dump.Number("biWidth", bitmap.biWidth);
    dump.Number("biHeight", bitmap.biHeight);
    dump.Number("biPlanes", bitmap.biPlanes);
    dump.Number("biBitCount", bitmap.biBitCount);
    dump.Text("biCompression", CompressionName(bitmap.biCompression));
    dump.Number("biSizeImage", bitmap.biSizeImage);
    dump.Number("biXPelsPerMeter", bitmap.biXPelsPerMeter);
    dump.Number("biYPelsPerMeter", bitmap.biYPelsPerMeter);
    dump.Number("biClrUsed", bitmap.biClrUsed);
    dump.Number("biClrImportant", bitmap.biClrImportant);
}

void DumpPicture(TDump& dump, const MediaType& type)
{
    if (const auto* plain = type.As<VideoInfoHeader>()) {
        DumpVideoInfo(dump, *plain);
    } else if (const auto* longer = type.As<VideoInfoHeader2>()) {
        DumpVideoInfo(dump, *longer);
    } else if (const auto* mpeg1 = type.As<Mpeg1VideoInfo>()) {
        DumpVideoInfo(dump, mpeg1->hdr);
        dump.Head("MPEG1VIDEOINFO");
        dump.Flags("dwStartTimeCode", mpeg1->dwStartTimeCode);
        dump.Number("cbSequenceHeader", mpeg1->cbSequenceHeader);
        dump.Text("bSequenceHeader", HexBytes(type.format.mid(sizeof *mpeg1, mpeg1->cbSequenceHeader)));
    } else if (const auto* mpeg2 = type.As<Mpeg2VideoInfo>()) {
        DumpVideoInfo(dump, mpeg2->hdr);
        dump.Head("MPEG2VIDEOINFO");
        dump.Flags("dwStartTimeCode", mpeg2->dwStartTimeCode);
        dump.Number("cbSequenceHeader", mpeg2->cbSequenceHeader);
        dump.Number("dwProfile", mpeg2->dwProfile);
        dump.Number("dwLevel", mpeg2->dwLevel);
        dump.Number("dwFlags", mpeg2->dwFlags);
        dump.Text("bSequenceHeader", '$' + HexBytes(type.format.mid(sizeof *mpeg2, mpeg2->cbSequenceHeader)));
    }
    if (const BitmapInfoHeader* bitmap = BitmapOf(type))
        DumpBitmap(dump, *bitmap);
}

void DumpExtraBytes(TDump& dump, const MediaType& type, const WaveFormat& wave)
{
    static constexpr const char* ac3Fields[] = { "bBigEndian", "bsid", "lfeon", "copyrightb", "nAuxBitsCode" };
    const QByteArray extra = type.format.mid(sizeof wave, wave.cbSize);
    dump.Number("cbSize", wave.cbSize);
    dump.Text("extra bytes", '$' + HexBytes(extra));

    const auto* extensible = type.As<WaveFormatExtensible>();
    if (extensible && wave.wFormatTag == WAVE_FORMAT_EXTENSIBLE && wave.cbSize == sizeof *extensible - sizeof wave) {
        dump.Head("WAVEFORMATEXTENSIBLE");
        dump.Number(wave.wBitsPerSample ? "wValidBitsPerSample" : "wSamplesPerBlock", extensible->wValidBitsPerSample);
        dump.Flags("dwChannelMask", extensible->dwChannelMask);
        dump.Text("SubFormat", GuidText(Guid(extensible->SubFormat)));
    } else if (wave.wFormatTag == ac3Tag && wave.cbSize == std::size(ac3Fields) && extra.size() == wave.cbSize) {
        dump.Head("DOLBYAC3WAVEFORMAT");
        for (int i = 0; i < extra.size(); i++)
            dump.Number(ac3Fields[i], uint8_t(extra[i]));
    }
}

void DumpSound(TDump& dump, const MediaType& type, const WaveFormat& wave)
{
    dump.Lines << "WAVEFORMATEX:";
    dump.Text("wFormatTag", WaveTagName(wave.wFormatTag) + QString::asprintf("($%04X)", wave.wFormatTag));
    dump.Number("nChannels", wave.nChannels);
    dump.Number("nSamplesPerSec", wave.nSamplesPerSec);
    dump.Number("nAvgBytesPerSec", wave.nAvgBytesPerSec);
    dump.Number("nBlockAlign", wave.nBlockAlign);
    dump.Number("wBitsPerSample", wave.wBitsPerSample);
    if (wave.wFormatTag != WAVE_FORMAT_PCM && wave.cbSize != 0)
        DumpExtraBytes(dump, type, wave);
    dump.Lines << QString();
}

// Without what all names of its group begin with.
QString ShortName(const Guid& id) { return GuidName(id).section(u'_', 1); }

} // namespace

QString GuidName(const Guid& id)
{
    const auto* found = std::ranges::find(namedGuids, id, &TNamedGuid::Id);
    return found == std::end(namedGuids) ? unknown : found->Name;
}

QStringList MediaTypeDump(const MediaType& type)
{
    TDump dump { { "AM_MEDIA_TYPE:" } };
    dump.Id("majortype", type.major);
    dump.Id("subtype", type.subtype);
    dump.Id("formattype", type.formatType);
    dump.Truth("bFixedSizeSamples", type.fixedSizeSamples);
    dump.Truth("bTemporalCompression", type.temporalCompression);
    dump.Number("lSampleSize", type.sampleSize);
    dump.Number("cbFormat", type.format.size());
    dump.Text("pbFormat", '$' + HexBytes(type.format));
    dump.Lines << QString();
    if (const auto* wave = type.As<WaveFormat>())
        DumpSound(dump, type, *wave);
    else
        DumpPicture(dump, type);
    return dump.Lines;
}

QString MediaTypeDescription(const MediaType& type)
{
    QString code = unknown, details;
    if (const BitmapInfoHeader* bitmap = BitmapOf(type)) {
        const QSize size = PictureSizeOf(type);
        code = CompressionName(bitmap->biCompression);
        details = FillPlaceholders(u" %dx%d, %d bits", { size.width(), size.height(), int(bitmap->biBitCount) });
        if (const Time frame = FrameTimeOf(type); frame > 0)
            details += FillPlaceholders(u", %.5g fps", { double(second) / double(frame) });
    } else if (const auto* wave = type.As<WaveFormat>()) {
        code = WaveTagName(WaveTagOf(type));
        details = FillPlaceholders(u" %d Hz, %d bits, %d channels",
            { qlonglong(wave->nSamplesPerSec), int(wave->wBitsPerSample), int(wave->nChannels) });
    }
    const auto named = [](const Guid& id, const QString& otherwise) {
        return ShortName(id).isEmpty() ? otherwise : ShortName(id);
    };
    return "Major Type: " + named(type.major, unknown) + " - Sub Type: " + named(type.subtype, code)
        + "\nFormat: " + named(type.formatType, unknown) + details;
}

QStringList BinaryDump(QByteArray bytes)
{
    constexpr int inLine = 16;
    bytes = bytes.leftJustified(dumpedBytes, '\0', true);
    QStringList lines;
    for (int start = 0; start < dumpedBytes; start += inLine) {
        QByteArray part = bytes.sliced(start, inLine);
        const QByteArray hex = part.toHex(' ');
        std::ranges::replace_if(
            part, [](uint8_t byte) { return byte < 0x20 || byte >= 0x7F; }, ' ');
        lines << QString::fromLatin1(' ' + hex + "      " + part);
    }
    return lines;
}
