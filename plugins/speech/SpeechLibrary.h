// The machine's speech server, through its own library. That is bound when somebody wants to hear something; without it
// only speech is missing. Every call here may take seconds: it is a worker's.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <memory>

#if __has_include(<speech-dispatcher/libspeechd.h>)
#include <speech-dispatcher/libspeechd.h>
#else
struct SPDConnection;
#endif

// Said once by every thread that uses connections: a server that ends must not end the program.
void IgnoreBrokenPipes();

class TSpeechConnection {
public:
    // Starts the server when it doesn't run. Not open: `error` says why.
    TSpeechConnection(const char* name, QString& error);
    explicit operator bool() const { return connection != nullptr; }

    // Each is false when the server is gone.
    bool SetVoice(const QByteArray& name);        // by the server's own names
    bool SetLanguage(const QByteArray& language); // "en": the server chooses a voice for it
    bool SetRate(int rate);                       // like the volume from -100 to 100
    bool SetVolume(int volume);
    bool Say(const QString& text); // after what is being said already
    bool FallSilent();             // and forget what waits

    // Without the hundred variants that a synthesiser may have of each.
    QStringList Voices();

private:
    struct TClose {
        void operator()(SPDConnection* open) const;
    };
    std::unique_ptr<SPDConnection, TClose> connection;
};

// The voices of this machine, in the server's order. Empty when there is no server. The first list takes seconds.
QStringList ListSapiVoices();
