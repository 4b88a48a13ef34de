#include "app/start/Instance.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

// A start hands over its arguments, each with a zero behind it, and a further zero; the answer is one byte. Who gives
// up shuts his socket down for answers first, so either both sides know that the request was taken, or neither does.
//
// Other programs write lines that begin with a word, "PlayStopCmd" or "100 /a.mkv". Or they ask one thing as a start
// would, "22000\0PlayStopCmd\0\0", and get their answer behind that byte.

using namespace std::chrono;

namespace {

constexpr auto patience = 1s, longestStart = 15s; // from a slow disk
constexpr auto succeedsWithin = 2s;
constexpr qsizetype longestRequest = 16 << 20, longestLine = 1 << 20;
constexpr size_t mostCallers = 64;
constexpr char taken = 'T';
constexpr TMessage playerHasEnded { "PlayerHasEndedMsg", "플레이어가 종료되었습니다." };

// https://man7.org/linux/man-pages/man7/unix.7.html
struct TAddress {
    explicit TAddress(const QByteArray& name)
    {
        if (name.size() >= qsizetype(sizeof address.sun_path))
            return; // nobody can be there
        std::ranges::copy(name, address.sun_path);
        length = sizeof address;
    }
    const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&address); }

    sockaddr_un address { AF_UNIX, {} };
    socklen_t length = 0;
};

// Only the user's own programs see it, and none of those that he keeps in a sandbox.
QByteArray SocketFolder()
{
    const QByteArray user = QByteArray::number(geteuid()), own = "/tmp/vantorel-" + user;
    for (const QByteArray& folder : { qgetenv("XDG_RUNTIME_DIR"), "/run/user/" + user, own }) {
        if (folder == own)
            mkdir(own.constData(), S_IRWXU); // somebody else may have made it before
        struct stat found { };
        const int links = folder == own ? AT_SYMLINK_NOFOLLOW : 0;
        if (fstatat(AT_FDCWD, folder.constData(), &found, links) != 0 || found.st_uid != geteuid())
            continue;
        // A job of cron isn't told. The libraries for sound and for the desktop's bus look there, too. A whole desktop
        // that isn't told has its sound server elsewhere.
        if (qEnvironmentVariableIsEmpty("XDG_RUNTIME_DIR") && access((folder + "/pulse/native").constData(), F_OK) == 0)
            qputenv("XDG_RUNTIME_DIR", folder);
        return folder;
    }
    return {};
}

// Without its last part: what a desktop's panel starts on ":0.0", its file manager starts on ":0".
QByteArray ScreenName()
{
    const QByteArray name = qgetenv("DISPLAY");
    const qsizetype number = name.lastIndexOf(':') + 1;
    const qsizetype end = name.indexOf('.', number);
    return end < 0 ? name : name.first(end);
}

int MakeSocket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); }

bool IsSameUser(int connection)
{
    ucred peer {};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

bool WaitFor(int connection, short what, steady_clock::time_point end)
{
    for (;;) {
        const auto left = ceil<milliseconds>(end - steady_clock::now()).count();
        pollfd wanted { connection, what, 0 };
        const int ready = poll(&wanted, 1, int(std::max<int64_t>(left, 0)));
        if (ready >= 0 || errno != EINTR)
            return ready > 0;
    }
}

bool SendAll(int connection, QByteArrayView bytes, steady_clock::time_point end)
{
    while (!bytes.isEmpty()) {
        const ssize_t sent = send(connection, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
        if (sent > 0)
            bytes = bytes.sliced(sent);
        else if (errno == EAGAIN ? !WaitFor(connection, POLLOUT, end) : errno != EINTR)
            return false;
    }
    return true;
}

bool WasTaken(int connection, steady_clock::time_point end)
{
    (void)WaitFor(connection, POLLIN, end);
    shutdown(connection, SHUT_RD); // an answer that came before can still be read, a later one can't be given
    char answer = 0;
    return recv(connection, &answer, 1, MSG_DONTWAIT) == 1 && answer == taken;
}

QByteArray UpTo(char end, const QByteArray& text)
{
    const qsizetype at = text.indexOf(end);
    return at < 0 ? text : text.first(at);
}

// A start's arguments begin with a path, an address or a switch.
bool IsMessage(const QByteArray& request)
{
    const auto end = std::ranges::find_if_not(request, [](char each) { return std::isalnum(uint8_t(each)); });
    return end != request.begin()
        && (std::isdigit(uint8_t(request[0])) || end == request.end() || uint8_t(*end) <= ' ');
}

} // namespace

TInstance::TInstance(const QString& identity)
    : address(SocketFolder() + "/vantorel-"
        + QByteArray(NativeName(identity) + ScreenName()).replace(':', '-').replace('/', '-'))
{
}

TInstance::~TInstance() { Resign(); }

void TInstance::Resign()
{
    arrivals.reset();
    succession.reset();
    callers.clear();
    Answer = {}; // what it keeps alive may not outlive the window
    if (!IsFirst())
        return;
    unlink(address.constData());
    close(std::exchange(listener, -1));
    close(std::exchange(lock, -1));
}

// The first one has the lock for as long as it lives. What a killed one has left behind makes way.
bool TInstance::BecomeFirst()
{
    const TAddress name(address);
    const int held = open((address + ".lock").constData(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (held >= 0 && flock(held, LOCK_EX | LOCK_NB) == 0 && ftruncate(held, 0) == 0) {
        unlink(address.constData());
        const int made = MakeSocket();
        if (made >= 0 && bind(made, name.Get(), name.length) == 0 && listen(made, SOMAXCONN) == 0) {
            listener = made;
            lock = held;
            return true;
        }
        close(made);
    }
    close(held);
    return false;
}

// The first one marks its lock as soon as it listens.
bool TInstance::IsOtherStarting() const
{
    struct stat found { };
    return stat((address + ".lock").constData(), &found) == 0 && found.st_size == 0;
}

bool TInstance::SendCommandLineToInstance(const TCommandLine& line)
{
    const auto latest = steady_clock::now() + longestStart;
    auto end = steady_clock::now() + patience;
    const TAddress name(address);
    QByteArray request;
    for (const QByteArray& argument : line.Arguments())
        request += argument + '\0';
    request += '\0';

    while (steady_clock::now() < end) {
        const int connection = MakeSocket();
        if (connection < 0)
            return false;
        if (connect(connection, name.Get(), name.length) == 0) {
            const bool isOwn = IsSameUser(connection);
            const bool isSent = isOwn && SendAll(connection, request, end);
            while (isSent && IsOtherStarting() && steady_clock::now() < latest
                && !WaitFor(connection, POLLIN, steady_clock::now() + 100ms))
                end = steady_clock::now() + patience;
            const bool isDone = isSent && WasTaken(connection, end);
            close(connection);
            if (isDone || !isOwn)
                return isDone;
            continue; // one that ends drops what it hasn't read: another one takes its place, or this one does
        }
        close(connection);
        // When several start together, one is the first, and the others find it on their next try.
        if ((errno == ENOENT || errno == ECONNREFUSED) && BecomeFirst())
            return false;
        if (errno != EAGAIN && errno != EINTR) // EAGAIN: also when another one is about to be the first
            return false;
        usleep(5000);
    }
    return false;
}

// ---- the first one --------------------------------------------------------------------------------

class TInstance::TCaller {
public:
    TCaller(TInstance& instance, int connection)
        : instance(instance)
        , connection(connection)
        , news(connection, QSocketNotifier::Read)
        , room(connection, QSocketNotifier::Write)
    {
        room.setEnabled(false);
        QObject::connect(&news, &QSocketNotifier::activated, [this] { Read(); });
        QObject::connect(&room, &QSocketNotifier::activated, [this] { SendAnswers(); });
    }
    ~TCaller()
    {
        if (isWaiting) {
            TakeAnswer("error: " + playerHasEnded.Text().toUtf8());
            (void)SendAll(connection, answers, steady_clock::now());
        }
        close(connection);
    }

    bool IsBusy() const { return isBusy; } // then it can't leave

    // The notifiers that call this can't be destroyed under their own feet.
    void Leave()
    {
        news.setEnabled(false);
        room.setEnabled(false);
        Post(qApp, [caller = this, &callers = instance.callers, alive = std::weak_ptr(life)] {
            if (!alive.expired())
                std::erase_if(callers, [&](const auto& each) { return each.get() == caller; });
        });
    }

private:
    void Read()
    {
        char buffer[4096]; // so much is answered before the interface does something else
        const ssize_t count = recv(connection, buffer, sizeof buffer, 0);
        if (count < 0 && (errno == EAGAIN || errno == EINTR))
            return;
        request.append(buffer, std::max<ssize_t>(count, 0));
        isOver = count <= 0;

        const bool isMessage = IsMessage(request);
        asksInLines |= isMessage && !request.contains('\0') && (isOver || request.contains('\n'));
        if (asksInLines) {
            request.size() > longestLine ? Leave() : AnswerLines();
            return;
        }
        const bool isWhole = request == QByteArray(1, 0) || request.endsWith(QByteArray(2, 0));
        if (isWhole && isMessage && SayTaken())
            return AnswerOne();
        if (isWhole && !isMessage && SayTaken()) // the names in a command line are absolute
            Work([&] { instance.obey(TCommandLine::Parse(Arguments(), "/")); });
        if (isWhole || isOver || request.size() > (isMessage ? longestLine : longestRequest))
            Leave();
    }

    // A request may open a window and take a while; nothing else is read meanwhile.
    template <class Task> void Work(Task task)
    {
        news.setEnabled(false);
        isBusy = true;
        task();
        isBusy = false;
    }

    // False: whoever asked has given up, and does it himself.
    bool SayTaken() { return send(connection, &taken, 1, MSG_NOSIGNAL) == 1; }

    QList<QByteArray> Arguments() const
    {
        QList<QByteArray> arguments = request.split('\0');
        arguments.resize(std::max<qsizetype>(arguments.size() - 2, 0));
        return arguments;
    }

    void AnswerOne()
    {
        const QByteArray question = Arguments().join(' ');
        request.clear();
        isOver = true;
        Ask(question);
        AnswerLines();
    }

    // The last may lack its end.
    void AnswerLines()
    {
        while (!isWaiting && (request.contains('\n') || (isOver && !request.isEmpty()))) {
            const QByteArray line = UpTo('\n', request);
            request.remove(0, line.size() + 1);
            Ask(UpTo('\r', line));
        }
        SendAnswers();
    }

    void Ask(const QByteArray& question)
    {
        isWaiting = true;
        const auto reply = [this, alive = std::weak_ptr(life)](const QByteArray& answer) {
            if (alive.expired())
                return;
            TakeAnswer(answer);
            if (!isBusy) // it came later
                AnswerLines();
        };
        Work([&] { instance.Answer ? instance.Answer(question, reply) : reply("0"); });
    }

    void TakeAnswer(const QByteArray& answer)
    {
        answers += asksInLines ? QByteArray(answer).replace('\n', ' ') + '\n' : answer;
        isWaiting = false;
    }

    // Who doesn't read his answers isn't heard any more until he does.
    void SendAnswers()
    {
        ssize_t sent = 0;
        while (!answers.isEmpty() && (sent >= 0 || errno == EINTR)) {
            sent = send(connection, answers.constData(), size_t(answers.size()), MSG_NOSIGNAL);
            answers.remove(0, std::max<ssize_t>(sent, 0));
        }
        const bool isFull = !answers.isEmpty() && errno == EAGAIN;
        room.setEnabled(isFull);
        news.setEnabled(!isFull && !isWaiting);
        if (!isFull && !isWaiting && (isOver || !answers.isEmpty()))
            Leave();
    }

    TInstance& instance;
    const int connection;
    QSocketNotifier news, room;
    QByteArray request, answers;
    bool asksInLines = false, isWaiting = false, isBusy = false, isOver = false;
    std::shared_ptr<int> life = std::make_shared<int>();
};

void TInstance::Listen(std::function<void(const TCommandLine&)> newObey)
{
    obey = std::move(newObey);
    if (IsFirst())
        return AwaitCallers();
    succession = std::make_unique<QTimer>();
    succession->callOnTimeout([this] {
        if (!BecomeFirst())
            return;
        succession->stop();
        AwaitCallers();
    });
    succession->start(succeedsWithin);
}

void TInstance::AwaitCallers()
{
    posix_fallocate(lock, 0, 1); // see `IsOtherStarting`
    arrivals = std::make_unique<QSocketNotifier>(listener, QSocketNotifier::Read);
    QObject::connect(arrivals.get(), &QSocketNotifier::activated, [this] { Accept(); });
}

void TInstance::Accept()
{
    const int connection = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (connection < 0)
        return;
    if (!IsSameUser(connection)) {
        close(connection);
        return;
    }
    const auto oldest = std::ranges::find_if(callers, [](const auto& each) { return !each->IsBusy(); });
    if (callers.size() >= mostCallers && oldest != callers.end())
        (*oldest)->Leave();
    callers.push_back(std::make_unique<TCaller>(*this, connection));
}
