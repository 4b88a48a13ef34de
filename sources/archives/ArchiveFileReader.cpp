#include "sources/archives/ArchiveFileReader.h"

#include "core/archives/ArchiveEntry.h"
#include "core/archives/RARReader.h"
#include "core/streams/GrowingFileStream.h"
#include "core/streams/ZipArchive.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/Files.h"
#include "sources/archives/FileSection.h"
#include "sources/archives/ImageFiles.h"
#include "sources/archives/UnpackedEntry.h"

namespace {

Result OutcomeOf(EZipError::TReason reason)
{
    return reason == EZipError::Encrypted    ? E_ARCHIVE_LOCKED
        : reason == EZipError::UnknownMethod ? E_ARCHIVE_UNSUPPORTED
                                             : E_ARCHIVE_DAMAGED;
}

Result OutcomeOf(ERarError::TReason reason)
{
    return reason == ERarError::Encrypted  ? E_ARCHIVE_LOCKED
        : reason == ERarError::Unsupported ? E_ARCHIVE_UNSUPPORTED
                                           : E_ARCHIVE_DAMAGED;
}

template <class Archive>
std::shared_ptr<TUnpackedEntry> Unpacked(const std::shared_ptr<const Archive>& archive, int index)
{
    return std::make_shared<TUnpackedEntry>(
        [archive, index](QIODevice& target) { archive->ExtractTo(index, target); }, archive->SizeOf(index));
}

std::shared_ptr<IByteSource> FileInImage(const std::shared_ptr<TFileSection>& image, const TArchiveEntry& entry)
{
    const auto sectors = FindSectors(*image);
    const auto files = sectors ? FilesOfImage(*image, *sectors) : std::vector<TImageFile>();
    const TImageFile& file = files.at(size_t(entry.Index));
    return std::make_shared<TISOStream>(image, *sectors, file.FirstSector, file.Size);
}

} // namespace

Guid TArchiveFileReader::ClassId() const { return CLSID_ArchiveFileReader; }

std::shared_ptr<IByteSource> TArchiveFileReader::Open(const QString& name)
try {
    // A song is whole by then. Of a film it tells whether it is locked, damaged or packed in an unknown way.
    constexpr int64_t start = 8 << 20;
    const auto entry = ParseArchiveEntry(name);
    if (!entry)
        throw EOpenFailed(E_FAIL);
    const QString archiveName = FindIgnoringCase(entry->Archive);
    if (archiveName.isEmpty())
        throw EOpenFailed(VFW_E_NOT_FOUND);
    const auto openInPlace = [&] {
        auto section = Guard(std::make_shared<TFileSection>());
        if (const Result opened = section->Open(archiveName); Failed(opened))
            throw EOpenFailed(opened);
        return section;
    };
    std::shared_ptr<TUnpackedEntry> unpacked;
    if (entry->Kind == TArchiveEntry::Iso)
        return FileInImage(openInPlace(), *entry);
    if (entry->Kind == TArchiveEntry::Zip) {
        const auto zip = std::make_shared<TZipArchive>();
        if (!zip->Open(archiveName))
            throw EOpenFailed(E_ARCHIVE_DAMAGED);
        if (const auto at = zip->FindStored(entry->Index)) {
            const auto section = openInPlace();
            section->Narrow(*at, zip->SizeOf(entry->Index));
            return section;
        }
        unpacked = Guard(Unpacked<TZipArchive>(zip, entry->Index));
    } else {
        const auto rar = std::make_shared<TRARReader>();
        if (!rar->OpenArchive(archiveName))
            throw EOpenFailed(OutcomeOf(rar->WhyNot().value_or(ERarError::Damaged)));
        if (entry->Index >= rar->Count())
            throw EOpenFailed(VFW_E_NOT_FOUND);
        unpacked = Guard(Unpacked<TRARReader>(rar, entry->Index));
    }
    unpacked->AwaitStart(start);
    return unpacked;
} catch (const EZipError& error) {
    throw EOpenFailed(OutcomeOf(error.Reason), error.what());
} catch (const ERarError& error) {
    throw EOpenFailed(OutcomeOf(error.Reason), error.what());
} catch (const ENotStored& error) {
    throw EOpenFailed(error.IsDiskFull ? E_DISK_FULL : E_CANNOT_MAKE, error.what());
} catch (const std::out_of_range&) {
    throw EOpenFailed(VFW_E_NOT_FOUND);
} catch (const EStreamError& error) {
    throw EOpenFailed(E_FAIL, error.what());
}
