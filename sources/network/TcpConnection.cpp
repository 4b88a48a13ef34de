#include "sources/network/TcpConnection.h"

#include "platform/threads/Background.h"

#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <vector>

using namespace std::chrono_literals;

namespace {

constexpr auto beforeNextAddress = 250ms; // https://www.rfc-editor.org/rfc/rfc8305 section 5

class TEvent {
public:
    TEvent() = default;
    ~TEvent() { close(File); }
    TEvent(const TEvent&) = delete;
    TEvent& operator=(const TEvent&) = delete;
    void Set() const { eventfd_write(File, 1); }
    void Clear() const
    {
        eventfd_t count = 0;
        eventfd_read(File, &count);
    }

    const int File = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
};

struct TAddress {
    sockaddr_storage Bytes {};
    socklen_t Length = 0;
};

TAddress LocalSocket(const QByteArray& path)
{
    sockaddr_un name {};
    name.sun_family = AF_UNIX;
    std::ranges::copy(path.first(std::min<qsizetype>(path.size(), sizeof name.sun_path - 1)), name.sun_path);
    TAddress address { {}, sizeof name };
    std::memcpy(&address.Bytes, &name, sizeof name);
    return address;
}

std::vector<TAddress> LookUp(const QByteArray& host, int port, int flags)
{
    if (host.startsWith('/'))
        return { LocalSocket(host) };
    addrinfo wanted {};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = flags | AI_NUMERICSERV;
    addrinfo* list = nullptr;
    std::vector<TAddress> found;
    if (getaddrinfo(host.constData(), QByteArray::number(port).constData(), &wanted, &list) != 0)
        return found;
    for (const addrinfo* one = list; one; one = one->ai_next) {
        TAddress& address = found.emplace_back();
        address.Length = std::min<socklen_t>(one->ai_addrlen, sizeof address.Bytes);
        std::copy_n(
            reinterpret_cast<const char*>(one->ai_addr), address.Length, reinterpret_cast<char*>(&address.Bytes));
    }
    freeaddrinfo(list);
    return found;
}

// A machine that was asleep doesn't know that the server has given it up, unless it asks.
void AskInSilence(int socket)
{
    constexpr int on = 1, after = 10, again = 10; // seconds
    setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &after, sizeof after);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &again, sizeof again);
}

// A name server may take its time, and can't be called off: whoever waits for it can.
struct TLookUp {
    TEvent IsDone;
    std::vector<TAddress> Found; // fixed once that is set
};

} // namespace

struct TTcpConnection::TWaker {
    TEvent Event;
    std::atomic<bool> IsInterrupted { false };
};

TTcpConnection::TTcpConnection()
    : waker(std::make_unique<TWaker>())
{
    WaitFor(20s);
}

TTcpConnection::~TTcpConnection() { Disconnect(); }

void TTcpConnection::Interrupt(bool interrupted)
{
    waker->IsInterrupted = interrupted;
    interrupted ? waker->Event.Set() : waker->Event.Clear();
}

bool TTcpConnection::Wait(int file, short event)
{
    for (;;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(patienceEnds - std::chrono::steady_clock::now());
        pollfd files[] = { { file, event, 0 }, { waker->Event.File, POLLIN, 0 } };
        const int ready = poll(files, 2, int(std::max(left, 0ms).count()));
        if (waker->IsInterrupted || ready == 0)
            return false;
        if (ready > 0 && files[0].revents)
            return true;
        if (ready < 0 && errno != EINTR)
            return false;
    }
}

bool TTcpConnection::Connect(const QByteArray& host, int port)
{
    Disconnect();
    const auto lookUp = std::make_shared<TLookUp>();
    lookUp->Found = LookUp(host, port, AI_NUMERICHOST);
    if (lookUp->Found.empty()) {
        RunInBackground([lookUp, host, port] {
            lookUp->Found = LookUp(host, port, AI_ADDRCONFIG);
            lookUp->IsDone.Set();
        });
        if (!Wait(lookUp->IsDone.File, POLLIN))
            return false;
    }
    isUnknownHost = lookUp->Found.empty();

    // One address after the other, without waiting for the end of the one before. The first that answers is it.
    std::vector<pollfd> attempts { { waker->Event.File, POLLIN, 0 } };
    size_t next = 0;
    while (socket < 0 && !waker->IsInterrupted && std::chrono::steady_clock::now() < patienceEnds) {
        if (next < lookUp->Found.size()) {
            const TAddress& address = lookUp->Found[next++];
            const int file = ::socket(address.Bytes.ss_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
            if (file >= 0)
                attempts.push_back({ file, POLLOUT, 0 });
            if (file >= 0 && connect(file, reinterpret_cast<const sockaddr*>(&address.Bytes), address.Length) < 0
                && errno != EINPROGRESS) {
                close(file);
                attempts.pop_back();
            }
        } else if (attempts.size() == 1) {
            break;
        }
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(patienceEnds - std::chrono::steady_clock::now());
        const auto pause =
            next < lookUp->Found.size() ? std::min<std::chrono::milliseconds>(left, beforeNextAddress) : left;
        if (attempts.size() == 1 || poll(attempts.data(), attempts.size(), int(std::max(pause, 0ms).count())) <= 0)
            continue;
        for (size_t i = 1; i < attempts.size();) {
            int error = 0;
            socklen_t size = sizeof error;
            if (!attempts[i].revents) {
                i++;
                continue;
            }
            getsockopt(attempts[i].fd, SOL_SOCKET, SO_ERROR, &error, &size);
            if (error == 0 && socket < 0)
                socket = attempts[i].fd;
            else
                close(attempts[i].fd);
            attempts.erase(attempts.begin() + ptrdiff_t(i));
        }
    }
    for (size_t i = 1; i < attempts.size(); i++)
        close(attempts[i].fd);
    if (socket >= 0)
        AskInSilence(socket);
    return socket >= 0;
}

void TTcpConnection::Disconnect()
{
    if (socket >= 0)
        close(std::exchange(socket, -1));
}

bool TTcpConnection::Rest(std::chrono::milliseconds pause)
{
    WaitFor(pause);
    (void)Wait(-1, 0);
    return !waker->IsInterrupted;
}

bool TTcpConnection::Send(QByteArrayView bytes)
{
    while (socket >= 0 && !bytes.isEmpty()) {
        const ssize_t sent = send(socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
        if (sent > 0)
            bytes = bytes.sliced(sent);
        else if (errno != EINTR && (errno != EAGAIN || !Wait(socket, POLLOUT)))
            return false;
    }
    return bytes.isEmpty();
}

size_t TTcpConnection::Recv(std::span<char> to)
{
    while (socket >= 0 && !to.empty() && !waker->IsInterrupted) {
        const ssize_t got = recv(socket, to.data(), to.size(), 0);
        if (got >= 0)
            return size_t(got);
        if (errno != EINTR && (errno != EAGAIN || !Wait(socket, POLLIN)))
            return 0;
    }
    return 0;
}
