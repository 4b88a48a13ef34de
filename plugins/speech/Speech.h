// Reads aloud what the options ask for: subtitles as they appear, messages, and the title of each item.
#pragma once

#include "engine/Player.h"
#include "plugins/speech/SpeechServer.h"

#include <QObject>

struct TMessageOptions;

class TSpeech : public QObject, TPlayerListener {
public:
    explicit TSpeech(TPlayer& player);
    ~TSpeech() override;

    // Channels 0 to 2 belong to the slots of subtitles; they say everything, but nothing twice in a row. What comes on
    // the channel of messages cuts off the one before.
    static constexpr int messageChannel = 3;
    void SpeakText(int channel, const QString& text);
    void SpeakTitle(); // of what plays

    void Check();                                         // what is wrong, if anything is
    QString Problem() const { return server->Problem(); } // why nothing is heard; empty: nothing is known to be wrong

private:
    void ItemOpened() override;
    void Seeks(Time) override { ForgetSubtitles(); }
    void ItemCloses() override { ForgetSubtitles(); }
    void CaptionChanged(int slot) override;
    void ForgetSubtitles();

    TPlayer& player;
    const TMessageOptions& options;
    const std::shared_ptr<TSpeechServer> server = std::make_shared<TSpeechServer>();
    std::array<QString, TSpeechServer::channelCount> lastTexts;
};
