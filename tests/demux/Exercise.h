#pragma once

#include "demux/DemuxContext.h"

// Does with any bytes all that the splitter does with a file: opens, reads, seeks, changes tracks.
// Answers how many packets came.
int64_t ExerciseParser(TParserProbe probe, const QByteArray& bytes);
