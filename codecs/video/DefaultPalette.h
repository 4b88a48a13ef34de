// The colours of pictures with numbered ones whose file has no table: those of the computer that made most of them.
#pragma once

#include "platform/filters/Ffmpeg.h"

#include <QByteArray>

QByteArray DefaultPalette(const AVCodecParameters& track); // as a packet brings it; empty: it needs none
