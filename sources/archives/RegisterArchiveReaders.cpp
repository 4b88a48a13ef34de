#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/archives/ArchiveFileReader.h"
#include "sources/archives/ISOFileReader.h"

void RegisterArchiveReaders()
{
    RegisterBuiltInFilter<TArchiveFileReader>(CLSID_ArchiveFileReader);
    RegisterBuiltInFilter<TISOFileReader>(CLSID_ISOFileReader);
}
