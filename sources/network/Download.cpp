#include "sources/network/Download.h"

#include "sources/network/BlockDownload.h"
#include "sources/network/HTTPDownload.h"

std::unique_ptr<IDownload> MakeDownload(
    const TURLParts& url, const TBlockServerLogin& login, bool orWhole, const std::optional<TURLParts>& ledFrom)
{
    if (url.Protocol == "vtl2")
        return std::make_unique<TBlockDownload>(url, login);
    TURLParts web = url;
    if (url.Protocol == "vtl1") // an older name of the same
        web.Protocol = "http";
    return IsPlainHTTP(web)
        ? std::make_unique<THTTPDownload>(web, orWhole, ledFrom && IsPlainHTTP(*ledFrom) ? *ledFrom : web)
        : nullptr;
}
