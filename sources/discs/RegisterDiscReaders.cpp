/*
 * Ties the four readers of discs and disc images to their class identifiers, so that they can be
 * made by these.
 */
#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/discs/CDDAReader.h"
#include "sources/discs/CDXAReader.h"
#include "sources/discs/VTSReader.h"

void RegisterDiscReaders()
{
    RegisterBuiltInFilter<TCDDAReader>(CLSID_CDDAReader);
    RegisterBuiltInFilter<TCDXAReader>(CLSID_CDXAReader);
    RegisterBuiltInFilter<TISOCDXAReader>(CLSID_ISOCDXAReader);
    RegisterBuiltInFilter<TVTSReader>(CLSID_VTSReader);
}
