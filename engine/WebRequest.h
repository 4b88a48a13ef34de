// A request to a web server with what all of them share: where it may lead, how long it waits, and whom it trusts.
#pragma once

#include <QString>

#include <curl/curl.h>
#include <functional>
#include <memory>

class TWebRequest {
public:
    explicit TWebRequest(const QString& url);

    // Both are asked while the request runs; false ends it.
    std::function<bool(QByteArrayView bytes)> OnBytes = [](QByteArrayView) { return true; }; // not those of redirects
    std::function<bool(int64_t total, int64_t now)> OnProgress = [](int64_t, int64_t) { return true; };

    template <class Value> void Set(CURLoption option, Value value) { curl_easy_setopt(handle.get(), option, value); }
    template <class Value> Value Get(CURLINFO about) const
    {
        Value value {};
        curl_easy_getinfo(handle.get(), about, &value);
        return value;
    }

    // Follows redirects. Every server on the way proves who it is, or shows the certificate that a person accepted.
    CURLcode Perform();
    QString Place() const; // that was asked last
    bool HasAcceptedServer() const
    {
        return hasAcceptedServer;
    } // one on the way is trusted only since a person said so

    // Shakes hands with any server, without a request or a login. Empty: it shows no certificate.
    QByteArray ReadCertificate();

private:
    static size_t TakeBytes(char* bytes, size_t size, size_t count, void* request);
    static int TakeProgress(void* request, curl_off_t total, curl_off_t now, curl_off_t, curl_off_t);
    void TrustOnly(const QString& server);

    const std::unique_ptr<CURL, void (*)(CURL*)> handle; // null: there is no memory, and every call fails
    QByteArray address;
    bool hasAcceptedServer = false;
};
