// The qualities in which a film from the web can be had. Each has a picture stream, and some have a sound stream of
// their own.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/Time.h"

#include <QSize>

class Qualities {
public:
    Qualities() = default;
    explicit Qualities(const AVFormatContext& film);

    bool CanChoose() const { return qualities.size() > 1; }
    bool IsPicture(int stream) const { return Of(stream); }
    int Best() const;                  // the picture of the best one that the connection carries; -1: there is none
    QString NameOf(int picture) const; // "960 × 540"

    bool IsHeardWith(int picture, int sound) const;
    int SoundWith(int picture, int sound) const; // what plays in place of a stream of another quality

    int64_t BitRateOf(int picture) const; // 0: unknown

private:
    struct Quality {
        int Picture = 0;
        QSize Size;
        int64_t BitRate = 0;
        std::vector<int> Sounds;
    };
    const Quality* Of(int picture) const;

    std::vector<Quality> qualities; // the best first
};

// How fast the connection is, by the films that came over it. The thread that reads.
class Carriage {
public:
    void Begin(int64_t bitRate, bool isLive); // after a jump; 0: unknown

    // After each read: where the film has come to, if that is known, and how long it took.
    void Note(std::optional<Time> media, Time waited);

    static double BitRate() { return carried; } // any thread

private:
    static std::atomic<double> carried;

    double bitRate = 0;
    bool isLive = false;
    Time lastNote = 0;
    std::optional<Time> last; // where the film had come to then

    // Since it was last judged.
    Time length = 0;    // of the film, that has come
    Time waitedFor = 0; // it
    Time restedFor = 0; // between two reads
};
