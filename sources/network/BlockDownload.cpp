#include "sources/network/BlockDownload.h"

using namespace std::chrono_literals;

namespace {

constexpr int openFile = 200, readBlock = 201;
constexpr int64_t blockSize = 512 << 10;
constexpr int64_t largestFile = INT32_MAX; // as far as the numbers reach

void AppendText(QByteArray& to, const QByteArray& text)
{
    AppendLittleEndian(to, uint64_t(text.size()));
    to += text;
}

} // namespace

std::optional<int64_t> ReadSizeAnswer(TIncomingReader& from)
{
    const auto size = from.Read(4);
    const auto number = size ? int32_t(LittleEndian(*size, 0)) : 0;
    return number > 0 ? std::optional<int64_t>(number) : std::nullopt;
}

std::optional<int64_t> ReadBlockAnswer(TIncomingReader& from, int64_t asked)
{
    const auto length = ReadSizeAnswer(from);
    return length && *length <= asked ? length : std::nullopt;
}

TBlockDownload::TBlockDownload(const TURLParts& url, const TBlockServerLogin& usual)
    : url(url)
    , login(url.User.isEmpty() ? usual : TBlockServerLogin { url.User, url.Password })
{
}

bool TBlockDownload::Open()
{
    QByteArray request;
    AppendLittleEndian(request, openFile);
    AppendText(request, login.Name);
    AppendText(request, login.Password);
    AppendText(request, url.Path.sliced(1));
    if (!client.Connect(url.Host, url.Port ? url.Port : usualPort) || !client.Send(request))
        return false;
    reader.emplace(client);
    const auto size = ReadSizeAnswer(*reader);
    if (!size || (Size > 0 && *size != Size))
        return false;
    Size = *size;
    return true;
}

// A block that is still coming would have to be read to its end, so another place has a connection of its own.
bool TBlockDownload::GoTo(int64_t wanted)
{
    client.WaitFor(20s);
    if ((left > 0 || !client.IsConnected()) && !Open()) {
        client.Disconnect();
        return false;
    }
    position = wanted;
    left = 0;
    return true;
}

size_t TBlockDownload::Read(std::span<char> to)
{
    client.WaitFor(20s);
    if (left == 0 && position < std::min(Size, largestFile)) {
        const int64_t asked = std::min(blockSize, Size - position);
        QByteArray request;
        AppendLittleEndian(request, readBlock);
        AppendLittleEndian(request, uint64_t(position));
        AppendLittleEndian(request, uint64_t(asked));
        left = client.Send(request) ? ReadBlockAnswer(*reader, asked).value_or(0) : 0;
    }
    const size_t got = left > 0 ? reader->ReadSome(to.first(size_t(std::min<int64_t>(left, int64_t(to.size()))))) : 0;
    position += int64_t(got);
    left -= int64_t(got);
    if (!got)
        client.Disconnect();
    return got;
}
