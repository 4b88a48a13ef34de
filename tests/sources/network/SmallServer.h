// A server on this machine. `answer` gets each connection on a thread of its own, and the connection ends with it.
#pragma once

#include <QByteArray>
#include <QString>

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class SmallConnection {
public:
    explicit SmallConnection(int socket)
        : socket(socket)
    {
    }
    bool Send(const QByteArray& bytes) const; // false: the other side has gone
    QByteArray Read(int count) const;         // fewer: it has gone
    QByteArray ReadHead() const;              // of a request: up to its empty line
    bool HasMore() const;                     // without waiting

private:
    const int socket;
};

class SmallServer {
public:
    using Answer = std::function<void(const SmallConnection&)>;

    explicit SmallServer(Answer answer);
    ~SmallServer();

    int Port = 0;
    int Connections() const { return connections; }
    QString Address(const char* scheme, const QString& path) const;

private:
    void Accept();

    const Answer answer;
    const int listening;
    std::atomic<int> connections { 0 };
    std::mutex lock;
    std::vector<int> sockets; // guarded by lock
    std::vector<std::thread> threads;
    std::thread accepting;
};

// The answer of a web server that has `file`: to "Range: bytes=N-M" with those bytes, unless it takes no ranges.
// `atMost` bytes go over each connection before it is cut.
SmallServer::Answer WebServer(const QByteArray& file, qsizetype atMost = INT64_MAX, bool takesRanges = true);
