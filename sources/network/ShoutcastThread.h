// Receives a station and keeps its sound until it is played. While nobody takes any it stops receiving.
#pragma once

#include "platform/graph/Time.h"
#include "sources/network/HTTPTempStream.h"
#include "sources/network/MP3Frames.h"

#include <deque>
#include <thread>

struct TMP3Frame {
    QByteArray Data;
    TMP3Sound Sound;
    QString Title; // that the station showed with it
    Time Start = 0, Stop = 0;
};

class TShoutcastThread {
public:
    ~TShoutcastThread();

    std::function<void()> OnArrival = [] {}; // on a thread of its own

    // Returns when the first frame is there. False: that is no station with MP3 sound.
    bool Connect(const QString& address);
    void Leave(); // for good, from any thread

    // For the one thread that takes the frames, in their order.
    const TMP3Frame* WaitForNext(std::chrono::milliseconds atMost, std::stop_token stop); // null: none came
    TMP3Frame Take();

    // Any thread.
    Time End() const;    // of what has been received
    bool IsLost() const; // and nothing more will be received

private:
    void Receive(std::stop_token stop);
    bool Keep(std::stop_token stop);

    // The thread's own, once it runs.
    THTTPTempStream stream;
    TMP3Frames frames;
    QString title;

    mutable std::mutex lock; // guards what follows
    std::condition_variable_any changed;
    std::deque<TMP3Frame> queue;
    Time end = 0;
    bool isLost = false;

    std::jthread thread;
};
