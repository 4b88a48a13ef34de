// The plain sound of a DVD. Samples of 20 and 24 bits come in groups: first the upper 16 bits of each, then the rest of
// each.
#pragma once

#include <QByteArray>

// To interleaved samples of 16 or 24 bits, the lowest byte first. What is left of a group is dropped.
QByteArray UnpackLpcm(QByteArrayView packed, int bits, int channels);
