// A server that sends its film only to who logs in.
#include "SoundOf.h"

#include "sources/engines/RealMediaSource.h"

#include <QCoreApplication>

// Port 0 lets the system choose a free one. The server prints it, flushed at once, since the test
// waits for that line before it can build the address.
static const char* const server = R"(
import base64, http.server
class Answer(http.server.SimpleHTTPRequestHandler):
    def log_message(self, *args): pass
    def do_GET(self):
        if self.headers.get('Authorization') == 'Basic ' + base64.b64encode('me:p@ss/w%rd'.encode()).decode():
            return super().do_GET()
        self.send_response(401)
        self.send_header('WWW-Authenticate', 'Basic realm="films"')
        self.end_headers()
server = http.server.ThreadingHTTPServer(('127.0.0.1', 0), Answer)
print(server.server_port, flush=True)
server.serve_forever()
)";

TEST(RealMediaSource, AsksAPersonForTheLoginThatAServerWants)
{
    Media("film.rm", "-f lavfi -i sine=r=44100:d=1 -c:a real_144 -ar 8000 -ac 1");
    QProcess process;
    // The server hands out the files of the folder it is started in.
    process.setWorkingDirectory(Folder());
    process.start("python3", { "-c", server });
    ASSERT_TRUE(process.waitForReadyRead(20000));
    const QString address = "http://127.0.0.1:" + QString::fromLatin1(process.readLine().trimmed()) + "/film.rm";

    using TLogin = TRealMediaSource::TLogin;
    // Loads the film with the given answers, one for each time the prompt is called. Load runs on
    // a worker while this thread keeps handling events, so that work posted to it is not stuck
    // behind the load.
    const auto load = [&](std::deque<std::optional<TLogin>> answers) {
        TRealMediaSource::Prompt = [&](std::stop_token, auto then) {
            then(answers.front());
            answers.pop_front();
        };
        TRealMediaSource source({});
        std::atomic<bool> isOver { false };
        Result result = E_FAIL;
        std::jthread worker([&] {
            // Stored before isOver is set, and read after the join.
            result = source.Load(address);
            isOver = true;
        });
        while (!isOver)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        worker.join();
        // An answer left over would mean that a question was not asked: a wrong password must lead
        // to a second one.
        EXPECT_TRUE(answers.empty());
        EXPECT_EQ(source.FileName(), address); // nobody else learns the password
        return result;
    };
    EXPECT_EQ(load({ TLogin { "me", "wrong" }, TLogin { "me", "p@ss/w%rd" } }), S_OK);
    EXPECT_EQ(load({ std::nullopt }), E_LOGIN_CANCELLED);
    // The last prompt refers to the answers of a call that has returned, so it must not stay.
    TRealMediaSource::Prompt = {};
    process.kill();
    process.waitForFinished();
}
