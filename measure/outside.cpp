// measures outside: 1,000 questions for the position of a playing film, by another program on one connection, beside
// mpv's --input-ipc-server
#include "measure/Table.h"

#include "app/MainForm.h"
#include "app/start/Instance.h"
#include "app/start/Profile.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/OutsideDoor.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <cstddef>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

namespace {

// Times one question for the playing position over a Unix socket, first to the program's own
// window and then to mpv with the same film. main makes the film and opens the window in a
// temporary home, and a second thread plays the asking program, because the main thread has to run
// the event loop meanwhile. When that thread has its figure it closes the window, which ends the
// loop, and only then is mpv started. Both figures come from Milliseconds, and a failed connection
// or answer ends the program through qFatal.
constexpr int questions = 1000, rounds = 9;

int Connect(const QByteArray& name)
{
    sockaddr_un address { AF_UNIX, {} };
    std::copy(name.begin(), name.end(), address.sun_path);
    // Counts the bytes of the name without a closing zero: on Linux 2 for the family plus 20 for a
    // name of 20 bytes gives 22. The name has to be shorter than sun_path, and what it leaves
    // there is zero from the initialiser.
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + size_t(name.size()));
    // A thousand tries with 10 ms between them give the other side at least ten seconds to start
    // listening. Each try takes a new socket, as POSIX leaves the state of one whose connect
    // failed unspecified.
    for (int tries = 0; tries < 1000; tries++) {
        const int connection = socket(AF_UNIX, SOCK_STREAM, 0);
        if (connect(connection, reinterpret_cast<const sockaddr*>(&address), size) == 0)
            return connection;
        close(connection);
        usleep(10'000);
    }
    qFatal("nobody listens");
}

QByteArray Ask(int connection, const QByteArray& question)
{
    QByteArray answer;
    char buffer[4096];
    if (write(connection, question.constData(), size_t(question.size())) != question.size())
        qFatal("the connection is closed");
    // read may deliver a part of a line, so pieces are gathered until the text ends in a line
    // break.
    while (!answer.endsWith('\n')) {
        const ssize_t count = read(connection, buffer, sizeof buffer);
        if (count <= 0)
            qFatal("there was no answer");
        answer.append(buffer, count);
    }
    return answer;
}

// How long the quickest of several rounds took for one question. `isAnswer` says whether the film plays.
template <class IsAnswer> double Milliseconds(const QByteArray& socket, const QByteArray& question, IsAnswer isAnswer)
{
    const int connection = Connect(socket);
    while (!isAnswer(Ask(connection, question)))
        usleep(10'000);
    // The time of a round in ms, divided by its questions: a round of 50 ms makes 0.05 ms for
    // each. The minimum leaves out rounds that other work on the machine slowed down.
    double best = 1e9;
    for (int round = 0; round < rounds; round++) {
        QElapsedTimer clock;
        clock.start();
        for (int i = 0; i < questions; i++)
            Ask(connection, question);
        best = std::min(best, double(clock.nsecsElapsed()) / 1e6 / questions);
    }
    close(connection);
    return best;
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir folder;
    const QString film = folder.filePath("film.mkv"), mpvSocket = folder.filePath("mpv");
    // The environment has to be set before QApplication is made, which picks its platform from it.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("HOME", folder.path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
    qunsetenv("XDG_CONFIG_HOME");
    const QApplication application(argc, argv);
    if (QProcess::execute("ffmpeg", { "-v", "error", "-f", "lavfi", "-i", "testsrc2=s=640x360:d=300", film }) != 0)
        qFatal("ffmpeg can't make the film");

    SetFoldersForTests(ProgramFolder(), folder.path() + "/user");
    TSettingsStore settings(folder.path() + "/user/settings.ini");
    TTranslator translator(settings);
    const TProfile profile;
    const QString identity = "measure" + QString::number(getpid());
    TInstance instance(identity);
    TMainForm window(profile, settings, translator);
    instance.BecomeFirst();
    instance.Listen([](const TCommandLine&) {});
    instance.Answer = std::bind_front(&TOutsideDoor::Ask, window.Player().PlugIns->Door);
    TCommandLine line;
    line.Names = QStringList(film);
    window.Start(line);

    double ours = 0, peers = 0;
    std::jthread program([&] {
        const QByteArray name = folder.path().toUtf8() + "/vantorel-" + identity.toUtf8();
        // A DISPLAY of ":0" adds "-0" to the name, and an unset one adds nothing. toInt gives 0
        // for text that is no number, so such an answer means waiting on, just like position 0.
        ours = Milliseconds(name + qgetenv("DISPLAY").replace(':', '-'), "105 0\n",
            [](const QByteArray& answer) { return answer.toInt() > 0; });
        // Called from the second thread, this is queued for the thread of the window, the only one
        // that may touch widgets.
        QMetaObject::invokeMethod(&window, &QWidget::close);
    });
    QApplication::exec();
    program.join();

    QProcess mpv;
    mpv.start("mpv",
        { "--no-config", "--load-scripts=no", "--really-quiet", "--vo=null", "--ao=null",
            "--input-ipc-server=" + mpvSocket, film });
    peers = Milliseconds(mpvSocket.toUtf8(), "{\"command\":[\"get_property\",\"time-pos\"]}\n",
        [](const QByteArray& answer) { return answer.contains("success"); });
    mpv.terminate();
    mpv.waitForFinished();

    PrintHeading("ms", "mpv");
    PrintRow("the position asked for", ours, peers);
    TOpening::AllGone(10 * second);
}
