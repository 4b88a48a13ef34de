// A second look into a file that plays, by libavformat. It reads the file, so it is for a worker.
#pragma once

#include "platform/graph/Result.h"

#include <QString>

#include <memory>
#include <stop_token>

struct AVFormatContext;

constexpr Result E_ONLY_SUBTITLES = Code(0x8004D002); // a file without pictures and sound
bool HoldsOnlySubtitles(const QString& fileName, std::stop_token stop);

// Its header is read. Null: it can't be, or it is no plain file. `stop` must outlive it.
std::shared_ptr<AVFormatContext> OpenContainerFile(const QString& fileName, std::stop_token& stop);
