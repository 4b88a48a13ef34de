// The ways in which a filter offers frames of AC-3 or DTS: as they are, in a packet of an MPEG-2 programme stream, or
// in a pack as a DVD has it.
#pragma once

#include "platform/graph/Formats.h"

#include <vector>

// The plain one first. `format` is that of the sound; packets come with it and without.
std::vector<MediaType> WrappedTypesOf(const MediaType& format);
bool IsWrapping(const Guid& majorType);

// What stands before the bytes; empty for plain sound. `firstFrame`: where the first frame begins in them.
QByteArray WrappingOf(const Guid& majorType, bool isDts, size_t length, size_t firstFrame = 0);

// A packet's length has 16 bits.
constexpr size_t mostInPacket = 65535 - 15;
