// subtitles/SubtitleSaving.h
// A document as the bytes of a file. Hold its lock. Shifts are in ms.
#pragma once

#include "subtitles/SmiAnalysis.h"

// The SAMI text that it was read from, with other times; UTF-16.
bool HasSubtitleSource(const TSmiAnalysis& document);
QByteArray SubtitleSource(const TSmiAnalysis& document, int shift);

// SAMI that is made from its lines, in its code page. Where that can't hold them, it is UTF-8 with a byte-order mark.
QByteArray SubtitleAsSami(const TSmiAnalysis& document, int shift);
QString CaptionLineToSami(const QString& text, const TCaptionStyleList& styles);

// "00:01:05  The words" for each line of the current class; UTF-16.
QByteArray SubtitleAsTextList(const TSmiAnalysis& document);
