#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/engines/ASFSplitter.h"
#include "sources/engines/MODSource.h"
#include "sources/engines/MP3Source.h"
#include "sources/engines/MPlayerSplitter.h"
#include "sources/engines/QTMediaSource.h"
#include "sources/engines/RealMediaSource.h"
#include "sources/midi/MIDISource.h"

void RegisterEngineSources()
{
    for (const Guid& classId : { CLSID_MP3Source, CLSID_OggSource, CLSID_AacSource, CLSID_FlacSource,
             CLSID_MusepackSource, CLSID_MonkeySource, CLSID_TtaSource, CLSID_AlacSource, CLSID_WavPackSource }) {
        RegisterBuiltInFilter(
            classId, [](const TBuiltInRequest& request) { return std::make_shared<TMP3Source>(request.ClassId); });
    }
    RegisterBuiltInFilter<TMODSource>(CLSID_MODSource);
    RegisterBuiltInFilter<TMIDISource>(CLSID_MIDISource);
    RegisterBuiltInFilter<TASFSplitter>(CLSID_ASFSplitter);
    RegisterBuiltInFilter<TMPlayerSplitter>(CLSID_MPlayerSplitter);
    RegisterBuiltInFilter<TQTMediaSource>(CLSID_QTMediaSource);
    RegisterBuiltInFilter<TRealMediaSource>(CLSID_RealMediaSource);
}
