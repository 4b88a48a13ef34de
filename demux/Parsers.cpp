#include "demux/Parsers.h"

#include "demux/amr/AmrParser.h"
#include "demux/asf/AsfParser.h"
#include "demux/avi/AviParser.h"
#include "demux/flv/FlvParser.h"
#include "demux/matroska/MkvParser.h"
#include "demux/mp4/MovParser.h"
#include "demux/mpeg/MpegParser.h"
#include "demux/mpeg/SoundFiles.h"
#include "demux/nsv/NsvParser.h"
#include "demux/ogg/OggParser.h"
#include "demux/real/RealParsers.h"
#include "filterbase/BuiltInFilters.h"

namespace {

using enum TContainerKind;

// A line is all that a parser needs. Where `engine/builder/Sources.cpp` names no turn for it, it is tried after the
// others.
const TParserKind parsers[] = {
    // Boxes within boxes, and an index.
    { CLSID_Mp4Parser, "mp4", ProbeMovParser, Mp4 },
    { CLSID_MatroskaParser, "matroska", ProbeMkvParser, Matroska },
    { CLSID_AviParser, "avi", ProbeAviParser, Avi },
    { CLSID_AVIMediaSource, "brokenavi", ProbeAviInAnyState, Unknown,
        { .ReadsGrowingFiles = true, .AddressReader = CLSID_URLFileReader } },
    { CLSID_AmvParser, "amv", ProbeAmvParser, Amv },

    // Streams that can be entered anywhere.
    { CLSID_ProgramStreamParser, "program", ProbeMpegPSParser, Mpeg, { .NeedsReader = true } },
    { CLSID_TransportStreamParser, "transport", ProbeMpegTSParser, Unknown, { .NeedsReader = true } },
    { CLSID_MpegAudioParser, "mpegaudio", InstallMP3Parser, Unknown,
        { .CountsOn = true, .StationTypes = "audio/mpeg audio/mp3", .OnlyInput = MEDIASUBTYPE_MPEG1Audio } },
    { CLSID_AacParser, "adts", InstallAACParser, Unknown,
        { .CountsOn = true, .StationTypes = "audio/aac audio/aacp" } },
    { CLSID_AsfParser, "asf", ProbeAsfParser, Asf, { .AddressReader = CLSID_NetworkReader } },

    // Chains of pages, tags and frames.
    { CLSID_OggParser, "ogg", ProbeOggParser, Ogg },
    { CLSID_RealMediaParser, "realmedia", ProbeRealMediaParser, RealMedia },
    { CLSID_RealAudioParser, "realaudio", ProbeRealAudioParser },
    { CLSID_FlvParser, "flv", ProbeFlvParser },
    { CLSID_NsvParser, "nsv", ProbeNsvParser, Unknown, { .StationTypes = "video/nsv", .StationMark = "NSV" } },
    { CLSID_AmrParser, "amr", InstallAmrParser },
};

} // namespace

std::span<const TParserKind> AllParsers() { return parsers; }

const TParserKind* FindParser(const Guid& classId)
{
    const auto found = std::ranges::find(parsers, classId, &TParserKind::ClassId);
    return found == std::end(parsers) || !found->Probe ? nullptr : found;
}

Guid ParserOfContainer(TContainerCode container)
{
    if (container == TContainerCode::TransportStream)
        return CLSID_TransportStreamParser;
    const auto found = std::ranges::find(parsers, KindOf(container), &TParserKind::Container);
    return container == TContainerCode::Unknown || found == std::end(parsers) ? GUID_NULL : found->ClassId;
}
