// Reads the first film inside a disc image.
#pragma once

#include "sources/readers/ByteSourceReader.h"

class TISOFileReader : public TByteSourceReader {
public:
    Guid ClassId() const override;

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;
};
