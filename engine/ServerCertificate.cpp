#include "engine/ServerCertificate.h"

#include "core/texts/MessageTable.h"
#include "platform/filters/ServerTrust.h"
#include "platform/threads/Prompt.h"

using namespace std::chrono_literals;

namespace {

constexpr TMessage question { "ServerCertificateMsg",
    "서버 %s의 인증서는 아무도 보증하지 않습니다. 다른 서버가 그 이름을 쓰고 있을 수도 있습니다.\n그래도 재생할까요?" };

constexpr auto patience = 30s; // a list may be playing by itself, and it goes on as if there were no question

} // namespace

bool TServerCertificate::MayPlay(const QString& address, const QString& place, std::stop_token stop)
{
    const auto note = [=](ServerTrust::Word word) {
        ServerTrust::Note(place, word);
        if (word != ServerTrust::Refused) // all redirects of one connection are read by the same rules
            ServerTrust::Note(address, word);
    };
    if (ServerTrust::Of(place) == ServerTrust::Unasked) {
        const auto ask = [=](std::function<void(bool)> then) {
            const auto answer = [=](bool accepted) { // also one that comes late
                note(accepted ? ServerTrust::Accepted : ServerTrust::Refused);
                then(accepted);
            };
            Prompt(question.With(ServerTrust::ServerOf(place)), answer);
        };
        const bool isAnswered = Prompt && ::Prompt<bool>(stop, ask, patience);
        if (!isAnswered && !stop.stop_requested())
            note(ServerTrust::Unanswered);
    }
    return !ServerTrust::IsNeeded(place);
}
