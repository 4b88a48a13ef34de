// sources/network/NetworkSource.h
// A Windows Media stream as its server sends it: the head of the file, and then packets, all of one size.
#pragma once

#include "demux/asf/AsfHeader.h"
#include "sources/network/Incoming.h"

class TNetworkSource {
public:
    virtual ~TNetworkSource() = default;

    virtual bool Open() = 0;                            // fills what follows
    virtual std::optional<QByteArray> ReadPacket() = 0; // nothing: the stream has ended, or the server is gone
    virtual bool SeekToPacket([[maybe_unused]] int64_t packet) { return false; } // false: it can't
    virtual void Interrupt() = 0;                                                // for good, from any thread

    QByteArray Header; // up to the first packet
    int64_t PacketSize = 0;
    int64_t PacketCount = 0; // 0: it is being broadcast

protected:
    // Sets those. False: that isn't a whole header.
    bool TakeHeader(const QByteArray& bytes);
    QByteArray Padded(QByteArray packet) const; // servers leave out the zeros at the end

    TAsfHeader about;
    static constexpr qsizetype longestHeader = 1 << 20;
};
