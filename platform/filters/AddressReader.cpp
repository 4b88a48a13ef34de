/*
 * Holds a web address as the source of a graph and hands it on in the form that libavformat needs.
 * Load only checks the scheme and keeps the address as given; the output pin takes it apart anew
 * whenever Address or Proxy is asked for. No bytes flow through the pin: its reads are refused,
 * and whoever is connected to it opens the address itself.
 */
#include "platform/filters/AddressReader.h"

#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

#include <algorithm>

namespace {

constexpr const char* schemes[] = { "http", "https", "ftp", "rtsp", "rtsps", "rtmp", "rtmps", "rtmpt", "rtmpe", "mms",
    "mmsh", "mmst", "rtp", "udp", "srt", "http_proxy" };

// "http_proxy://proxy:8080/http://server/film.asf"
struct Proxied {
    QString Proxy, Address;
};
// Cuts at the slashes: in the example above the third piece is "proxy:8080", and all after it is
// the address. Any other address comes back whole, with an empty proxy.
Proxied TakeApart(const QString& address)
{
    if (!address.startsWith(u"http_proxy://", Qt::CaseInsensitive))
        return { {}, address };
    const QString proxy = address.section(u'/', 2, 2);
    // What stands before "@" may have a colon of its own, and so may an address in brackets, so
    // both are cut off first. "user:word@host" has no port and gets 8080; "[::1]:80" keeps its
    // own.
    const bool hasPort = proxy.section(u'@', -1).section(u']', -1).contains(u':'); // "[::1]" has none
    return { "http://" + proxy + (hasPort ? "" : ":8080"), address.section(u'/', 3) };
}

// libavformat asks an FTP server for a file of the very name that stands in the address: "two%20words.mkv".
QString WithPlainFile(const QString& address)
{
    const qsizetype path = address.indexOf(u'/', address.indexOf(u"://") + 3);
    const QString file = path < 0 ? QString() : WithoutCodes(address.sliced(path));
    // A decoded line break would end the command that goes to the server and begin another. With
    // such a character the address stays as it was.
    const bool isName = std::none_of(file.begin(), file.end(), [](QChar one) { return one < u' '; }); // no command
    return path < 0 || !isName ? address : address.first(path) + file;
}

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
    // Says that the length isn't known, rather than failing.
    total = available = -1;
    return S_OK;
}

QByteArray AddressReader::ReaderPin::Address() const
{
    // Servers of the oldest kind answer over HTTP too.
    const QString address = TakeApart(reader.address).Address;
    const bool isOld = address.startsWith(u"mms://", Qt::CaseInsensitive);
    if (address.startsWith(u"ftp://", Qt::CaseInsensitive))
        return NativeName(WithPlainFile(address));
    return NativeName(isOld ? "mmsh" + address.sliced(3) : address);
}

QByteArray AddressReader::ReaderPin::Proxy() const { return NativeName(TakeApart(reader.address).Proxy); }
