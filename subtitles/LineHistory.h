// What a person does to the lines of tracks. Each thing is a step, and can be taken back until the lines are the file's
// again. Hold the subtitles' lock. Each operation answers where its line stands then.
#pragma once

#include "subtitles/LineEditing.h"

struct TLineStep;

class TLineHistory {
public:
    using TTrack = std::shared_ptr<TSubtitleTrack>;

    TLineHistory();
    ~TLineHistory();

    TLinePlace Add(const TTrack& track, int classIndex, int start); // a row without words
    TLinePlace InsertBehind(const TTrack& track, TLinePlace place); // such a row right behind a line
    TLinePlace Remove(const TTrack& track, TLinePlace place);       // answers the line to show then
    TLinePlaces Shift(const TTrack& track, TLinePlaces places, int64_t ms);

    // What these do to other lines depends on nothing but the words, start and class that the line has now: they begin
    // anew from the lines before its first step. Who goes on with the same thing at it changes the last step.
    TLinePlace Type(const TTrack& track, TLinePlace place, const QString& markup, bool breakAtLineEnd);
    TLinePlace MoveTo(const TTrack& track, TLinePlace place, int start);
    TLinePlace MoveToClass(const TTrack& track, TLinePlace place, int classIndex);

    TLinePlaces Undo(const TTrack& track); // where the lines stand again; none: there was nothing to take back

    // All its lines, and each class by its own offset, which the track still has. That is no step: they were saved as
    // they were seen.
    void HasShifted(const TTrack& track, int ms);

private:
    std::vector<TLineStep> steps;
};
