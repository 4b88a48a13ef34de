// platform/filters/ArrivingMovie.h
// An MP4 or QuickTime film that comes in order, with its table first. That lists every packet, so it can be told at
// once what libavformat only finds out in files on a disk.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/Roles.h"

// False: the sound lies far from its pictures, and who reads on would show them in silence.
bool LiesInOrder(const AVFormatContext& film, int64_t size);

// Chapters that are tracks of the film would play as its subtitles.
void TakeOutChapters(AVFormatContext& film, IAsyncReader& reader);
