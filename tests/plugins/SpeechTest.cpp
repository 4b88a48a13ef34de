#include "plugins/speech/Speech.h"
#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "platform/threads/Background.h"
#include "tests/FreshMachine.h"
#include "tests/plugins/SpeechStandIn.h"

namespace {

class Speech : public FreshMachine {
protected:
    Speech()
    {
        Player.Settings = &Settings;
        Player.Messages = &Messages.emplace(Player);
    }
    ~Speech() override { EXPECT_TRUE(BackgroundEnded(std::chrono::seconds(60))); }

    TPlayer Player;
    std::optional<TScreenMessages> Messages;
};

} // namespace

TEST_F(Speech, SaysEachLineOnceAndTheLatestMessageAtOnce)
{
    TSpeechStandIn server;
    TSpeech speech(Player);
    const auto hears = [&](const char* all) {
        EXPECT_TRUE(Until([&] { return server.Heard() == all; })) << server.Heard().toStdString();
    };
    speech.SpeakText(0, "first\r\nline");
    speech.SpeakText(0, "first\r\nline");
    speech.SpeakText(0, {});
    hears("\"first line\"");
    speech.SpeakText(TSpeech::messageChannel, "Volume 50%");
    hears("\"first line\" \"Volume 50%\"");
    Player.Now.Title = "Artist_-_Song [Live]";
    speech.SpeakTitle();
    hears("\"first line\" \"Volume 50%\" CANCEL \"Artist - Song\"");

    // A server that was started anew is found again, and nobody dies of the old one.
    server.HangUp();
    speech.SpeakText(0, "second");
    hears("\"first line\" \"Volume 50%\" CANCEL \"Artist - Song\" \"second\"");
    EXPECT_EQ(speech.Problem(), "");
}
