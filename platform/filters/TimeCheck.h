// Tells pauses from damaged times. A packet far from those before it waits for those that follow: after a pause all go
// on from there; where its time is damaged the stream soon goes on as before. Then the packet loses that time, so that
// it plays between its neighbours. Times that jump for good, as in a broadcast, were shifted by TimeLine before.
#pragma once

#include "platform/filters/FilmPacket.h"

#include <map>

class TimeCheck {
public:
    void Restart(); // at the start, and after each seek

    // Takes every picture and sound packet, in the order of the file. Answers those of its stream that can go on now:
    // mostly just this one. What may be live must not wait, for the next can be long in coming.
    std::vector<FilmPacket> Take(FilmPacket packet, bool isPicture, bool mayWait);

    // At the end of the file, those of a stream that still wait. `length`: the film's, as it is stated; 0: unknown.
    std::vector<FilmPacket> TakeRest(int stream, Time length);

private:
    struct Stream {
        std::optional<Time> front;       // how far its packets have come
        std::vector<FilmPacket> doubted; // the first is far from those before it
        int wentBack = 0;                // how many of them then went on as before
        int inARow = 0;                  // packets without a leap; slides have none
        bool isDamaged = false;          // one had a wrong time

        void ForgetTimesFrom(Time from); // of those that are doubted
        std::vector<FilmPacket> Believe();
    };
    bool IsInDoubt(Stream& stream, std::optional<Time> start, bool isPicture, bool mayWait) const;

    std::map<int, Stream> streams;
};
