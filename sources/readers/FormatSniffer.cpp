/*
 * Names the container of a byte source from its first 2324 bytes, for a caller that wants to pick
 * a splitter. A video CD's RIFF wrapper is looked at first, then the table of marks, and only when
 * no row fits are the parsers run one after another on the source itself. A failed read ends the
 * search with the same empty result as unknown bytes.
 */
#include "sources/readers/FormatSniffer.h"

#include "demux/Parsers.h"
#include "filterbase/BuiltInFilters.h"

namespace {

using namespace std::string_view_literals;

constexpr int64_t sectorSize = 2324; // of a video CD

// Each of these stands at its place. The first row that fits holds.
constexpr struct {
    struct {
        qsizetype At = 0;
        // An empty mark at 0 fits any start, so a row with one mark needs no second. Marks that
        // hold zero bytes are written with sv, as a plain literal would end at the first zero.
        std::string_view Bytes = {};
    } Marks[2];
    // Base points at the first box, whose "ftyp" comes 4 bytes in: found at 214, it gives 210. The
    // mark at 181 includes the length before "ftyp", so there both numbers are the same.
    TSniffedFormat Format;
} patterns[] = {
    { { { 0, "OggS" } }, { "{D2855FA9-61A7-4DB0-B979-71F297C17A04}"_guid } },
    { { { 0, "\x1A\x45\xDF\xA3" } }, { "{1AC0BEBD-4D2B-45AD-BCEB-F2C41C5E3788}"_guid } },
    { { { 0, "RIFF" }, { 8, "AVI " } }, { MEDIASUBTYPE_Avi } },
    { { { 4, "ftyp" } }, { MEDIASUBTYPE_QTMovie } },
    { { { 181, "\0\0\0 ftyp"sv } }, { MEDIASUBTYPE_QTMovie, 181 } },
    { { { 0, "DMSKM" }, { 214, "ftyp" } }, { MEDIASUBTYPE_QTMovie, 210 } },
    { { { 4, "moov" } }, { MEDIASUBTYPE_QTMovie } },
    { { { 4, "mdat" } }, { MEDIASUBTYPE_QTMovie } },
    { { { 0, "RIFF" }, { 8, "WAVE" } }, { MEDIASUBTYPE_WAVE } },
    { { { 0, "FORM" }, { 8, "AIF" } }, { MEDIASUBTYPE_AIFF } },
    { { { 0, ".snd" } }, { MEDIASUBTYPE_AU } },
    { { { 0, "\0\0\1\xB3"sv } }, { MEDIASUBTYPE_MPEG1Video } },
    { { { 0, ".RMF" } }, { "{57428EC6-C2B2-44A2-AA9C-28F0B6A5C48E}"_guid } },
    { { { 0, "FLV\1" } }, { "{F2FAC0F1-3852-4670-AAC0-9051D400AC54}"_guid } },
};

// Streams without a mark at their start.
constexpr std::pair<Guid, Guid> parsed[] = {
    { CLSID_ProgramStreamParser, MEDIASUBTYPE_MPEG2_PROGRAM },
    { CLSID_TransportStreamParser, MEDIASUBTYPE_MPEG2_TRANSPORT },
    { CLSID_MpegAudioParser, MEDIASUBTYPE_MPEG1Audio },
    { CLSID_AacParser, SubtypeOf(aacCodec) },
};

// The demux context takes ownership of its source, so each try gets this thin wrapper to destroy,
// while the caller's source lives on for the next parser.
class TBorrowedSource : public IByteSource {
public:
    explicit TBorrowedSource(IByteSource& source)
        : source(source)
    {
    }
    int64_t Size() override { return source.Size(); }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override { return source.ReadAt(position, to); }

private:
    IByteSource& source;
};

// Pictures that are too large for a video CD are those of a super video CD.
Guid SubtypeOfDiscTrack(const QByteArray& start)
{
    const qsizetype header = start.indexOf(QByteArrayView("\0\0\1\xB3", 4));
    // Width and height are the top two groups of 12 bits behind the start code: 0x1E01E0xx is 480
    // by 480, too wide for a video CD. Without a sequence header the size is 0, which counts as
    // MPEG-1.
    const uint32_t size = header < 0 ? 0 : PeekBE32(start, header + 4);
    return size >> 20 > 384 || (size >> 8 & 0xFFF) > 288 ? MEDIASUBTYPE_MPEG2_PROGRAM : MEDIASUBTYPE_MPEG1System;
}

Guid SubtypeByParsers(IByteSource& source)
{
    for (const auto& [parser, subtype] : parsed) {
        TDemuxContext context(std::make_unique<TBorrowedSource>(source));
        try {
            const TParserKind* kind = FindParser(parser);
            if (!kind || !context.Open(kind->Probe))
                continue;
        } catch (const EHandOver&) {
            // A parser that hands the stream over has recognised it too, so its subtype holds.
            return subtype;
        }
        const bool isMpeg1 = context.Video() && context.Video()->CodecId == mpeg1VideoCodec;
        return parser == CLSID_ProgramStreamParser && isMpeg1 ? MEDIASUBTYPE_MPEG1System : subtype;
    }
    return GUID_NULL;
}

} // namespace

TSniffedFormat SniffFormat(IByteSource& source)
try {
    const QByteArray start = TByteReader(source).ReadBlock(sectorSize);
    const auto has = [&](qsizetype at, std::string_view bytes) {
        // mid() stops at the end of the data, so a short start fails the comparison and isn't read
        // past.
        return start.mid(at, qsizetype(bytes.size())) == QByteArrayView(bytes);
    };
    if (has(0, "RIFF") && has(8, "CDXA"))
        return { SubtypeOfDiscTrack(start) };
    for (const auto& pattern : patterns) {
        if (std::ranges::all_of(pattern.Marks, [&](const auto& mark) { return has(mark.At, mark.Bytes); }))
            return pattern.Format;
    }
    return { SubtypeByParsers(source) };
} catch (const EReadFailed&) {
    return {};
}
