/*
 * Opens a title set as a byte stream and names its type outright, whatever type the caller gives.
 */
#include "sources/discs/VTSReader.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"

Guid TVTSReader::ClassId() const { return CLSID_VTSReader; }

// What a DVD holds needn't be looked at.
Result TVTSReader::Load(const QString& fileName, const MediaType*)
{
    const MediaType type { MEDIATYPE_Stream, MEDIASUBTYPE_MPEG2_PROGRAM, GUID_NULL, true, 1, true, {} };
    return TByteSourceReader::Load(fileName, &type);
}

std::shared_ptr<IByteSource> TVTSReader::Open(const QString& name)
{
    const auto opened = Guard(std::make_shared<TVTSStream>());
    if (!opened->Open(name))
        throw EOpenFailed(E_FAIL);
    // Kept as its own type too, so that JoinClocks reaches the stream that is being read.
    return stream = opened;
}
