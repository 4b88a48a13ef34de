// Has texts read aloud. Each channel has a connection of its own, so that one doesn't cut off another; a thread speaks
// to the server while there is something to say.
#pragma once

#include "plugins/speech/SpeechLibrary.h"

#include <array>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

class TSpeechServer : public std::enable_shared_from_this<TSpeechServer> {
public:
    static constexpr int channelCount = 4;

    struct TVoice {
        int Index = 0; // of ListSapiVoices, from 1; 0 and below: the server's own for the language
        QByteArray Language;
        int Rate = 0; // like the volume from -100 to 100
        int Volume = 0;
        bool operator==(const TVoice&) const = default;
    };

    // These return at once.
    void Say(int channel, const QString& text, const TVoice& voice); // after what the channel is saying
    void FallSilent(int channel);                                    // and forget what it has yet to say

    void Prepare(int channel, const TVoice& voice); // so that the first text isn't late; finding a voice takes seconds

    QString Problem() const;              // empty: there is none
    std::function<void()> ProblemChanged; // on the server's thread; set before anything is said

private:
    struct TTask {
        enum TKind { Speech, Silence, Preparation } Kind;
        int Channel;
        QString Text = {};
        TVoice Voice = {};
    };
    struct TChannel { // on the worker
        std::optional<TSpeechConnection> Connection;
        std::optional<TVoice> Voice; // none: not set yet
    };
    void Push(TTask task);
    void Work();
    void Do(const TTask& task);
    bool Connect(TChannel& channel);
    bool PutOn(TChannel& channel, const TVoice& voice);
    void SetProblem(const QString& text);

    mutable std::mutex lock; // guards what follows
    std::vector<TTask> tasks;
    bool isWorking = false;
    QString problem;

    // The worker's, of which there is one at a time.
    std::array<TChannel, channelCount> channels;
    std::chrono::steady_clock::time_point nextTry {};
};
