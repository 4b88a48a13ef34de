#include "engine/WebRequest.h"

#include "platform/filters/ServerTrust.h"
#include "platform/text/FileName.h"

#include <mutex>

namespace {

constexpr int mostRedirects = 5;
constexpr curl_off_t longestRedirect = 1 << 20;

CURL* MakeHandle()
{
    static std::once_flag once;
    std::call_once(once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    return curl_easy_init();
}

// Takes an address apart with the reader that sends the request: others may see another server in an odd one.
class TUrlParts {
public:
    explicit TUrlParts(const QByteArray& address) { curl_url_set(url.get(), CURLUPART_URL, address.constData(), 0); }
    QByteArray Get(CURLUPart part) const
    {
        char* text = nullptr;
        curl_url_get(url.get(), part, &text, CURLU_DEFAULT_PORT);
        const std::unique_ptr<char, void (*)(void*)> owner(text, curl_free);
        return text;
    }
    void Set(CURLUPart part, const QByteArray& text)
    {
        curl_url_set(url.get(), part, text.isNull() ? nullptr : text.constData(), 0);
    }
    bool HasServerOf(const TUrlParts& other) const
    {
        return Get(CURLUPART_SCHEME) == other.Get(CURLUPART_SCHEME) && Get(CURLUPART_PORT) == other.Get(CURLUPART_PORT)
            && Get(CURLUPART_HOST).toLower() == other.Get(CURLUPART_HOST).toLower();
    }

private:
    const std::unique_ptr<CURLU, void (*)(CURLU*)> url { ::curl_url(), curl_url_cleanup };
};

// A login goes back to its own server, and to no other.
QByteArray WithLoginOf(const QByteArray& first, const QByteArray& next)
{
    const TUrlParts from(first);
    TUrlParts to(next);
    if (from.Get(CURLUPART_USER).isEmpty() || !to.Get(CURLUPART_USER).isEmpty() || !to.HasServerOf(from))
        return next;
    to.Set(CURLUPART_USER, from.Get(CURLUPART_USER));
    to.Set(CURLUPART_PASSWORD, from.Get(CURLUPART_PASSWORD));
    return to.Get(CURLUPART_URL);
}

} // namespace

TWebRequest::TWebRequest(const QString& url)
    : handle(MakeHandle(), curl_easy_cleanup)
    , address(NativeName(url).replace(' ', "%20")) // it takes no blanks, which people write
{
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_CONNECTTIMEOUT, 15L);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, 15L);
    Set(CURLOPT_NOPROGRESS, 0L);
    Set(CURLOPT_WRITEFUNCTION, &TakeBytes);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_XFERINFOFUNCTION, &TakeProgress);
    Set(CURLOPT_XFERINFODATA, this);
}

// A shorter answer than `count` ends the transfer. What comes with a redirect says only that it is one.
size_t TWebRequest::TakeBytes(char* bytes, size_t size, size_t count, void* request)
{
    auto& self = *static_cast<TWebRequest*>(request);
    const long status = self.Get<long>(CURLINFO_RESPONSE_CODE);
    const bool goesOn = status >= 300 && status < 400 ? self.Get<curl_off_t>(CURLINFO_SIZE_DOWNLOAD_T) < longestRedirect
                                                      : self.OnBytes({ bytes, qsizetype(size * count) });
    return goesOn ? size * count : 0;
}

int TWebRequest::TakeProgress(void* request, curl_off_t total, curl_off_t now, curl_off_t, curl_off_t)
{
    return static_cast<TWebRequest*>(request)->OnProgress(total, now) ? 0 : 1;
}

void TWebRequest::TrustOnly(const QString& server)
{
    const auto accepted = ServerTrust::Of(server);
    ServerTrust::Day = 0;
    hasAcceptedServer |= accepted.has_value();
    Set(CURLOPT_SSL_VERIFYPEER, accepted ? 0L : 1L);
    Set(CURLOPT_SSL_VERIFYHOST, accepted ? 0L : 2L);
    Set(CURLOPT_PINNEDPUBLICKEY, accepted ? accepted->Key.constData() : nullptr);
}

CURLcode TWebRequest::Perform()
{
    const QByteArray first = address;
    CURLcode code = CURLE_FAILED_INIT;
    for (int i = 0; handle && i <= mostRedirects; i++) {
        Set(CURLOPT_URL, address.constData());
        TrustOnly(Place());
        code = curl_easy_perform(handle.get());
        const char* const next = code == CURLE_OK ? Get<const char*>(CURLINFO_REDIRECT_URL) : nullptr;
        if (!next)
            return code;
        address = WithLoginOf(first, next);
        code = CURLE_TOO_MANY_REDIRECTS;
    }
    return code;
}

QString TWebRequest::Place() const { return NameFromNative(address); }

QByteArray TWebRequest::ReadCertificate()
{
    if (!handle)
        return {};
    Set(CURLOPT_URL, address.constData());
    Set(CURLOPT_SSL_VERIFYPEER, 0L);
    Set(CURLOPT_SSL_VERIFYHOST, 0L);
    Set(CURLOPT_CERTINFO, 1L);
    Set(CURLOPT_CONNECT_ONLY, 1L);
    if (curl_easy_perform(handle.get()) != CURLE_OK)
        return {};
    const auto* const chain = Get<curl_certinfo*>(CURLINFO_CERTINFO);
    constexpr QByteArrayView mark = "Cert:";
    for (const curl_slist* line = chain && chain->num_of_certs > 0 ? chain->certinfo[0] : nullptr; line;
         line = line->next) {
        if (const QByteArray text(line->data); text.startsWith(mark))
            return text.sliced(mark.size());
    }
    return {};
}
