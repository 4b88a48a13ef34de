/*
 * Holds, for each codec category, the pairs of major type and subtype under which its streams
 * appear, and reads that table in three ways. A category number gives its pairs, a set of pairs
 * gives the categories as bits, and a category gives one registered filter of the machine. The
 * table is built once, on first use, by the small helpers in the unnamed namespace. A number out
 * of range yields an empty list, and the filter search takes that emptiness as a request for a
 * container splitter.
 */
#include "engine/builder/CodecCategories.h"

#include "engine/builder/CustomGraphBuilder.h"
#include "platform/graph/Formats.h"

#include <algorithm>
#include <array>

namespace {

using TTypes = std::vector<TypePair>;

// A disc delivers the same stream in packs, in packets or bare.
TTypes Packed(const Guid& bare, const Guid& subtype)
{
    return { { MEDIATYPE_DVD_ENCRYPTED_PACK, subtype }, { MEDIATYPE_MPEG2_PACK, subtype },
        { MEDIATYPE_MPEG2_PES, subtype }, { bare, subtype } };
}

// Gives five pairs: the four of Packed, then the same sound under its wave format tag, as in
// 0x2000 for Ac3Audio.
TTypes PackedSound(const Guid& subtype, uint32_t waveTag)
{
    TTypes types = Packed(MEDIATYPE_Audio, subtype);
    types.push_back({ MEDIATYPE_Audio, SubtypeOf(waveTag) });
    return types;
}

template <class... Codes> TTypes Pictures(const Codes&... codes)
{
    return { { MEDIATYPE_Video, SubtypeOf(codes) }... };
}

std::array<TTypes, codecCategoryCount> MakeTable()
{
    // Rows are placed by enumerator, so their order here is free. A category left without a row
    // would look like a number that is none.
    std::array<TTypes, codecCategoryCount> table;
    table[Mpeg1Video] = { { MEDIATYPE_Video, MEDIASUBTYPE_MPEG1Packet },
        { MEDIATYPE_Video, MEDIASUBTYPE_MPEG1Payload } };
    table[Mpeg2Video] = Packed(MEDIATYPE_Video, MEDIASUBTYPE_MPEG2_VIDEO);
    table[Mp3Audio] = { { MEDIATYPE_Audio, SubtypeOf(0x55) } };
    // Mpeg1Video lists the packet and payload subtypes too; the major type alone keeps the two
    // categories apart.
    table[Mpeg1Audio] = { { MEDIATYPE_Audio, MEDIASUBTYPE_MPEG1Audio }, { MEDIATYPE_Audio, SubtypeOf(0x50) },
        { MEDIATYPE_Audio, MEDIASUBTYPE_MPEG1Payload }, { MEDIATYPE_Audio, MEDIASUBTYPE_MPEG1Packet } };
    table[Mpeg2Audio] = Packed(MEDIATYPE_Audio, MEDIASUBTYPE_MPEG2_AUDIO);
    table[Ac3Audio] = PackedSound(MEDIASUBTYPE_DOLBY_AC3, 0x2000);
    table[DtsAudio] = PackedSound(MEDIASUBTYPE_DTS, 0x2001);
    table[ProgramStream] = { { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG2_PROGRAM } };
    table[SystemStream] = { { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG1System } };
    table[WaveStream] = { { MEDIATYPE_Stream, MEDIASUBTYPE_WAVE } };
    table[AacAudio] = { { MEDIATYPE_Audio, SubtypeOf(0xFF) }, { MEDIATYPE_Audio, SubtypeOf("MP4A") },
        { MEDIATYPE_Audio, SubtypeOf(0xAAC0) }, { MEDIATYPE_Audio, "{AACE71A1-8259-4250-8583-49613AF31C93}"_guid } };
    table[VorbisAudio] = { { MEDIATYPE_Audio, MEDIASUBTYPE_Vorbis }, { MEDIATYPE_Audio, MEDIASUBTYPE_Vorbis2 } };
    table[XvidVideo] = Pictures("XVID", "GLV4", "XVIX");
    table[DivX3Video] = Pictures("DIV3", "DIV4", "DIV5", "DIV6", "DVX3", "AP41", "COL1");
    table[DivX4Video] = Pictures("DIVX", "MP4V", "M4S2", "DIVA", "DXGM");
    table[DivX5Video] = Pictures("DX50", "BLZ0", "3IV2", "3IVX", "RMP4", "DM4V");
    table[TransportStream] = { { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG2_TRANSPORT },
        { MEDIATYPE_Stream, "{0E3A2342-F6E2-4C91-BDAE-87C71EAD0D63}"_guid },
        { MEDIATYPE_Stream, "{F4AEB342-0329-4FDD-A8FD-4AFF4926C978}"_guid },
        { MEDIATYPE_Stream, "{138AA9A4-1EE2-4C5B-988E-19ABFDBC8A11}"_guid } };
    table[OggStream] = { { MEDIATYPE_Stream, "{D2855FA9-61A7-4DB0-B979-71F297C17A04}"_guid } };
    table[LpcmAudio] = Packed(MEDIATYPE_Audio, MEDIASUBTYPE_DVD_LPCM_AUDIO);
    table[MpegAudioStream] = { { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG1Audio } };
    table[H264Video] = Pictures("H264", "VSSH", "SMV2", "DAVC");
    // A code has four characters, so the space in the second one belongs to it.
    table[Vc1Video] = Pictures("WVC1", "VC1 ");
    table[Avc1Video] = Pictures("AVC1");
    return table;
}

} // namespace

const TTypes& CodecMediaTypes(int category)
{
    // Both statics live until the program ends, so callers may keep the reference.
    static const auto table = MakeTable();
    static const TTypes none;
    return category >= 0 && category < codecCategoryCount ? table[size_t(category)] : none;
}

uint32_t CodecCategoriesOf(const TTypes& types)
{
    uint32_t categories = 0;
    for (int category = 0; category < codecCategoryCount; category++) {
        const TTypes& known = CodecMediaTypes(category);
        // One shared pair is enough. Audio with tag 0x2000 is found under Ac3Audio, number 5, and
        // sets 1 << 5 = 32.
        if (std::find_first_of(known.begin(), known.end(), types.begin(), types.end()) != known.end())
            categories |= 1u << category;
    }
    return categories;
}

const RegisteredFilter* ListFiltersForCodecCategory(int category)
{
    const TTypes& own = CodecMediaTypes(category);
    const TTypes types = own.empty() ? TTypes { { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG1System } } : own;
    // Exact matches that can really be created come first; the wider search runs when there are
    // none, or at once for a number that is no category.
    auto found = own.empty() ? std::vector<const RegisteredFilter*>() : ListMatchingFilters(types);
    if (found.empty())
        found = FilterTable::Machine().Matching(types);
    // Takes the first row that is no renderer, so the order of the list decides. A list of
    // renderers alone gives null.
    const auto best = std::ranges::find(found, false, &RegisteredFilter::isRenderer);
    return best == found.end() ? nullptr : *best;
}
