#include "sources/network/HTTPTempStream.h"

#include "platform/filters/StreamTitle.h"
#include "platform/text/FileName.h"

using namespace std::chrono_literals;

namespace {

constexpr auto longestSilence = 60s; // a station may pause between two programmes

// Between attempts to reach a station that has gone.
constexpr std::chrono::milliseconds pauses[] = { 0ms, 500ms, 1s, 2s, 3s, 3s, 3s, 3s, 3s, 3s, 3s, 3s, 3s };

// Old stations answer "ICY 200 OK", the others name themselves in headers.
bool IsStation(const THTTPMessage& answer)
{
    return answer.Protocol == "ICY" || !answer.Header("icy-name").isEmpty() || !answer.Header("icy-br").isEmpty()
        || !answer.Header("icy-metaint").isEmpty();
}

} // namespace

bool THTTPTempStream::Connect()
{
    THTTPMessage request;
    request.MinorVersion = 0; // so that nothing comes in chunks
    request.AddHeader("Icy-MetaData", "1");
    client.Connection.WaitFor(20s);
    if (!client.Get(place, request) || client.Answer().Status != 200)
        return false;
    sound.emplace(client, client.Answer().Header("icy-metaint").toInt(),
        [this](const QString& title) { OnTitle(title.isEmpty() ? name : title); });
    return true;
}

bool THTTPTempStream::Open(const QString& address)
{
    const auto url = ParseURL(NativeName(address));
    if (!url || !IsPlainHTTP(*url))
        return false;
    place = *url;
    if (!Connect())
        return false;
    const THTTPMessage& answer = client.Answer();
    isStation = IsStation(answer);
    name = StationName(answer.Header("icy-name"), answer.Header("icy-description"));
    if (!name.isEmpty())
        OnTitle(name);
    return open(ReadOnly | Unbuffered);
}

bool THTTPTempStream::Rest(std::chrono::milliseconds pause)
{
    std::unique_lock hold(lock);
    return !left.wait_for(hold, pause, [this] { return isLeft; });
}

qint64 THTTPTempStream::readData(char* data, qint64 length)
{
    const std::span<char> to(data, size_t(length));
    client.Connection.WaitFor(longestSilence);
    size_t got = sound->Recv(to);
    for (const auto pause : pauses) {
        if (got || !isStation || !Rest(pause))
            break;
        if (Connect()) {
            client.Connection.WaitFor(longestSilence);
            got = sound->Recv(to);
        }
    }
    isLost = !got && isStation;
    return qint64(got);
}

void THTTPTempStream::Leave()
{
    std::lock_guard hold(lock);
    isLeft = true;
    left.notify_all();
    client.Connection.Interrupt();
}
