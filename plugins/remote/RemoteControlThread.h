// Listens to the server of a remote control until that ends the connection, or this is destroyed.
#pragma once

#include "plugins/remote/RemoteLines.h"
#include "sources/network/TcpConnection.h"

#include <functional>
#include <thread>

class TRemoteControlThread {
public:
    struct TNews { // called on this thread
        std::function<void()> Connected;
        std::function<void(const TRemotePress&)> Pressed;
        std::function<void(bool wasConnected)> Ended; // not by us
    };
    // "host", "host:port", or a local socket: "/run/lirc/lircd".
    TRemoteControlThread(const QString& server, TRemoteProtocol protocol, TNews news);
    ~TRemoteControlThread();

private:
    void Execute(std::stop_token stop);

    const QString server;
    const TRemoteProtocol protocol;
    const TNews news;
    TTcpConnection client;
    std::jthread thread; // the last member: it uses all others
};
