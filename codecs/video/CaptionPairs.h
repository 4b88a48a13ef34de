// Closed captions that lie in the user data of MPEG pictures, in either of the usual forms: a disc's and television's.
#pragma once

#include <QByteArray>

#include <cstdint>
#include <span>

// Three bytes for each pair, as FFmpeg keeps them with a picture (AV_FRAME_DATA_A53_CC). Empty: there are none.
QByteArray CaptionPairsOf(std::span<const uint8_t> userData);
