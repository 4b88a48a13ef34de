// demux/Parsers.h
// The containers that the player takes apart by itself.
#pragma once

#include "demux/DemuxContext.h"
#include "filterbase/formats/ContainerFormat.h"

struct TParserKind {
    Guid ClassId; // of the splitter that uses it
    const char* Name;
    TParserProbe Probe;
    bool ReadsGrowingFiles = false; // it waits for what another program is still writing
};

std::span<const TParserKind> AllParsers();
const TParserKind* FindParser(const Guid& classId); // null: there is none
Guid ParserOfContainer(TContainerCode container);   // GUID_NULL: there is none
