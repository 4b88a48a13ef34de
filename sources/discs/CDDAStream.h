// A track of an audio CD as if it were a WAVE file.
#pragma once

#include "platform/disc/RawDisc.h"
#include "sources/readers/AsyncIo.h"

#include <QStringList>

#include <array>
#include <atomic>

// All here waits for the drive.

class TCDDAStream : public TAsyncStream {
public:
    // "DRIVE/Track03.cda" or "CDA://D,3" (platform/disc/DiscTrack.h). A data track stands for the next one with sound.
    // Once: a second call closes the track, and fails.
    bool OpenTrack(const QString& fileName);

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override;
    int64_t Size(int64_t& available) override; // with the header
    void Interrupt(bool interrupted) override { isInterrupted = interrupted; }

private:
    bool Fill(int64_t sector);

    std::unique_ptr<RawDisc> disc;
    int64_t start = 0; // in sectors
    int64_t dataSize = 0;
    std::array<std::byte, 44> header {};

    // What was read last, in sectors of the track.
    static constexpr int sectorsAtOnce = 16;
    std::array<std::byte, size_t(sectorsAtOnce) * RawDisc::SectorSize> block;
    int64_t blockStart = 0;
    int blockLength = 0;

    std::atomic<bool> isInterrupted { false };
};

QStringList ListCDAudioTracks(const QString& drive); // their names; data tracks are left out
