#include "plugins/speech/SpeechLibrary.h"

#include "core/texts/MessageTable.h"
#include "filterbase/CodecModule.h"

#include <QStandardPaths>

#include <csignal>
#include <mutex>
#include <sys/socket.h>
#include <sys/time.h>

namespace {

constexpr TMessage notInstalled { "SpeechNoLibraryMsg", "소리 내어 읽으려면 speech-dispatcher 패키지가 필요합니다." };

} // namespace

#if __has_include(<speech-dispatcher/libspeechd.h>)

namespace {

class TSpeechLibrary {
    struct TEntry {
        void* Address;
        template <class Function> operator Function*() const { return reinterpret_cast<Function*>(Address); }
    };
    TEntry Entry(const char* name)
    {
        void (*entry)() = nullptr;
        IsComplete &= library && library.Bind(entry, name);
        return { reinterpret_cast<void*>(entry) };
    }
    const TCodecModule library = LoadLibraryFromAppFolder("libspeechd.so.2");

public:
    static const TSpeechLibrary& Get() // bound by the first who asks
    {
        static const TSpeechLibrary bound;
        return bound;
    }

    bool IsComplete = true; // else none may be called
    decltype(&spd_open2) Open = Entry("spd_open2");
    decltype(&spd_close) Close = Entry("spd_close");
    decltype(&spd_say) Say = Entry("spd_say");
    decltype(&spd_cancel) Cancel = Entry("spd_cancel");
    decltype(&spd_set_synthesis_voice) SetVoice = Entry("spd_set_synthesis_voice");
    decltype(&spd_set_language) SetLanguage = Entry("spd_set_language");
    decltype(&spd_set_voice_rate) SetRate = Entry("spd_set_voice_rate");
    decltype(&spd_set_volume) SetVolume = Entry("spd_set_volume");
    decltype(&spd_list_synthesis_voices) ListVoices = Entry("spd_list_synthesis_voices");
    decltype(&free_spd_voices) FreeVoices = Entry("free_spd_voices");
};

} // namespace

void TSpeechConnection::TClose::operator()(SPDConnection* open) const { TSpeechLibrary::Get().Close(open); }

TSpeechConnection::TSpeechConnection(const char* name, QString& error)
{
    constexpr TMessage noServer { "SpeechNoServerMsg", "음성 서버(speech-dispatcher)를 시작할 수 없습니다." };
    constexpr int startsServer = 1;
    constexpr timeval longestAnswer { 15, 0 };

    const TSpeechLibrary& library = TSpeechLibrary::Get();
    if (!library.IsComplete) {
        error = notInstalled;
        return;
    }
    static std::mutex starting; // of two servers that start at once, one ends, and with it who asked for it
    const std::lock_guard hold(starting);
    char* why = nullptr;
    connection.reset(library.Open("vantorel", name, nullptr, SPD_MODE_SINGLE, nullptr, startsServer, &why));
    if (connection) // a server that never answers counts as gone
        setsockopt(connection->socket, SOL_SOCKET, SO_RCVTIMEO, &longestAnswer, sizeof longestAnswer);
    else
        error = QStandardPaths::findExecutable("speech-dispatcher").isEmpty() ? notInstalled : noServer;
    std::free(why);
}

bool TSpeechConnection::SetVoice(const QByteArray& name)
{
    return TSpeechLibrary::Get().SetVoice(connection.get(), name.constData()) == 0;
}

bool TSpeechConnection::SetLanguage(const QByteArray& language)
{
    return TSpeechLibrary::Get().SetLanguage(connection.get(), language.constData()) == 0;
}

bool TSpeechConnection::SetRate(int rate) { return TSpeechLibrary::Get().SetRate(connection.get(), rate) == 0; }

bool TSpeechConnection::SetVolume(int volume) { return TSpeechLibrary::Get().SetVolume(connection.get(), volume) == 0; }

bool TSpeechConnection::Say(const QString& text)
{
    return TSpeechLibrary::Get().Say(connection.get(), SPD_MESSAGE, text.toUtf8().constData()) >= 0;
}

bool TSpeechConnection::FallSilent() { return TSpeechLibrary::Get().Cancel(connection.get()) == 0; }

QStringList TSpeechConnection::Voices()
{
    const TSpeechLibrary& library = TSpeechLibrary::Get();
    SPDVoice** const voices = library.ListVoices(connection.get());
    QStringList names;
    for (SPDVoice** voice = voices; voice && *voice; voice++) {
        if (const QString name = QString::fromUtf8((*voice)->name); !name.contains(u'+'))
            names += name;
    }
    if (voices)
        library.FreeVoices(voices);
    return names;
}

#else // the library was missing when the player was built

void TSpeechConnection::TClose::operator()(SPDConnection*) const { }
TSpeechConnection::TSpeechConnection(const char*, QString& error) { error = notInstalled; }
bool TSpeechConnection::SetVoice(const QByteArray&) { return false; }
bool TSpeechConnection::SetLanguage(const QByteArray&) { return false; }
bool TSpeechConnection::SetRate(int) { return false; }
bool TSpeechConnection::SetVolume(int) { return false; }
bool TSpeechConnection::Say(const QString&) { return false; }
bool TSpeechConnection::FallSilent() { return false; }
QStringList TSpeechConnection::Voices() { return {}; }

#endif

// The library writes without asking for no signal.
void IgnoreBrokenPipes()
{
    sigset_t blocked;
    sigemptyset(&blocked);
    sigaddset(&blocked, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &blocked, nullptr);
}

QStringList ListSapiVoices()
{
    static std::mutex lock; // whoever comes second waits for the list of the first
    static QStringList known;
    const std::lock_guard hold(lock);
    if (known.isEmpty()) {
        IgnoreBrokenPipes();
        QString error;
        if (TSpeechConnection server("voices", error); server)
            known = server.Voices();
    }
    return known;
}
