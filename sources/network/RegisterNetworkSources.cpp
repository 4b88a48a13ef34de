#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/network/NetworkReader.h"
#include "sources/network/StationSource.h"
#include "sources/network/StreamingReader.h"
#include "sources/network/URLFileReader.h"

void RegisterNetworkSources()
{
    RegisterBuiltInFilter<TURLFileReader>(CLSID_URLFileReader);
    RegisterBuiltInFilter<TStreamingReader>(CLSID_StreammingReader);
    RegisterBuiltInFilter<TNetworkReader>(CLSID_NetworkReader);
    RegisterBuiltInFilter<TStationSource>(CLSID_ShoutcastSource);
}
