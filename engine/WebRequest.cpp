#include "engine/WebRequest.h"

#include "platform/filters/ServerTrust.h"
#include "platform/text/FileName.h"

#include <mutex>

TWebRequest MakeWebRequest(const QString& url)
{
    static std::once_flag once;
    std::call_once(once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    TWebRequest request(curl_easy_init(), curl_easy_cleanup);
    if (!request)
        return request;
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(request.get(), option, value); };
    set(CURLOPT_URL, NativeName(url).replace(' ', "%20").constData()); // it takes no blanks, which people write
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 5L);
    if (!ServerTrust::IsNeeded(url)) {
        set(CURLOPT_SSL_VERIFYPEER, 0L);
        set(CURLOPT_SSL_VERIFYHOST, 0L);
    }
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_CONNECTTIMEOUT, 15L);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, 15L);
    set(CURLOPT_NOPROGRESS, 0L);
    return request;
}
