// The text of a subtitle file read again, to be compared with the document that was read from it or written to it.
#pragma once

#include "subtitles/TextFormats.h"

void ReadAs(const TSubtitleTrack& document, const QString& text, TSubtitleTrack& lines); // with the same settings

// Which captions of a file are the document's lines, by TCaptionLine::Caption. Nothing: it says something else.
// `shift` is in ms.
std::optional<TCaptionNumbers> CaptionsIn(const TSubtitleTrack& document, QByteArrayView file, int shift);

// When the lines begin in a file that counts so many ms. Those that are seen after each other don't fall on one time.
std::vector<int64_t> StartsInFile(const TCaptionClassList& list, int shift, const TTextFormat& format, double unit);

// Lines without words end those before them. They aren't read where another follows at once, and say nothing more
// behind each other.
bool IsShortPause(const std::vector<TCaptionLine>& lines, size_t index, int shortest = FollowsAtOnce);
bool IsWithinPause(const std::vector<TCaptionLine>& lines, size_t index);
