#include "plugins/speech/SpeechServer.h"

#include "platform/threads/Background.h"

#include <algorithm>

void TSpeechServer::Say(int channel, const QString& text, const TVoice& voice)
{
    Push({ TTask::Speech, channel, text, voice });
}

void TSpeechServer::FallSilent(int channel) { Push({ TTask::Silence, channel }); }

void TSpeechServer::Prepare(int channel, const TVoice& voice)
{
    Push({ .Kind = TTask::Preparation, .Channel = channel, .Voice = voice });
}

QString TSpeechServer::Problem() const
{
    const std::lock_guard hold(lock);
    return problem;
}

void TSpeechServer::Push(TTask task)
{
    const std::lock_guard hold(lock);
    if (task.Kind == TTask::Silence)
        std::erase_if(tasks, [&](const TTask& each) { return each.Channel == task.Channel; });
    tasks.push_back(std::move(task));
    if (!std::exchange(isWorking, true))
        RunInBackground([self = shared_from_this()] { self->Work(); });
}

// ---- on the worker ----------------------------------------------------------------------------------

void TSpeechServer::Work()
{
    IgnoreBrokenPipes();
    for (;;) {
        std::unique_lock hold(lock);
        if (tasks.empty()) {
            isWorking = false;
            return;
        }
        const TTask task = std::move(tasks.front());
        tasks.erase(tasks.begin());
        hold.unlock();
        Do(task);
    }
}

// A server that was started anew meanwhile is found again.
void TSpeechServer::Do(const TTask& task)
{
    TChannel& channel = channels.at(size_t(task.Channel));
    if (task.Kind == TTask::Silence) {
        if (channel.Connection && !channel.Connection->FallSilent())
            channel = {};
        return;
    }
    for (int attempt = 0; attempt < 2; attempt++) {
        if (!Connect(channel))
            return;
        const auto use = [&](TSpeechConnection& server) {
            return task.Kind == TTask::Speech ? server.Say(task.Text) : server.FallSilent();
        };
        if (PutOn(channel, task.Voice) && use(*channel.Connection))
            return SetProblem({});
        channel = {};
    }
}

// Starting a server that isn't there takes a while, so it isn't tried for every line.
bool TSpeechServer::Connect(TChannel& channel)
{
    constexpr auto pause = std::chrono::seconds(10);
    constexpr const char* names[channelCount] = { "subtitles-1", "subtitles-2", "subtitles-3", "messages" };
    if (channel.Connection)
        return true;
    const auto now = std::chrono::steady_clock::now();
    if (now < nextTry)
        return false;
    QString error;
    channel.Connection.emplace(names[&channel - channels.data()], error);
    if (*channel.Connection)
        return true;
    channel = {};
    nextTry = now + pause;
    SetProblem(error);
    return false;
}

// A connection never gives up a voice for the server's own, so that takes a new one.
bool TSpeechServer::PutOn(TChannel& channel, const TVoice& voice)
{
    if (channel.Voice == voice)
        return true;
    if (channel.Voice && channel.Voice->Index != voice.Index) {
        channel = {};
        if (!Connect(channel))
            return false;
    }
    TSpeechConnection& server = *channel.Connection;
    const QString name = voice.Index > 0 ? ListSapiVoices().value(voice.Index - 1) : QString();
    const bool isOn = (name.isEmpty() ? server.SetLanguage(voice.Language) : server.SetVoice(name.toUtf8()))
        && server.SetRate(voice.Rate) && server.SetVolume(voice.Volume);
    if (isOn)
        channel.Voice = voice;
    return isOn;
}

void TSpeechServer::SetProblem(const QString& text)
{
    {
        const std::lock_guard hold(lock);
        if (std::exchange(problem, text) == text)
            return;
    }
    if (ProblemChanged)
        ProblemChanged();
}
