// Reads one entry of a ZIP or RAR archive or of a disc image, by the name that lists give it
// (core/archives/ArchiveEntry.h). What is stored as it is gets read in its place; the rest is unpacked while it plays.
#pragma once

#include "sources/readers/ByteSourceReader.h"

class TArchiveFileReader : public TByteSourceReader {
public:
    Guid ClassId() const override;

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;
};
