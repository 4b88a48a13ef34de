#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/network/NetworkReader.h"
#include "sources/network/ShoutcastSource.h"
#include "sources/network/StreammingReader.h"
#include "sources/network/URLFileReader.h"

void RegisterNetworkSources()
{
    RegisterBuiltInFilter<TURLFileReader>(CLSID_URLFileReader);
    RegisterBuiltInFilter<TStreammingReader>(CLSID_StreammingReader);
    RegisterBuiltInFilter<TNetworkReader>(CLSID_NetworkReader);
    RegisterBuiltInFilter<TBCShoutcastSource>(CLSID_ShoutcastSource);
}
