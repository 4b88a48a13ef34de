// A data packet holds pieces of frames, which the format calls payloads and media objects. Section 5.2
#pragma once

#include "platform/graph/Time.h"

#include <QByteArrayView>

#include <optional>
#include <vector>

struct TAsfPayload {
    int Stream = 0;
    bool IsKey = false;
    uint32_t Object = 0;     // its number
    uint32_t Offset = 0;     // in the object
    uint32_t ObjectSize = 0; // 0: it doesn't say
    std::optional<Time> At;  // with the preroll
    QByteArrayView Extensions;
    QByteArrayView Data;
};

// As many as are whole. They look at the packet.
std::vector<TAsfPayload> ReadAsfPacket(QByteArrayView packet, int64_t packetSize);
