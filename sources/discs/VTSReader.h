// Plays a DVD's title set by its table, "VTS_01_0.IFO", without the disc's menus.
#pragma once

#include "sources/discs/VTSStream.h"
#include "sources/readers/ByteSourceReader.h"

class TVTSReader : public TByteSourceReader {
public:
    Guid ClassId() const override;
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    void JoinClocks() { stream->JoinClocks(); } // as the stream does it

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;

    std::shared_ptr<TVTSStream> stream; // null: it isn't open
};
