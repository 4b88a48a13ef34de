// sources/discs/VTSStream.h
#pragma once

#include "filterbase/streams/ByteSource.h"
#include "sources/discs/VobFile.h"

// The titles of a DVD's title set as one program stream.
class TVTSStream : public IByteSource {
public:
    bool Open(const QString& ifoName) { return files.Open(ifoName); }

    const std::vector<int64_t>& Films() const { return files.Films(); } // in sectors
    int64_t Size() override { return files.Size() * TLBAFile::SectorSize; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { files.Interrupt(interrupted); }

private:
    std::mutex lock; // around each read
    TVobFile files;
};
