#include "tests/app/actions/Actions.h"
#include "tests/plugins/SpeechStandIn.h"

static TCheck IsRead(TTrial&)
{
    const auto server = std::make_shared<TSpeechStandIn>();
    return [server] { return !server->Heard().isEmpty(); };
}

static void WithoutServer(TTrial&) { qputenv("SPEECHD_ADDRESS", "unix_socket:/nowhere/speech"); }

static const TActions actions("Speech", [] {
    return TActions::TTable {
        { "SimplePlayInfoTTSMenu", Film, IsRead },
        { "SimplePlayInfoTTSMenu", Film, Says("speech-dispatcher"), WithoutServer },
        { "Caption2TTSMenu", Film, Stores("TTSUsingSubtitle") },
        { "Message2TTSMenu", Film, Both(IsRead, Stores("TTSUsingMessage")) }, // that they are from now on
        { "Title2TTSMenu", Film, Stores("TTSUsingTitle") },
    };
});
