// tags/ContainerTags.h
// The tags of sound files that have no reader of their own here: FLAC, MP4, Opus, WavPack and their like. libavformat
// reads their headers.
#pragma once

#include "tags/MediaTags.h"

struct AVFormatContext;

std::optional<TMediaTags> ReadContainerTags(QIODevice& file); // none: it is no such file

TMediaTags TagsOfContainer(const AVFormatContext& context); // whose header is read
