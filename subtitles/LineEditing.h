// Changes that a person makes to the lines of a document. Hold its lock. Lines stay in the order of their starts, so
// each operation answers where its lines stand afterwards.
//
// Each gives the document another State: it is to be saved, and the text that it was read from says something else.
#pragma once

#include "subtitles/SubtitleSet.h"

struct TLinePlace {
    int Class = -1;
    int Line = -1;

    auto operator<=>(const TLinePlace&) const = default;
};
using TLinePlaces = std::vector<TLinePlace>;

const TCaptionLine* LineAt(const TSubtitleTrack& document, TLinePlace place); // null: there is none
TLinePlaces CombinedLines(const TSubtitleTrack& document);                    // of all classes, by start and text

// The words of a line as SAMI, and back. The line keeps its times.
QString MarkupOfLine(const TCaptionLine& line);
void SetLineMarkup(TSubtitleTrack& document, TLinePlace place, const QString& markup, bool breakAtLineEnd);

// A line ends where words are put into its time, and they get the rest of it, unless they have an end of their own. An
// empty row there takes nothing. One that is removed leaves a pause, unless it touched the one before, and that had its
// time before, or has its words by now: that one gets its time. Where two touch, a moved start is also the other's end;
// else a moved line keeps its length. Lines that stand together go on doing so.
TLinePlace InsertLine(TSubtitleTrack& document, int classIndex, TCaptionLine line, int ended = -1); // -1: is found
TCaptionLine RemoveLine(TSubtitleTrack& document, TLinePlace place);
TLinePlace MoveLine(TSubtitleTrack& document, TLinePlace place, int start);
TLinePlace MoveToClass(TSubtitleTrack& document, TLinePlace place, int classIndex); // the others stay: it may come back
TLinePlaces ShiftLines(TSubtitleTrack& document, const TLinePlaces& places, int64_t ms); // untimed ones stay

std::shared_ptr<TSubtitleTrack> CopyToSave(const TSubtitleTrack& document); // without such empty rows

// Classes between shift by one. Slots and the chosen class keep their numbers, so the order decides what shows.
void MoveClass(TSubtitleTrack& document, int from, int to);
void MoveTrack(TSubtitleSet& set, int from, int to); // never so that a stream takes the place of files
