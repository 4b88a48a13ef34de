#include "tests/sources/network/SmallServer.h"

#include <QRegularExpression>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

int Listen(int& port)
{
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    if (bind(socket, reinterpret_cast<sockaddr*>(&address), size) < 0 || listen(socket, 16) < 0
        || getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size) < 0)
        std::abort();
    port = ntohs(address.sin_port);
    return socket;
}

} // namespace

bool SmallConnection::Send(const QByteArray& bytes) const
{
    for (qsizetype sent = 0; sent < bytes.size();) {
        const ssize_t count = send(socket, bytes.data() + sent, size_t(bytes.size() - sent), MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        sent += count;
    }
    return true;
}

QByteArray SmallConnection::Read(int count) const
{
    QByteArray bytes(count, '\0');
    const ssize_t got = recv(socket, bytes.data(), size_t(count), MSG_WAITALL);
    bytes.truncate(std::max<ssize_t>(got, 0));
    return bytes;
}

QByteArray SmallConnection::ReadHead() const
{
    QByteArray head;
    while (!head.endsWith("\r\n\r\n")) {
        const QByteArray one = Read(1);
        if (one.isEmpty())
            break;
        head += one;
    }
    return head;
}

bool SmallConnection::HasMore() const
{
    char next = 0;
    return recv(socket, &next, 1, MSG_PEEK | MSG_DONTWAIT) > 0;
}

SmallServer::SmallServer(Answer answer)
    : answer(std::move(answer))
    , listening(Listen(Port))
    , accepting([this] { Accept(); })
{
}

SmallServer::~SmallServer()
{
    shutdown(listening, SHUT_RDWR);
    accepting.join();
    close(listening);
    {
        std::lock_guard hold(lock);
        for (const int socket : sockets)
            shutdown(socket, SHUT_RDWR);
    }
    for (std::thread& thread : threads)
        thread.join();
    for (const int socket : sockets)
        close(socket);
}

void SmallServer::Accept()
{
    for (int socket = -1; (socket = accept(listening, nullptr, nullptr)) >= 0;) {
        connections++;
        std::lock_guard hold(lock);
        sockets.push_back(socket);
        threads.emplace_back([this, socket] {
            answer(SmallConnection(socket));
            shutdown(socket, SHUT_RDWR);
        });
    }
}

QString SmallServer::Address(const char* scheme, const QString& path) const
{
    return QStringLiteral("%1://127.0.0.1:%2/%3").arg(scheme).arg(Port).arg(path);
}

SmallServer::Answer WebServer(const QByteArray& file, qsizetype atMost, bool takesRanges)
{
    return [=](const SmallConnection& client) {
        static const QRegularExpression range("Range: bytes=(\\d+)-(\\d*)");
        const auto asked = range.match(QString::fromLatin1(client.ReadHead()));
        const qsizetype from = takesRanges ? asked.captured(1).toLongLong() : 0;
        const QByteArray length = QByteArray::number(file.size() - from);
        const QByteArray head = takesRanges && asked.hasMatch()
            ? "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes " + QByteArray::number(from) + '-'
                + QByteArray::number(file.size() - 1) + '/' + QByteArray::number(file.size())
            : "HTTP/1.1 200 OK";
        client.Send(head + "\r\nContent-Length: " + length + "\r\n\r\n"
            + file.sliced(from).first(std::min(atMost, file.size() - from)));
    };
}
