#pragma once

#include "core/streams/ByteSource.h"
#include "sources/discs/VobFile.h"

// The titles of a DVD's title set as one program stream.
class TVTSStream : public IByteSource {
public:
    bool Open(const QString& ifoName) { return files.Open(ifoName); }

    // In a set with several titles, the clock of each begins anew, and no splitter would find a place again. From here
    // on one clock runs through all of them. Before it is read.
    void JoinClocks();

    int64_t Size() override { return files.Size() * TSectorFile::SectorSize; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { files.Interrupt(interrupted); }

private:
    size_t ReadSectors(int64_t first, std::span<std::byte> to);

    std::mutex lock; // around each read
    TVobFile files;

    struct TShift {
        int64_t Start = 0; // the first sector
        int64_t By = 0;    // 90000 a second
    };
    std::vector<TShift> shifts; // empty: all is left as it is
};
