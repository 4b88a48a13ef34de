// The words of the playback information: file, codecs, formats, counters, shapes and the way of the sound.
#pragma once

#include "video/transform/PlaybackInfo.h"

#include <QElapsedTimer>

struct MediaType;
struct TPlayer;
struct TTransformFacts;

class TInfoLines {
public:
    explicit TInfoLines(const TPlayer& player);
    std::vector<TInfoLine> Gather(); // of the open item; rates are measured from call to call

private:
    void Measure(int64_t framesPassed);
    QString InputLine(const MediaType& stored, const TTransformFacts& facts) const;
    QString OutputLine(const TTransformFacts& facts) const;
    QString FrameLine(const TTransformFacts& facts, bool isCounted) const;
    QString ShapeLine() const;
    void AddSound(std::vector<TInfoLine>& lines) const;

    const TPlayer& player;

    // Measured once a second.
    QElapsedTimer sinceMeasured;
    int64_t framesBefore = 0;
    double measuredRate = 0;
    int processorUsage = 0; // percent
};
