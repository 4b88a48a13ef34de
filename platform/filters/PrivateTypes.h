// Types whose names or blocks FFmpeg's tables of tags don't know: those of Ogg, RealMedia, Flash Video and AMR.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"

// Completes a track that has been filled from the type as far as published blocks go. False: it is none of these.
bool FillPrivate(AVCodecParameters& track, const MediaType& type);
