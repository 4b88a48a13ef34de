// The film in the raw sectors of a video CD's track, without what stands around each sector's data.
#pragma once

#include "core/streams/ByteSource.h"

#include <array>
#include <memory>
#include <mutex>

class TCDXAStream : public IByteSource {
public:
    // Sectors of 2,352 bytes, behind the header of a "RIFF" file or without one. False: there is no film in them.
    bool Open(std::shared_ptr<IByteSource> sectors);

    int64_t Size() override { return size; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { sectors->Interrupt(interrupted); }

private:
    bool FindFilm();
    void ReadSector(int64_t number);

    std::shared_ptr<IByteSource> sectors;
    int headerSize = 0;
    int64_t skipped = 0; // sectors before the film
    int64_t size = 0;

    std::mutex lock; // guards what follows
    int64_t cached = -1;
    std::array<std::byte, 2352> sector {};
};
