// Finds the chunks of a film that no index lists, by walking from one to the next. What is damaged is passed over.
#pragma once

#include "demux/avi/AviHeaders.h"

#include <chrono>
#include <mutex>
#include <thread>

// Whether decoding can begin with the picture that these bytes begin.
using TAviKeyTest = bool (*)(QByteArrayView start);
TAviKeyTest AviKeyTestOf(uint32_t compression); // null: the bytes don't say it

class TAviWalk {
public:
    struct TChunk {
        size_t Stream = 0;
        TIndexedSample Sample;
    };

    // There is a test for each stream; null: every chunk is a key frame.
    TAviWalk(IByteSource& source, std::vector<TAviKeyTest> keyTests, int64_t from);

    // On by a bounded step. False: the data end here, for now.
    bool Step(std::vector<TChunk>& found);
    int64_t Position() const { return position; }

    // While data are still coming, a chunk whose successor isn't there may not be there itself. They are looked at
    // anew, since what was blank may have been filled in.
    void SetPatience(bool waitsForSuccessors);

private:
    bool IsChunk(QByteArrayView head, int64_t at) const;
    bool IsPart(QByteArrayView head, int64_t at) const;
    bool IsFollowed(int64_t end);
    bool TakeChunk(uint32_t id, uint32_t size, std::vector<TChunk>& found);
    bool FindNext();

    IByteSource& source;
    TByteReader file;
    const std::vector<TAviKeyTest> keyTests;
    int64_t position;
    bool isPatient = false;
};

// A walk that a thread may take ahead of the film.
class TAviScan {
public:
    TAviScan(IByteSource& source, std::vector<TAviKeyTest> keyTests, int64_t from);
    ~TAviScan();

    void RunAhead(); // for a source whose early reads disturb nobody

    // The chunks that were found since the last call, in the order of the file.
    std::vector<TAviWalk::TChunk> Take();

    // Lends the walk the caller's time. Where the data are still coming it waits for a moment. False: there will be no
    // more. Throws EReadFailed.
    bool GoOn();

    bool HasEnded() const { return hasEnded; }
    bool IsWaiting() const { return isWaiting; } // for data that are still coming
    int64_t Position() const { return position; }

private:
    bool Step();

    IByteSource& source;
    std::atomic<bool> hasEnded { false }, isWaiting { false };
    std::atomic<int64_t> position;

    std::mutex walkLock;
    TAviWalk walk; // guarded by walkLock, as the next
    std::chrono::steady_clock::time_point movedAt = std::chrono::steady_clock::now();
    bool isPatient = true, wasComing = false;

    std::mutex foundLock;
    std::vector<TAviWalk::TChunk> found; // guarded by foundLock, as the next
    size_t foundCount = 0;               // in all

    std::jthread ahead;
};
