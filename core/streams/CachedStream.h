// Reads ahead: a worker fetches a window of the source while the reader consumes it. One thread reads and seeks.
#pragma once

#include <QIODevice>

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

class TCachedStream : public QIODevice {
public:
    // The window holds twice the cache size, part of it behind the reader. A sequential source, such as a live one,
    // is never repositioned: the reader may go forwards, and back as far as the window reaches.
    // The worker and its memory come with the first read.
    TCachedStream(std::unique_ptr<QIODevice> source, int64_t cacheSize);
    ~TCachedStream() override;

    bool isSequential() const override { return false; }
    qint64 size() const override;      // looked up every two seconds; 0 for a sequential source
    bool seek(qint64 target) override; // to the end at most, and false then

    void Interrupt(bool interrupted); // any thread: until it is taken back, a read fails instead of waiting

protected:
    QIODevice& Source() const { return *source; }
    qint64 readData(char* data, qint64 length) override; // at the end it looks whether the source has grown
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    bool IsInside() const { return position >= begin && position < end; }
    bool MustJump() const { return position < begin || (position > end && isSeekable); }
    int64_t Behind() const; // what the window may begin with to make room
    bool HasWork() const;
    void ReadAhead(std::stop_token stop);
    void Fetch(std::unique_lock<std::mutex>& hold);

    // Fixed.
    const int64_t capacity;
    const bool isSeekable;

    // The worker's once it runs, the reader's before.
    const std::unique_ptr<QIODevice> source;
    int64_t sourceAt = 0;

    // The worker writes outside the window, the reader reads inside it. The byte at place p of the source stands at
    // p modulo capacity.
    std::unique_ptr<char[]> buffer;

    mutable std::mutex lock; // guards what follows
    mutable std::condition_variable_any changed;
    int64_t begin = 0, end = 0; // the window; only the worker moves it
    int64_t position = 0;       // only the reader moves it
    bool hasEnded = false;      // the last fetch brought nothing
    QString problem;            // and why, where it failed
    bool isInterrupted = false;
    mutable bool isSizeWanted = false;
    mutable int64_t knownSize = 0;

    mutable std::chrono::steady_clock::time_point lookUpAt; // the reader's

    std::jthread worker;
};
