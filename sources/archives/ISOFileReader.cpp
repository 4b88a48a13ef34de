#include "sources/archives/ISOFileReader.h"

#include "filterbase/BuiltInFilters.h"
#include "sources/archives/ISOStream.h"
#include "sources/archives/ImageFiles.h"

Guid TISOFileReader::ClassId() const { return CLSID_ISOFileReader; }

std::shared_ptr<IByteSource> TISOFileReader::Open(const QString& name)
{
    const auto image = Guard(std::make_shared<TFileSection>());
    if (const Result opened = image->Open(name); Failed(opened))
        throw EOpenFailed(opened);
    const auto sectors = FindSectors(*image);
    const auto film = sectors ? FindFilmInImage(*image, *sectors) : std::nullopt;
    if (!film || film->Size <= 0)
        throw EOpenFailed(E_FAIL);
    return std::make_shared<TISOStream>(image, *sectors, film->FirstSector, film->Size);
}
