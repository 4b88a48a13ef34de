#include "sources/network/NetworkReader.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "sources/network/ASFHTTPStream.h"
#include "sources/network/MMSStream.h"
#include "sources/network/NetworkStream.h"

TNetworkReader::TNetworkReader(TFilterContext context)
    : context(std::move(context))
{
}

Guid TNetworkReader::ClassId() const { return CLSID_NetworkReader; }

bool TNetworkReader::Open(const std::shared_ptr<TNetworkSource>& source)
{
    {
        std::lock_guard hold(lock);
        if (isLeft)
            return false;
        current = source;
    }
    return source->Open();
}

// "mms" stands for both ways, and the older one is tried first. "mmsh" is for broadcasts: in recordings, the machine's
// reader seeks over HTTP, and this one doesn't. Behind "http_proxy://proxy:8080/" stands the address
// that the proxy is asked for.
Result TNetworkReader::Load(const QString& name, const MediaType*)
{
    address = name;
    const auto url = ParseURL(NativeName(name));
    const TServerAnswer* server = context.Server.get();
    if (!url || (server && (server->Url.isEmpty() || server->Length > 0 || server->IsText)))
        return E_FAIL;
    const QByteArray& protocol = url->Protocol;
    std::shared_ptr<TNetworkSource> source;
    bool isOverTCP = false;
    if (protocol == "mms" || protocol == "mmst") {
        const auto stream = std::make_shared<TMMSStream>(*url);
        isOverTCP = Open(stream);
        if (isOverTCP)
            source = stream;
        else if (stream->IsUnknownHost())
            return E_FAIL;
    }
    if (!source && protocol != "mmst") {
        const auto proxy = protocol == "http_proxy" ? url : std::nullopt;
        auto web = proxy ? ParseURL(url->Path.sliced(1)) : url;
        if (!web || !(web->Protocol == "http" || web->Protocol == "mms" || web->Protocol == "mmsh"))
            return E_FAIL;
        web->Protocol = "http";
        source = std::make_shared<TASFHTTPStream>(*web, proxy, protocol == "mmsh");
        if (!(proxy || IsPlainHTTP(*web)) || !Open(source))
            source = nullptr;
    }
    if (!source)
        return E_FAIL;
    SetStream(std::make_unique<TNetworkStream>(source, isOverTCP),
        { MEDIATYPE_Stream, GUID_NULL, GUID_NULL, true, 1, true, {} });
    return S_OK;
}

void TNetworkReader::Interrupt()
{
    std::lock_guard hold(lock);
    isLeft = true;
    if (current)
        current->Leave();
}
