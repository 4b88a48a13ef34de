// Compressed sound goes to a decoder, or to a receiver, frame by frame.
#pragma once

#include "sources/FilePin.h"

// A file that is nothing but frames of AC-3 or DTS.
class TAC3DTSSource : public TFilePinSource {
public:
    TAC3DTSSource();
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;

protected:
    explicit TAC3DTSSource(const Guid& classId);
    bool Take(std::shared_ptr<IByteSource> bytes, bool isWave); // false: they hold no such sound
};
