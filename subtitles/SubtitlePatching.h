// A subtitle file with other times, or with lines that a person has changed, and every other byte as it was.
//
// Each line knows the caption of the file that it was read from, and what differs is written there. A caption whose
// line has gone goes too, and a line without one is a new caption.
#pragma once

#include "subtitles/SubtitleTrack.h"

// `file` is what the document was read from. Nothing: its format can't say what is seen. Hold the lock, or own the
// document. `shift` is in ms.
std::optional<QByteArray> PatchedSubtitles(const TSubtitleTrack& document, QByteArrayView file, int shift);
