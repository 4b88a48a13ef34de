// Reads of one stream: at once on the caller's thread, or in a queue that a worker serves in order.
#pragma once

#include "platform/graph/Result.h"
#include "platform/graph/Sample.h"

#include <chrono>
#include <deque>
#include <thread>

// All that a reader has to bring. One read at a time.
class TAsyncStream {
public:
    virtual ~TAsyncStream() = default;

    // OLE_S_FIRST: a success, and the bytes don't continue those before them.
    virtual Result Read(int64_t position, std::span<std::byte> to, size_t& actual) = 0;

    // Any thread.
    virtual int64_t Size(int64_t& available) = 0;    // less is available of one that is still arriving
    virtual bool CanSeek() const { return true; }    // false: it comes from its start on, and can be read again
    virtual int Alignment() const { return 1; }      // of the places, lengths and buffers of queued reads
    virtual void Interrupt(bool /*interrupted*/) { } // until it is taken back, a read fails instead of waiting
};

struct TAsyncRequest {
    int64_t Position = 0;
    size_t Length = 0; // wanted; afterwards, read
    SampleRef Context; // gets the bytes
    uint32_t User = 0;
    Result Outcome = VFW_E_TIMEOUT; // stays so where a flush has taken it back
};

class TAsyncIo {
public:
    explicit TAsyncIo(std::unique_ptr<TAsyncStream> stream);
    ~TAsyncIo();
    TAsyncStream& Stream() const { return *stream; }

    Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual); // S_FALSE: fewer came

    // A request that reaches past the end is cut there. VFW_E_BADALIGN; VFW_E_WRONG_STATE during a flush.
    Result Request(TAsyncRequest request);

    // The oldest that is done, and its outcome: a short read is a success only at the stream's end. VFW_E_TIMEOUT
    // without a request: none came in time. During a flush it never waits, and ends with VFW_E_WRONG_STATE.
    Result WaitForNext(std::chrono::milliseconds timeout, TAsyncRequest& request);

    void BeginFlush(); // returns when no queued read is under way
    void EndFlush();

private:
    Result Read(int64_t position, std::span<std::byte> to, size_t& actual);
    void Complete(TAsyncRequest& request);
    void ProcessRequests(std::stop_token stop);

    const std::unique_ptr<TAsyncStream> stream;
    std::mutex streamLock; // around each read

    std::mutex listLock; // guards what follows
    std::condition_variable_any changed;
    std::deque<TAsyncRequest> waiting, done;
    bool isWorking = false;
    bool isFlushing = false;
    std::jthread worker; // comes with the first request
};
