// One connection to a server. One thread uses it; any other may call it off.
#pragma once

#include "sources/network/Incoming.h"

#include <chrono>
#include <memory>

class TTcpConnection : public IIncoming {
public:
    TTcpConnection();
    ~TTcpConnection() override;

    // Each of these waits until then at most, and not at all once it was called off.
    void WaitFor(std::chrono::milliseconds atMost) { patienceEnds = std::chrono::steady_clock::now() + atMost; }

    // The host is tried at all its addresses; one that begins with "/" is a local socket. False: it isn't known, or
    // doesn't answer.
    bool Connect(const QByteArray& host, int port);
    bool Send(QByteArrayView bytes);
    size_t Recv(std::span<char> to) override;
    void Disconnect();
    bool Rest(std::chrono::milliseconds pause); // false: it was called off

    bool IsConnected() const { return socket >= 0; }
    bool IsUnknownHost() const { return isUnknownHost; } // so the last Connect failed

    void Interrupt(bool interrupted = true); // any thread

private:
    struct TWaker;

    bool Wait(int file, short event);

    const std::unique_ptr<TWaker> waker;
    std::chrono::steady_clock::time_point patienceEnds;
    int socket = -1;
    bool isUnknownHost = false;
};
