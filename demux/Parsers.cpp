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

const TParserKind parsers[] = {
    // Boxes within boxes, and an index.
    { CLSID_Mp4Parser, "mp4", ProbeMovParser },
    { CLSID_MatroskaParser, "matroska", ProbeMkvParser },
    { CLSID_AviParser, "avi", ProbeAviParser },
    { CLSID_AVIMediaSource, "brokenavi", ProbeAviInAnyState, true },
    { CLSID_AmvParser, "amv", ProbeAmvParser },

    // Streams that can be entered anywhere.
    { CLSID_ProgramStreamParser, "program", ProbeMpegPSParser },
    { CLSID_TransportStreamParser, "transport", ProbeMpegTSParser },
    { CLSID_MpegAudioParser, "mpegaudio", InstallMP3Parser },
    { CLSID_AacParser, "adts", InstallAACParser },
    { CLSID_AsfParser, "asf", ProbeAsfParser },

    // Chains of pages, tags and frames.
    { CLSID_OggParser, "ogg", ProbeOggParser },
    { CLSID_RealMediaParser, "realmedia", ProbeRealMediaParser },
    { CLSID_RealAudioParser, "realaudio", ProbeRealAudioParser },
    { CLSID_FlvParser, "flv", ProbeFlvParser },
    { CLSID_NsvParser, "nsv", ProbeNsvParser },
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
    constexpr Guid ofKinds[] = { GUID_NULL, CLSID_AsfParser, CLSID_MatroskaParser, CLSID_RealMediaParser,
        CLSID_Mp4Parser, CLSID_OggParser, CLSID_AviParser, CLSID_ProgramStreamParser, CLSID_AmvParser };
    return container == TContainerCode::TransportStream ? CLSID_TransportStreamParser : ofKinds[int(KindOf(container))];
}
