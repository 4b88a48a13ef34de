#include "engine/UrlKind.h"

#include "engine/WebRequest.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Log.h"
#include "subtitles/SubtitleTrack.h"

#include <memory>

namespace {

constexpr int64_t firstLook = 1024;
constexpr int64_t longestList = 32 << 20; // of a hundred thousand channels
constexpr qsizetype longestAddress = 4096;
constexpr int mostLists = 5;
constexpr QByteArrayView streamedHeader = "$H"; // of Windows Media; then the server waits to be asked for more

struct TWebAnswer {
    QByteArray Headers, Body;
    QByteArray ContentType;
    QString Place;                  // behind all redirects
    bool HasAcceptedServer = false; // on the way there
    std::optional<int64_t> ContentLength;
    TDownload::TFailure Failure = TDownload::None;
    long Status = 0;
};

size_t TakeHeader(char* bytes, size_t size, size_t count, void* answer)
{
    auto& headers = static_cast<TWebAnswer*>(answer)->Headers;
    if (headers.size() < firstLook * 64)
        headers.append(bytes, qsizetype(size * count));
    return size * count;
}

TDownload::TFailure FailureOf(CURLcode code, long status, const QByteArray& body)
{
    if (code == CURLE_PEER_FAILED_VERIFICATION || code == CURLE_SSL_PINNEDPUBKEYNOTMATCH
        || code == CURLE_SSL_CACERT_BADFILE) // or there is nobody to ask
        return TDownload::Untrusted;
    if (status >= 400)
        return status == 404 || status == 410 ? TDownload::NotFound : TDownload::Refused;
    const bool endedHere = code == CURLE_WRITE_ERROR && !body.isEmpty();
    if (code == CURLE_OK || endedHere)
        return TDownload::None;
    return status == 200 ? TDownload::Cut : TDownload::NoAnswer;
}

bool IsText(const QByteArray& body) { return !body.contains('\0') && !HasNonTextBytes(body.left(firstLook)); }

// With `onlyText`, what turns out to be something else isn't read on.
TWebAnswer FetchOnce(const QString& url, int64_t atMost, bool onlyText, std::stop_token stop, bool unpacks)
{
    TWebRequest request(url);
    // A radio station of the old kind answers "ICY 200 OK".
    const std::unique_ptr<curl_slist, void (*)(curl_slist*)> aliases(
        curl_slist_append(nullptr, "ICY 200 OK"), curl_slist_free_all);
    TWebAnswer answer;
    request.Set(CURLOPT_HTTP200ALIASES, aliases.get());
    request.Set(CURLOPT_HTTP09_ALLOWED, 1L);
    request.Set(CURLOPT_USERAGENT, "http_parser");
    request.Set(CURLOPT_HEADERFUNCTION, TakeHeader);
    request.Set(CURLOPT_HEADERDATA, &answer);
    if (unpacks)
        request.Set(CURLOPT_ACCEPT_ENCODING, "gzip");
    request.OnBytes = [&](QByteArrayView bytes) {
        QByteArray& body = answer.Body;
        body.append(bytes.first(std::min<int64_t>(bytes.size(), atMost - body.size())));
        return body.size() < atMost && !body.startsWith(streamedHeader)
            && !(onlyText && body.size() >= firstLook && HasNonTextBytes(QByteArrayView(body).first(firstLook)));
    };
    request.OnProgress = [&](int64_t, int64_t) { return !stop.stop_requested(); };

    const CURLcode code = request.Perform();
    answer.Status = request.Get<long>(CURLINFO_RESPONSE_CODE);
    answer.Failure = FailureOf(code, answer.Status, answer.Body);
    answer.ContentType =
        QByteArray(request.Get<const char*>(CURLINFO_CONTENT_TYPE)).split(';').first().trimmed().toLower();
    answer.Place = request.Place();
    Log("Asks ", answer.Place, ": ", answer.Status, " ", answer.ContentType, ", ",
        !answer.Failure        ? "and reads it"
            : code == CURLE_OK ? "and gives up"
                               : curl_easy_strerror(code));
    answer.HasAcceptedServer = request.HasAcceptedServer();
    if (const auto length = request.Get<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T); length >= 0 && !unpacks)
        answer.ContentLength = length;
    return answer;
}

// Some servers pack their lists and subtitles unasked, and others say so of what isn't packed. Packed films stay as
// they are: nobody could seek in them. The first connection is closed by then: small servers answer one at a time.
TWebAnswer Fetch(const QString& url, int64_t atMost, bool onlyText, std::stop_token stop)
{
    const TWebAnswer answer = FetchOnce(url, atMost, onlyText, stop, false);
    if (answer.Failure || !answer.Body.startsWith("\x1F\x8B")
        || !answer.Headers.toLower().contains("content-encoding:"))
        return answer;
    const TWebAnswer unpacked = FetchOnce(url, atMost, onlyText, stop, true);
    return unpacked.Failure || (onlyText && !IsText(unpacked.Body)) ? answer : unpacked;
}

// Some servers name a list by these types, and by nothing else.
constexpr struct {
    const char* Type;
    const char* Extension;
} listTypes[] = {
    { "audio/x-mpegurl", ".M3U" },
    { "audio/mpegurl", ".M3U" },
    { "application/x-mpegurl", ".M3U" },
    { "audio/x-scpls", ".PLS" },
    { "audio/scpls", ".PLS" },
    { "application/pls+xml", ".PLS" },
};

bool IsWindowsMediaType(const QByteArray& type)
{
    constexpr const char* types[] = { "audio/x-ms-wax", "audio/x-ms-wma", "video/x-ms-asf", "video/x-ms-afs",
        "video/x-ms-wvx", "video/x-ms-wmv", "video/x-ms-wma" };
    return std::any_of(std::begin(types), std::end(types), [&](const char* one) { return type == one; });
}

// The address that a server sends instead of a list; empty when its answer is anything else.
QString AddressIn(const QByteArray& text)
{
    const QByteArrayView written = QByteArrayView(text).trimmed();
    const QString line = written.size() <= longestAddress ? TextFromBytes(written) : QString();
    const bool isWeb =
        line.startsWith(u"http://", Qt::CaseInsensitive) || line.startsWith(u"https://", Qt::CaseInsensitive);
    const bool isOneLine =
        std::none_of(line.begin(), line.end(), [](QChar one) { return one.isSpace() || one < u' '; });
    return isWeb && isOneLine ? line : QString();
}

// "icy-br: 128", or "icy-br:128,128"
int BitRateIn(const QByteArray& headers)
{
    constexpr QByteArrayView name = "icy-br:";
    const qsizetype at = headers.toLower().indexOf(name);
    return at < 0 ? 0 : std::atoi(headers.constData() + at + name.size());
}

void NoteAnswer(const TWebAnswer& answer, TUrlKind& kind)
{
    const QByteArray& body = answer.Body;
    const QByteArray start = body.left(firstLook);
    kind.UrlChecked = true;
    kind.UrlIcyBitRate = answer.Headers.toUpper().contains("ICY-BR:");
    kind.UrlIcyResponse = (answer.Headers + start).toUpper().contains("ICY 200 OK");
    kind.UrlOggStream = start.contains("OggS");
    kind.UrlAsfStream =
        (answer.ContentLength && start.startsWith("\x30\x26\xB2\x75")) || start.startsWith(streamedHeader);
    kind.UrlAviStream = start.startsWith("RIFF") && (start.mid(8, 8) == "AVI LIST" || start.mid(8, 8) == "AVIXLIST");
    kind.UrlContentLength = answer.ContentLength.value_or(0);
    const bool hasLogin = answer.Place.section('/', 2, 2).contains('@');
    kind.Server = std::make_shared<TServerAnswer>(
        TServerAnswer { answer.Place, answer.ContentType, kind.UrlContentLength, BitRateIn(answer.Headers),
            IsText(body), start, answer.HasAcceptedServer || hasLogin ? kind.Url : QString() });
    if (IsWindowsMediaType(answer.ContentType)) {
        kind.Extension = ".ASX";
        kind.UrlWindowsMediaType = true;
    }
    for (const auto& [type, extension] : listTypes) {
        if (answer.ContentType == type)
            kind.Extension = extension;
    }
}

} // namespace

TUrlKind ExamineAddress(const QString& url, const QString& extension, std::stop_token stop)
{
    TUrlKind kind;
    kind.Url = url;
    kind.Extension = extension;
    kind.Server = std::make_shared<TServerAnswer>();
    for (int i = 0; i < mostLists; i++) {
        const auto answer = Fetch(kind.Url.trimmed(), longestList, true, stop);
        kind.UrlUntrusted = answer.Failure == TDownload::Untrusted ? answer.Place : QString();
        kind.UrlForbidden = answer.Status == 401 || answer.Status == 403 || answer.Status == 407;
        if (answer.Failure)
            break;
        NoteAnswer(answer, kind);
        kind.Text.clear();
        if (!IsText(answer.Body))
            break;
        kind.Text = answer.Body;
        const QByteArray upper = kind.Text.toUpper();
        if (upper.contains("<ASX") || upper.startsWith("[REFERENCE]"))
            kind.Extension = ".ASX";
        const QString next = AddressIn(kind.Text);
        if (next.isEmpty() || !(upper.contains(".PLS") || upper.contains(".VPL")))
            break;
        kind.Extension = ".PLS";
        kind.Url = next;
    }
    return kind;
}

QByteArray FetchAddress(const QString& url, int64_t atMost, std::stop_token stop)
{
    const auto answer = Fetch(url, atMost, true, std::move(stop));
    return answer.Failure ? QByteArray() : answer.Body;
}

TDownload DownloadUrl(const QString& url, int64_t atMost, std::stop_token stop)
{
    const auto answer = Fetch(url, atMost + 1, false, std::move(stop));
    if (answer.Failure)
        return { answer.Failure };
    if (answer.Body.size() > atMost)
        return { TDownload::TooLarge };
    return { TDownload::None, answer.Body };
}

QString NormalizeNsvStreamUrl(QString url)
{
    if (const qsizetype at = url.indexOf(u";/stream.nsv", 0, Qt::CaseInsensitive); at >= 0)
        url.replace(at, 2, "/;");
    if (const qsizetype at = url.indexOf(u";stream.nsv", 0, Qt::CaseInsensitive); at > 0 && url[at - 1] != u'/')
        url.insert(at, u'/');
    return url;
}
