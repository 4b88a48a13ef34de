/*
 * Opens the track as a stream of WAVE bytes and hands it to the base class.
 */
#include "sources/discs/CDDAReader.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"

Guid TCDDAReader::ClassId() const { return CLSID_CDDAReader; }

Result TCDDAReader::Load(const QString& name, const MediaType*)
{
    fileName = name;
    auto track = std::make_unique<TCDDAStream>();
    if (!track->OpenTrack(name))
        return E_FAIL;
    // Taken before SetStream gets the ownership; until then Interrupt finds null and does nothing.
    stream = track.get();
    SetStream(std::move(track), { MEDIATYPE_Stream, MEDIASUBTYPE_WAVE, GUID_NULL, true, 1, true, {} });
    return S_OK;
}

void TCDDAReader::Interrupt()
{
    if (TCDDAStream* const open = stream)
        open->Interrupt(true);
}
