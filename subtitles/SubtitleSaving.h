// A document as a file. Hold its lock, or own it. Shifts are in ms.
#pragma once

#include "subtitles/SubtitleTrack.h"

enum class TSubtitleFormat { ReadOnly, SubRip, Sami, TextList };
TSubtitleFormat FormatOfName(const QString& fileName);

// What is seen is what is written. AsRead keeps the text that the document was read from, but for what has changed,
// where the format allows it; else the file is made from the lines. It keeps its encoding, unless that lacks a
// character.
enum class TSubtitleText { AsRead, Rebuilt };
QByteArray SubtitleFile(const TSubtitleTrack& document, TSubtitleFormat format, int shift, TSubtitleText text);
bool HoldsAll(TSubtitleFormat format, const TSubtitleTrack& document); // false: a file of that kind lacks something

// After that: the file's times are the document's own. Its captions are found by a worker: see ReadingBack.h. `before`
// is what the same file said, if that is known.
void TakeWritten(TSubtitleTrack& document, const QString& fileName, const QByteArray& bytes, int shift,
    const std::optional<TCaptionNumbers>& captions, const QByteArray& before = {});

// As TSubtitleTrack::Encoding names it; in UTF-8, where that lacks a letter.
QByteArray TextAsFile(const QString& text, const QByteArray& encoding);

// From the lines alone.
QString SubtitleAsSami(const TSubtitleTrack& document, int shift, bool isDraft = false); // to be gone on with
QString SubtitleAsSubRip(const TSubtitleTrack& document, int shift);                     // the current class
QString SubtitleAsTextList(const TSubtitleTrack& document); // that one too: "00:01:05  The words"

QString CaptionLineToSami(const QString& text, const TCaptionStyleList& styles);
QString CaptionLineToSubRip(const QString& text, const TCaptionStyleList& styles);
QString SubRipClock(int64_t ms);
int64_t EndOfCaption(const std::vector<TCaptionLine>& lines, size_t index); // ms
