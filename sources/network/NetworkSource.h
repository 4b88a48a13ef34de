// A Windows Media stream as its server sends it: the head of the file, and then packets, all of one size.
#pragma once

#include "demux/asf/AsfHeader.h"
#include "sources/network/TcpConnection.h"

#include <mutex>

class TNetworkSource {
public:
    virtual ~TNetworkSource() = default;

    virtual bool Open() = 0;                            // fills what follows
    virtual std::optional<QByteArray> ReadPacket() = 0; // nothing: the end, or nothing comes any more
    bool HasEnded() const { return hasEnded; }          // the server has said so
    bool OpenAgain(); // a broadcast that has broken off. False: it doesn't go on, or not with the same packets
    virtual bool SeekToPacket([[maybe_unused]] int64_t packet) { return false; } // false: it can't

    // Any thread: until it is taken back, a read fails instead of waiting. It can be made again then.
    void Interrupt(bool interrupted);
    void Leave(); // for good

    QByteArray Header; // up to the first packet
    int64_t PacketSize = 0;
    int64_t PacketCount = 0; // 0: it is being broadcast

protected:
    virtual TTcpConnection& Connection() = 0;

    // Sets the three fields above, and `about`. False: the bytes aren't a whole header.
    bool TakeHeader(const QByteArray& bytes);
    QByteArray Padded(QByteArray packet) const; // servers leave out the zeros at the end

    TAsfHeader about;
    bool hasEnded = false;
    static constexpr qsizetype longestHeader = 1 << 20;

private:
    int attempts = 0; // to open it again, since it was open
    std::mutex lock;
    bool isLeft = false; // guarded by lock
};
