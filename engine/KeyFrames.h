// Where in a film seeking is quick.
#pragma once

#include "engine/Player.h"

#include <stop_token>
#include <vector>

// The key frames of a file whose container lists them (AVI, Matroska, MP4 and their like), in media time; else none.
// It reads the file, so it is for a worker.
std::vector<Time> ReadKeyFrames(const QString& fileName, std::stop_token stop);

// The same of files that play as one, up to the first that has none.
std::vector<Time> GetKeyFrames(const std::vector<TJoinedPart>& parts, std::stop_token stop);
