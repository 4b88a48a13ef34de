// engine/ContainerFile.h
// A second look into a file that plays, by libavformat. It reads the file, so it is for a worker.
#pragma once

#include <QString>

#include <memory>
#include <stop_token>

struct AVFormatContext;

// Its header is read. Null: it can't be, or it is no plain file. `stop` must outlive it.
std::shared_ptr<AVFormatContext> OpenContainerFile(const QString& fileName, std::stop_token& stop);
