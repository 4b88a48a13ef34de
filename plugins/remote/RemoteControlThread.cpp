/*
 * Connects to a remote control's server on a thread of its own, cuts what arrives into key presses
 * and reports them through the callbacks in news.
 */
#include "plugins/remote/RemoteControlThread.h"

#include "platform/text/FileName.h"

#include <array>

TRemoteControlThread::TRemoteControlThread(const QString& server, TRemoteProtocol protocol, TNews news)
    : server(server.trimmed())
    , protocol(protocol)
    , news(std::move(news))
    , thread([this](std::stop_token stop) { Execute(stop); })
{
}

TRemoteControlThread::~TRemoteControlThread()
{
    // Before the interrupt, because Execute asks for it once reading ends and would otherwise
    // report Ended. The thread member then joins.
    thread.request_stop();
    client.Interrupt();
}

void TRemoteControlThread::Execute(std::stop_token stop)
{
    constexpr int usualPort = 8765;
    constexpr auto untilPressed = std::chrono::hours(24 * 20); // what the system can wait for

    const bool isLocal = server.startsWith(u'/');
    bool hasPort = false;
    // "host:9000" gives 9000; "host" has no number and gets usualPort.
    const int port = server.section(u':', 1).toInt(&hasPort);
    const bool isConnected =
        client.Connect(isLocal ? NativeName(server) : server.section(u':', 0, 0).toUtf8(), hasPort ? port : usualPort);
    if (isConnected)
        news.Connected();

    // Kept across receives, as a line may arrive in pieces.
    TRemoteLines lines(protocol);
    std::array<char, 4096> bytes;
    while (isConnected) {
        client.WaitFor(untilPressed);
        const size_t count = client.Recv(bytes);
        if (count == 0)
            break;
        for (const TRemotePress& press : lines.Take({ bytes.data(), qsizetype(count) }))
            news.Pressed(press);
    }
    client.Disconnect();
    if (!stop.stop_requested())
        news.Ended(isConnected);
}
