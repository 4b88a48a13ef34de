// A second look into a file that plays, by libavformat. It reads the file, so it is for a worker.
#pragma once

#include "platform/graph/Result.h"

#include <QString>

#include <memory>
#include <stop_token>

struct AVFormatContext;

constexpr Result E_ONLY_SUBTITLES = Code(0x8004D002); // a file without pictures and sound
bool HoldsOnlySubtitles(const QString& fileName, std::stop_token stop);

// The file, with its header read. Null: it can't be read, or is no plain file. `stop` must outlive the answer.
std::shared_ptr<AVFormatContext> OpenContainerFile(const QString& fileName, std::stop_token& stop);
