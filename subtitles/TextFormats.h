// The text formats of subtitle files. A row for each says how it is read, and how what a person changes is written into
// such a file.
#pragma once

#include "subtitles/Converters.h"
#include "subtitles/SubtitlePlaces.h"
#include "subtitles/SubtitleSaving.h"

struct TNewCaption {
    int64_t Start = 0; // ms
    std::optional<int64_t> End {};
    size_t Number = 1; // so many are in the file
    QString Class, Words;
    QString Settings;        // what stands behind its times
    QString Clock, EndClock; // its times, written as the file writes others
    QString LineEnd;
    bool HasSquareBrackets = false; // around its times: "[10][20]", not "{24}{48}"
};

struct TTextFormat {
    TSamiLines (*ToSami)(TTextLines source, const QString& className); // nothing: it is some other format
    TFilePlaces (*FindPlaces)(QStringView raw, double frameRate);      // where its times and captions stand

    // Null: its lines can't be changed, or none can be added.
    QString (*Words)(const TCaptionLine& line, const QString& clock) = nullptr;
    QString (*Caption)(const TNewCaption& caption) = nullptr;

    const char* Blank = nullptr; // the words of a caption that is there to end the one before; null: it has none
    bool HasCues = false;        // as SubRip has them, with an empty line between and settings behind the times
    bool HasPlaceInCue = false;  // these settings say where the caption stands
    bool HidesBraces = false;    // what stands in them is a code
    bool HasOwnCodes = false;    // for styles: most programs show tags as they stand
    bool HasClasses = false;     // there may be several languages
    bool (*CountsPictures)(TTextLines source) = nullptr; // of the film, and not by a rate of its own
    TSubtitleFormat Written = TSubtitleFormat::ReadOnly; // a new file may have this format too
};

std::vector<QStringView> SplitLines(QStringView text);
TTextFormat FormatOf(const QString& text);
TTextFormat FormatOf(TTextLines source, const QString& className, TSamiLines& sami); // which it is as well
