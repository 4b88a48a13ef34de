#pragma once

#include "core/streams/ByteSource.h"
#include "platform/filters/PatientFile.h"

// What lies in one piece inside a file.
class TFileSection : public IByteSource {
public:
    Result Open(const QString& fileName)
    {
        file.PassOverSpots();
        return file.Open(fileName);
    }
    void Narrow(int64_t newStart, int64_t newSize) // before others read
    {
        start = newStart;
        size = newSize;
    }

    int64_t Size() override { return size < 0 ? file.Size() : size; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { file.Interrupt(interrupted); }

private:
    PatientFile file;
    int64_t start = 0, size = -1; // -1: all of it
};
