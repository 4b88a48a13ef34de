// Changes that a person makes to the lines of a document. Hold its lock. Lines stay in the order of their starts, so
// each operation answers where its line stands afterwards.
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

// The words of a line as SAMI, and back.
QString MarkupOfLine(const TCaptionLine& line);
TCaptionLine LineOfMarkup(const TSubtitleTrack& document, const QString& markup, bool breakAtLineEnd);

// A line lasts as long as it says itself, or else until the next one begins. A blank one between two is a pause.
//
// One that is inserted ends the line in whose time it begins, and gets the rest of it. Without words it is an empty
// row, unless nothing but another line would end that one: then it is a pause.
TLinePlace InsertLine(TSubtitleTrack& document, int classIndex, const TCaptionLine& line);
void SetWords(TSubtitleTrack& document, TLinePlace place, const TCaptionLine& words);
void SetLineMarkup(TSubtitleTrack& document, TLinePlace place, const QString& markup, bool breakAtLineEnd);

// A moved line keeps its length. But where it touches the one before, the border between the two moves.
TLinePlace MoveLine(TSubtitleTrack& document, TLinePlace place, int start);
TLinePlace MoveToClass(TSubtitleTrack& document, TLinePlace place, int classIndex);
TLinePlaces ShiftLines(TSubtitleTrack& document, const TLinePlaces& places, int64_t ms); // with the pauses behind them

// It leaves a pause, unless a line of its class gets its time, which ended so many ms before.
using TGetsTime = std::function<bool(int line, int64_t gap)>;
void RemoveLine(TSubtitleTrack& document, TLinePlace place, const TGetsTime& getsTime = {});

std::shared_ptr<TSubtitleTrack> CopyToSave(const TSubtitleTrack& document); // without empty rows

// Classes between shift by one. Slots and the chosen class keep their numbers, so the order decides what shows.
void MoveClass(TSubtitleTrack& document, int from, int to);
void MoveTrack(TSubtitleSet& set, int from, int to); // never so that a stream takes the place of files
