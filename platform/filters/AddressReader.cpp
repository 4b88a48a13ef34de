#include "platform/filters/AddressReader.h"

#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

#include <algorithm>

namespace {

constexpr const char* schemes[] = { "http", "https", "ftp", "rtsp", "rtsps", "rtmp", "rtmps", "rtmpt", "rtmpe", "mms",
    "mmsh", "mmst", "rtp", "udp", "srt" };

} // namespace

const char* const IAddress::allowedProtocols =
    "http,https,httpproxy,tcp,tls,crypto,ftp,udp,rtp,srtp,srt,rtmp,rtmps,rtmpt,rtmpe,ffrtmphttp,ffrtmpcrypt,mmsh,mmst";

AddressReader::AddressReader()
    : output(*this)
{
}

Result AddressReader::Load(const QString& wanted, const MediaType*)
{
    const QString scheme = wanted.section("://", 0, 0).toLower();
    const bool isKnown = std::any_of(
        std::begin(schemes), std::end(schemes), [&](const char* one) { return scheme == QLatin1String(one); });
    if (!isKnown)
        return E_INVALIDARG;
    address = wanted;
    return S_OK;
}

AddressReader::ReaderPin::ReaderPin(AddressReader& reader)
    : OutputPin(reader, "Output")
    , reader(reader)
{
}

std::vector<MediaType> AddressReader::ReaderPin::Types() const
{
    MediaType type;
    type.major = MEDIATYPE_Stream;
    return { type };
}

Result AddressReader::ReaderPin::SyncRead(int64_t, std::span<std::byte>, size_t& actual)
{
    actual = 0;
    return E_NOTIMPL;
}

Result AddressReader::ReaderPin::Length(int64_t& total, int64_t& available)
{
    total = available = -1;
    return S_OK;
}

QByteArray AddressReader::ReaderPin::Address() const
{
    // Servers of the oldest kind answer over HTTP too.
    const bool isOld = reader.address.startsWith(u"mms://", Qt::CaseInsensitive);
    return NativeName(isOld ? "mmsh" + reader.address.sliced(3) : reader.address);
}
