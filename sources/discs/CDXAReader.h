// Readers of video CDs.
#pragma once

#include "sources/readers/ByteSourceReader.h"

// A track that was copied into a file, or one on a disc (platform/disc/DiscTrack.h).
class TCDXAReader : public TByteSourceReader {
public:
    Guid ClassId() const override;

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;
};

// The first film inside an image of raw sectors.
class TISOCDXAReader : public TByteSourceReader {
public:
    Guid ClassId() const override;

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;
};
