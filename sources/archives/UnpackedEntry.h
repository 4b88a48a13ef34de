// An entry of an archive while a thread unpacks it: who reads what hasn't come yet waits for it. What goes beyond
// 256 MB lies in a file without a name.
#pragma once

#include "core/streams/ByteSource.h"

#include <QIODevice>
#include <QTemporaryFile>

#include <condition_variable>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// What goes to the disk finds no place there.
class ENotStored : public std::runtime_error {
public:
    explicit ENotStored(bool isDiskFull);
    const bool IsDiskFull; // otherwise the folder for it can't be written to
};

class TUnpackedEntry : public IByteSource {
public:
    using TUnpack = std::function<void(QIODevice& target)>; // may throw; `target` refuses bytes once nobody wants them

    TUnpackedEntry(TUnpack unpack, int64_t announced, int64_t mostInMemory = 256 << 20);
    ~TUnpackedEntry() override;

    int64_t Size() override; // as the archive says, until all is there
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override;
    void Interrupt(bool interrupted) override;

    // Waits until it is whole or has that many bytes. What the unpacking threw before then is thrown here;
    // ENotStored, where there won't be a place for all of it.
    void AwaitStart(int64_t bytes);

private:
    class TTarget;
    bool Append(QByteArrayView bytes);

    const int64_t announced, mostInMemory;

    std::mutex lock; // guards what follows
    std::condition_variable changed;
    std::vector<QByteArray> blocks; // all but the last are full
    std::unique_ptr<QTemporaryFile> rest;
    int64_t end = 0; // of what is there
    bool hasEnded = false, isInterrupted = false, isUnwanted = false;
    std::exception_ptr problem;

    std::thread worker;
};
