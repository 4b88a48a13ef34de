// sources/discs/VTSReader.h
// Plays a DVD's title set by its table, "VTS_01_0.IFO", without the disc's menus.
#pragma once

#include "sources/readers/ByteSourceReader.h"

class TVTSReader : public TByteSourceReader {
public:
    Guid ClassId() const override;
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;
};
