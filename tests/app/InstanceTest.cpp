#include "app/start/Instance.h"
#include "tests/FreshMachine.h"

#include <QProcess>

#include <sys/wait.h>
#include <unistd.h>

namespace {

TCommandLine Asking(const char* file)
{
    TCommandLine line;
    line.Names = QStringList(file);
    line.Start = 5 * second;
    return line;
}

QString Identity(const char* test) { return QString("%1 %2").arg(test).arg(getpid()); }

// A second start: another process, whose exit code says whether it was relieved of its work.
pid_t StartAnother(const QString& identity, const TCommandLine& line)
{
    const pid_t child = fork();
    if (child == 0)
        _exit(TInstance(identity).SendCommandLineToInstance(line) ? 1 : 0);
    return child;
}

int ResultOf(pid_t child)
{
    int status = -1;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status);
}

} // namespace

TEST(Instance, LaterStartsHandOverWhatTheyWereAskedFor)
{
    const QString identity = Identity("hand over");
    TInstance first(identity);
    ASSERT_FALSE(first.SendCommandLineToInstance({}));
    ASSERT_TRUE(first.IsFirst());

    // They may come before the first one listens.
    const pid_t early = StartAnother(identity, Asking("/a.mkv"));
    std::vector<TCommandLine> asked;
    first.Listen([&](const TCommandLine& line) { asked.push_back(line); });
    EXPECT_TRUE(Until([&] { return asked.size() == 1; }));
    EXPECT_EQ(ResultOf(early), 1);
    const pid_t idle = StartAnother(identity, {});
    EXPECT_TRUE(Until([&] { return asked.size() == 2; }));
    EXPECT_EQ(ResultOf(idle), 1);

    EXPECT_EQ(asked, std::vector<TCommandLine>({ Asking("/a.mkv"), {} }));
    first.Resign();
    TInstance next(identity);
    EXPECT_FALSE(next.SendCommandLineToInstance({}));
    EXPECT_TRUE(next.IsFirst());
}

TEST(Instance, OneThatEndsIsSucceededByWhoAskedItLast)
{
    const QString identity = Identity("ending");
    int isThere[2];
    ASSERT_EQ(pipe(isThere), 0);
    const pid_t ending = fork();
    if (ending == 0) {
        TInstance first(identity);
        const char answer = first.BecomeFirst();
        (void)!write(isThere[1], &answer, 1);
        usleep(50'000); // it is asked, and reads nothing any more
        first.Resign();
        _exit(answer);
    }
    char answer = 0;
    ASSERT_EQ(read(isThere[0], &answer, 1), 1);
    TInstance next(identity);
    EXPECT_FALSE(next.SendCommandLineToInstance(Asking("/a.mkv")));
    EXPECT_TRUE(next.IsFirst());
    EXPECT_EQ(ResultOf(ending), 1);
    close(isThere[0]);
    close(isThere[1]);
}

TEST(Instance, AWindowThatIsLeftHearsLaterStarts)
{
    const QString identity = Identity("left");
    TInstance first(identity), second(identity);
    ASSERT_TRUE(first.BecomeFirst());
    std::vector<TCommandLine> asked;
    second.Listen([&](const TCommandLine& line) { asked.push_back(line); });
    first.Resign();
    ASSERT_TRUE(Until([&] { return second.IsFirst(); }, 5000));
    const pid_t later = StartAnother(identity, Asking("/a.mkv"));
    EXPECT_TRUE(Until([&] { return asked.size() == 1; }));
    EXPECT_EQ(ResultOf(later), 1);
}

TEST(Instance, OneThatWasKilledMakesWay)
{
    const QString identity = Identity("killed");
    const pid_t killed = fork();
    if (killed == 0) {
        TInstance first(identity);
        _exit(first.BecomeFirst());
    }
    ASSERT_EQ(ResultOf(killed), 1);
    TInstance next(identity);
    EXPECT_FALSE(next.SendCommandLineToInstance({}));
    EXPECT_TRUE(next.IsFirst());
}

TEST(Instance, AScreenMayBeNamedInFull)
{
    const QString identity = Identity("screen");
    const QByteArray before = qgetenv("DISPLAY");
    qputenv("DISPLAY", "a.host:7");
    TInstance first(identity);
    qputenv("DISPLAY", "a.host:7.0");
    TInstance same(identity);
    qputenv("DISPLAY", "a.host:8");
    TInstance other(identity);
    qputenv("DISPLAY", before);

    EXPECT_TRUE(first.BecomeFirst());
    EXPECT_FALSE(same.BecomeFirst());
    EXPECT_TRUE(other.BecomeFirst());
}

TEST(Instance, OtherProgramsGetALineForALine)
{
    const QString identity = "answers" + QString::number(getpid());
    TInstance first(identity);
    ASSERT_TRUE(first.BecomeFirst());
    first.Answer = [](const QByteArray& line, const TInstance::TReply& reply) { reply('(' + line + ")\n"); };
    first.Listen([](const TCommandLine&) { ADD_FAILURE() << "it is no command line"; });

    // Lines come in pieces, or thousands before the first answer is read, and the last one without its end. Garbage
    // beside them harms nobody, and older programs write zeros.
    QProcess other;
    other.start("python3",
        { "-c", R"(
import os, socket, sys, time
def connect():
    player = socket.socket(socket.AF_UNIX)
    screen = os.getenv("DISPLAY", "").replace(":", "-")
    player.connect(f"{os.environ['XDG_RUNTIME_DIR']}/vantorel-{sys.argv[1]}{screen}")
    return player
connect().sendall(b"\xff\xfe GET /" + os.urandom(100000).replace(b"\0", b""))
player = connect()
for piece in b"PlayStopCmd\n10", b"5\r\n7x\n100 /a b.mkv":
    player.sendall(piece)
    time.sleep(0.1)
player.shutdown(socket.SHUT_WR)
print(player.makefile().read(), end="")
player = connect()
player.sendall(b"1\n" * 5000)
player.shutdown(socket.SHUT_WR)
time.sleep(0.1)
print(len(player.makefile().readlines()))
player = connect()
player.sendall(b"22000\0Play\0-2\0\0")
print(player.makefile().read(), end=""))",
            identity });
    EXPECT_TRUE(Until([&] { return other.state() == QProcess::NotRunning; }));
    EXPECT_EQ(other.readAll(), "(PlayStopCmd) \n(105) \n(7x) \n(100 /a b.mkv) \n5000\nT(22000 Play -2)\n");
}

TEST(Instance, AnAnswerThatTakesLongHoldsUpOnlyWhoAsked)
{
    const QString identity = "waits" + QString::number(getpid());
    TInstance first(identity);
    ASSERT_TRUE(first.BecomeFirst());
    QByteArrayList asked;
    TInstance::TReply late;
    first.Answer = [&](const QByteArray& line, const TInstance::TReply& reply) {
        asked += line;
        if (line == "open")
            late = reply;
        else
            reply(line);
    };
    first.Listen([](const TCommandLine&) {});
    QProcess other;
    other.start("python3",
        { "-c", R"(
import os, socket, sys
def connect():
    player = socket.socket(socket.AF_UNIX)
    screen = os.getenv("DISPLAY", "").replace(":", "-")
    player.connect(f"{os.environ['XDG_RUNTIME_DIR']}/vantorel-{sys.argv[1]}{screen}")
    return player
slow, quick = connect(), connect()
slow.sendall(b"1\nopen\n2\nopen\n3\n")
print(slow.recv(9), flush=True)
quick.sendall(b"0\n")
print(quick.recv(9), flush=True)
print(slow.makefile().read()))",
            identity });
    QByteArray said;
    const auto says = [&](const QByteArray& text) {
        return Until([&] { return (said += other.readAll()).contains(text); });
    };
    EXPECT_TRUE(says("b'1\\n'\nb'0\\n'\n")) << said.data();
    EXPECT_EQ(asked, QByteArrayList({ "1", "open", "0" }));
    std::exchange(late, {})("done");
    EXPECT_TRUE(Until([&] { return late != nullptr; }));
    first.Resign();
    EXPECT_TRUE(says("done\n2\nerror: ")) << said.data();
    late("too late");
    other.waitForFinished();
}

TEST(Instance, OneThatStartsSlowlyIsWaitedFor)
{
    const QString identity = Identity("slow");
    TInstance first(identity);
    ASSERT_FALSE(first.SendCommandLineToInstance({}));
    const pid_t impatient = StartAnother(identity, Asking("/a.mkv"));
    EXPECT_FALSE(Until([&] { return waitpid(impatient, nullptr, WNOHANG) != 0; }, 1500));

    int asked = 0;
    first.Listen([&](const TCommandLine&) { asked++; });
    EXPECT_TRUE(Until([&] { return asked == 1; }));
    EXPECT_EQ(ResultOf(impatient), 1);
}

TEST(Instance, AHungOneIsLeftAloneAndDropsTheRequest)
{
    const QString identity = Identity("hung");
    TInstance first(identity);
    ASSERT_FALSE(first.SendCommandLineToInstance({}));
    int asked = 0;
    first.Listen([&](const TCommandLine&) { asked++; });

    QElapsedTimer timer;
    timer.start();
    EXPECT_EQ(ResultOf(StartAnother(identity, Asking("/a.mkv"))), 0); // nobody answers meanwhile
    EXPECT_GE(timer.elapsed(), 900);
    EXPECT_LT(timer.elapsed(), 30'000);
    EXPECT_FALSE(Until([&] { return asked > 0; }, 200));

    const pid_t later = StartAnother(identity, {});
    EXPECT_TRUE(Until([&] { return asked == 1; }));
    EXPECT_EQ(ResultOf(later), 1);
}
