#include "engine/ServerCertificate.h"

#include "core/texts/MessageTable.h"
#include "engine/WebRequest.h"
#include "platform/filters/ServerTrust.h"
#include "platform/threads/Prompt.h"

#include <QCryptographicHash>
#include <QUrl>

#include <ctime>
#include <gnutls/abstract.h>
#include <gnutls/x509.h>
#include <set>
#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr TMessage question { "ServerCertificateMsg",
    "서버 %s의 인증서를 신뢰할 수 없습니다. 다른 서버가 이 이름을 쓰고 있을 수도 있습니다.\n그래도 재생할까요?" };

constexpr size_t mostOpen = 3;

struct TQuestions {
    std::mutex Lock;           // guards what follows
    std::set<QString> Open;    // servers about which a person is being asked
    std::set<QString> Refused; // servers, with the keys that they showed
};

TQuestions& Questions()
{
    static TQuestions questions;
    return questions;
}

// Read as libavformat reads it.
class TCertificate {
public:
    explicit TCertificate(const QByteArray& text)
        : text(text)
    {
        gnutls_x509_crt_init(&certificate);
        const gnutls_datum_t data { reinterpret_cast<unsigned char*>(this->text.data()), unsigned(text.size()) };
        isSound = gnutls_x509_crt_import(certificate, &data, GNUTLS_X509_FMT_PEM) == GNUTLS_E_SUCCESS;
    }
    ~TCertificate() { gnutls_x509_crt_deinit(certificate); }
    TCertificate(const TCertificate&) = delete;
    TCertificate& operator=(const TCertificate&) = delete;

    bool IsSound() const { return isSound; }

    QByteArray Key() const
    {
        QByteArray key(longestKey, '\0');
        size_t size = longestKey;
        gnutls_pubkey_t publicKey = nullptr;
        gnutls_pubkey_init(&publicKey);
        const bool isThere = gnutls_pubkey_import_x509(publicKey, certificate, 0) == GNUTLS_E_SUCCESS
            && gnutls_pubkey_export(publicKey, GNUTLS_X509_FMT_DER, key.data(), &size) == GNUTLS_E_SUCCESS;
        gnutls_pubkey_deinit(publicKey);
        key.truncate(isThere ? qsizetype(size) : 0);
        return key.isEmpty() ? key : "sha256//" + QCryptographicHash::hash(key, QCryptographicHash::Sha256).toBase64();
    }

    // Best the one by which its server was called.
    QByteArray NameFor(const QString& host) const
    {
        QByteArrayList names { host.toLatin1() };
        char name[256];
        size_t size = sizeof name;
        for (unsigned i = 0; gnutls_x509_crt_get_subject_alt_name(certificate, i, name, &size, nullptr) >= 0; i++) {
            names += QByteArray(name, qsizetype(size));
            size = sizeof name;
        }
        size = sizeof name;
        if (gnutls_x509_crt_get_dn_by_oid(certificate, GNUTLS_OID_X520_COMMON_NAME, 0, 0, name, &size) >= 0)
            names += QByteArray(name, qsizetype(size));
        const auto fits = [&](const QByteArray& one) {
            return !one.isEmpty() && gnutls_x509_crt_check_hostname(certificate, one.constData());
        };
        const auto found = std::ranges::find_if(names, fits);
        return found == names.end() ? QByteArray() : *found;
    }

    // 0: it is valid today.
    std::time_t ValidDay() const
    {
        const std::time_t now = std::time(nullptr), first = gnutls_x509_crt_get_activation_time(certificate),
                          last = gnutls_x509_crt_get_expiration_time(certificate);
        return first > now ? first : last < now ? last : 0;
    }

    // In memory, and there until the program ends.
    QByteArray File() const
    {
        const int file = memfd_create("certificate", MFD_CLOEXEC);
        (void)!write(file, text.constData(), size_t(text.size()));
        return "/proc/self/fd/" + QByteArray::number(file);
    }

private:
    static constexpr qsizetype longestKey = 16 << 10;

    QByteArray text;
    gnutls_x509_crt_t certificate = nullptr;
    bool isSound = false;
};

// For libgnutls, which checks the certificates that libavformat gets.
std::time_t Now(std::time_t* now)
{
    const std::time_t seconds = ServerTrust::Day ? ServerTrust::Day : std::time(nullptr);
    return now ? *now = seconds : seconds;
}

} // namespace

bool TServerCertificate::AskWhetherToPlay(const QString& place, std::stop_token stop)
{
    TWebRequest request(place);
    request.OnProgress = [&](int64_t, int64_t) { return !stop.stop_requested(); };
    const auto certificate = std::make_shared<TCertificate>(request.ReadCertificate());
    const QByteArray key = certificate->IsSound() ? certificate->Key() : QByteArray();
    const QString server = ServerTrust::ServerOf(place), asked = server + ' ' + key;
    TQuestions& questions = Questions();
    {
        std::lock_guard hold(questions.Lock);
        if (key.isEmpty() || !Prompt || questions.Refused.contains(asked))
            return false;
    }
    const auto isOver = std::make_shared<std::atomic<bool>>();
    const auto ask = [=, &questions](std::function<void(bool)> then) {
        std::unique_lock hold(questions.Lock);
        if (questions.Open.size() >= mostOpen || !questions.Open.insert(server).second)
            return then(false);
        hold.unlock();
        std::shared_ptr<void> box(nullptr, [=, &questions](void*) { // goes with it, answered or not
            std::lock_guard hold(questions.Lock);
            questions.Open.erase(server);
        });
        const auto answer = [=, &questions, box = std::move(box)](bool accepted) { // also one that comes late
            if (accepted) {
                gnutls_global_set_time_function(Now);
                ServerTrust::Accept(place,
                    { key, certificate->File(), certificate->NameFor(QUrl(place).host()), certificate->ValidDay() });
            } else {
                std::lock_guard hold(questions.Lock);
                questions.Refused.insert(asked);
            }
            then(accepted);
            if (accepted && *isOver && AcceptedLate)
                AcceptedLate(server);
        };
        Prompt(question.With(server.section('/', -1)), answer);
    };
    const std::optional<bool> answer = ::Prompt<bool>(stop, ask, Patience);
    *isOver = !answer;
    return answer.value_or(false);
}

bool TServerCertificate::IsAsked(const QString& place)
{
    TQuestions& questions = Questions();
    std::lock_guard hold(questions.Lock);
    return questions.Open.contains(ServerTrust::ServerOf(place));
}
