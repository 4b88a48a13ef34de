// Downloads a file into its cache: first what a reader waits for, then what follows it. Small ones come whole. Where
// the disk gets full meanwhile, what is ahead of the reader takes the place of what was read.
#pragma once

#include "sources/network/ByteRanges.h"
#include "sources/network/Download.h"
#include "sources/network/DownloadCache.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

class TDownloadThread {
public:
    // `download` stands at the file's start.
    TDownloadThread(std::unique_ptr<IDownload> download, TDownloadCache& cache);
    ~TDownloadThread();

    // Any thread.
    enum TOutcome { Arrived, CalledOff, ServerLost };
    TOutcome WaitFor(int64_t from, int64_t to);
    bool Has(int64_t from, int64_t to) const; // still
    void Interrupt(bool interrupted);         // until it is taken back, nobody waits
    void Prefetch(int64_t position);          // goes on from there
    int64_t BytesArrived() const;
    int64_t ReadyAhead() const;         // of what was read last
    bool WaitShortlyFor(int64_t count); // waits for so many bytes, unless they take too long at the present speed

private:
    void Work(std::stop_token stop);
    bool IsAllThere() const { return present.Has(0, size); }
    int64_t NextToFetch() const;
    bool FindRoom();
    bool IsFarAhead();
    void Drop(int64_t from, int64_t to);
    void CallAway(int64_t to);
    bool Fetch(int64_t from);

    // Fixed.
    const std::unique_ptr<IDownload> download;
    TDownloadCache& cache;
    const int64_t size;

    mutable std::mutex lock; // guards what follows
    std::condition_variable_any changed;
    TByteRanges present;
    std::vector<int64_t> waits; // where each reader stands that waits
    int64_t lastRead = 0;
    int64_t cursor = 0; // from where the rest comes
    bool isInterrupted = false;
    bool isDiskFull = false; // or was
    bool isResting = false;  // far enough ahead
    bool keepsPace = false;  // and was so once: it follows who reads
    bool isLost = false;     // the server, and nobody has waited since
    int64_t fetchingAt = 0;
    bool isCalledAway = false; // to where somebody waits
    bool isEnding = false;

    // The thread only.
    int64_t connectionAt = 0; // -1: nothing comes over it any more
    std::vector<char> block;

    std::jthread thread;
};
