// RealAudio spreads the coded frames of a block over its packets, so that a lost one leaves only small gaps.
#pragma once

#include "demux/real/RealAudioHeader.h"

// The bytes of a block that hold its rows, one packet each, as they came. 0: the stream isn't interleaved, or its
// header contradicts itself.
int64_t InterleavedBlockSize(const TRealAudioHeader& header);

// The frames of such a block, in their order.
QByteArray InOrder(const TRealAudioHeader& header, const QByteArray& block);
