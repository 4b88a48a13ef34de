// The containers that the player takes apart by itself.
#pragma once

#include "demux/DemuxContext.h"
#include "filterbase/formats/ContainerFormat.h"

// What only few of them do.
struct TParserTraits {
    bool ReadsGrowingFiles = false; // waits for what another program is still writing, and learns the length on the way
    bool CountsOn = false;          // and knows the length better while it plays
    Guid AddressReader = GUID_NULL; // brings it the bytes of any address
    const char* StationTypes = "";  // the endless streams that it reads: "audio/aac audio/aacp"
    const char* StationMark = "";   // what those of other types have near their start
    Guid OnlyInput = GUID_NULL;     // it takes nothing else from a reader
    bool NeedsReader = false;       // the builder never has it open a file by itself
};

struct TParserKind {
    Guid ClassId; // of the splitter that uses it
    const char* Name;
    TParserProbe Probe;
    TContainerKind Container = TContainerKind::Unknown; // of those that are known by their first bytes
    TParserTraits Traits = {};
};

std::span<const TParserKind> AllParsers();
const TParserKind* FindParser(const Guid& classId); // null: there is none
Guid ParserOfContainer(TContainerCode container);   // GUID_NULL: there is none
