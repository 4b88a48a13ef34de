// The bytes of a file for who plays it by himself. A file system that hangs never holds him up for good, nor does a
// spot that can't be read.
#pragma once

#include "core/streams/ByteSource.h"
#include "platform/filters/PatientFile.h"

#include <atomic>

class TFileSource : public IByteSource {
public:
    bool Open(const QString& name); // once

    int64_t Size() override { return file.Size(); }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override;
    void Interrupt(bool interrupted) override;
    void InterruptForGood();

private:
    PatientFile file;
    std::atomic<bool> isLeft { false };
};
