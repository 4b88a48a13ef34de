// measures sources: music, a broken AVI, a web film and a station through the player's own sources, beside the
// machine's
#include "measure/OwnAndMachine.h"
#include "measure/Table.h"

#include "engine/GraphSetup.h"
#include "engine/builder/OwnFilters.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/MachineFilters.h"
#include "platform/text/FileName.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <random>

namespace {

// Times how soon music and films give their first sound or picture and how long a seek takes, with
// the program's own sources and with the machine's. The program works in two ways: given a name
// and a word it runs MeasureOnce, which builds one graph and prints two numbers. Without them main
// makes the files with ffmpeg, serves them from a small Python web server and calls Compare for
// each, which prints the rows.
constexpr int seeks = 20, rounds = 9;
// Has to agree with the d=600 that main gives ffmpeg, as the places for seeking are drawn from it.
constexpr Time length = 600 * second;
constexpr Time patience = 60 * second; // the machine's splitter may walk through the whole film for a seek

constexpr Guid ownSources[] = { CLSID_MP3Source, CLSID_FlacSource, CLSID_AVIMediaSource, CLSID_AviParser,
    CLSID_URLFileReader, CLSID_ShoutcastSource };

// "/station" sends music as fast as it plays, after a burst of two seconds; all else are files, from any place in them.
constexpr const char* server = R"(
import http.server, os, re, time
class Answer(http.server.SimpleHTTPRequestHandler):
    protocol_version = 'HTTP/1.1'
    def log_message(self, *args): pass
    def do_GET(self):
        isStation = self.path == '/station'
        data = open('music.mp3' if isStation else '.' + self.path, 'rb').read()
        if isStation:
            self.send_response(200)
            for line in (('Content-Type', 'audio/mpeg'), ('icy-br', '128'), ('icy-name', 'Music')):
                self.send_header(*line)
            self.send_header('Connection', 'close')
            self.end_headers()
            second = 16000
            self.wfile.write(data[:2 * second])
            for at in range(2 * second, len(data), second // 10):
                time.sleep(0.1)
                self.wfile.write(data[at:at + second // 10])
            return
        asked = re.findall('bytes=([0-9]+)-([0-9]*)', self.headers.get('Range', ''))
        start, end = (int(asked[0][0]), int(asked[0][1] or len(data) - 1)) if asked else (0, len(data) - 1)
        end = min(end, len(data) - 1)
        self.send_response(206 if asked else 200)
        self.send_header('Content-Type', 'video/mp4')
        self.send_header('Accept-Ranges', 'bytes')
        self.send_header('Content-Range', 'bytes %d-%d/%d' % (start, end, len(data)))
        self.send_header('Content-Length', str(end + 1 - start))
        self.end_headers()
        try: self.wfile.write(data[start:end + 1])
        except OSError: self.close_connection = True
server = http.server.ThreadingHTTPServer(('127.0.0.1', 0), Answer)
print(server.server_port, flush=True)
server.serve_forever()
)";

int MeasureOnce(const QString& name, bool isOwn)
{
    RegisterMachineFilters();
    RegisterOwnFilters();
    // For the own sources the span is empty and nothing changes. Otherwise each of them is
    // registered once more with an empty second argument, which has to come after
    // RegisterOwnFilters to replace what that has set.
    for (const Guid& source : isOwn ? std::span<const Guid>() : std::span<const Guid>(ownSources))
        RegisterBuiltInFilter(source, {});
    const QTemporaryDir folder;
    TSettingsStore settings(folder.filePath("settings.ini"));
    FilterGraph graph;
    (void)graph.Add(std::make_shared<TSink>(MEDIATYPE_Video), "Pictures");
    (void)graph.Add(std::make_shared<TSink>(MEDIATYPE_Audio), "Sound");

    QElapsedTimer clock;
    clock.start();
    TGraphTask task { name, {}, { &settings } };
    // Only a web address needs examining; a file goes by its name alone. The server is handed on
    // to the context of the task as well.
    if (IsWebAddress(name)) {
        task.Address = ExamineAddress(name, ExtensionOfFile(name).toUpper());
        task.Context.Server = task.Address.Server;
    }
    // The clock covers building the graph, pausing it and waiting until it has settled, so `first`
    // includes the opening of the file or address.
    if (Failed(SetUpGraph(graph, task).Outcome) || Failed(graph.Pause()) || !graph.Settle(patience))
        return 1;
    const double first = Since(clock);

    // The fixed seed sends both kinds of sources to the same places. They lie within the first
    // nine tenths, up to 540 s, and so inside the broken AVI too, which keeps 95 percent of its
    // bytes.
    std::mt19937 random(1);
    clock.start();
    // A station without a duration skips the loop. Each seek has to settle before the next, so the
    // time divided by 20 is that of one complete seek.
    for (int i = 0; i < seeks && graph.Duration() > 0; i++) {
        (void)graph.Seek(std::uniform_int_distribution<Time>(0, length * 9 / 10)(random));
        if (!graph.Settle(patience))
            return 1;
    }
    std::printf("%f %f", first, Since(clock) / seeks);
    return 0;
}

bool Compare(const char* what, const QString& name, bool isStation = false)
{
    const auto figures = MeasureBoth(name, rounds);
    const char* const rows[] = { "first sound or picture, ms", "seek, ms" };
    // A station can't be searched, so its second number gets no row. Without figures nothing is
    // printed, and the result tells main to stop.
    for (size_t row = 0; row < (isStation ? 1 : 2) && row < figures.size(); row++)
        PrintRow((std::string(what) + ": " + rows[row]).c_str(), figures[row].Own, figures[row].Machine);
    return !figures.empty();
}

} // namespace

int main(int count, char** arguments)
{
    const QCoreApplication application(count, arguments);
    // Three arguments, the program's own name included, ask for a single measurement, before any
    // files are made.
    if (count == 3)
        return MeasureOnce(arguments[1], QByteArray(arguments[2]) == "own");

    const QTemporaryDir folder;
    const auto make = [&](const QString& what) {
        QProcess ffmpeg;
        ffmpeg.setWorkingDirectory(folder.path());
        // Splits at each space, so no single argument may contain one. The wait of -1 has no time
        // limit, as encoding ten minutes can take longer than Qt's usual 30 seconds.
        ffmpeg.start("ffmpeg", ("-v error -y " + what).split(' '));
        return ffmpeg.waitForFinished(-1) && ffmpeg.exitCode() == 0;
    };
    const QString noise = "-f lavfi -i anoisesrc=r=44100:a=0.3:d=600 ";
    // 128k bits make 16,000 bytes a second, the figure by which the server paces the station, so
    // the two have to change together.
    if (!make(noise + "-ac 2 -b:a 128k music.mp3") || !make(noise + "-ac 2 music.flac")
        || !make("-f lavfi -i testsrc=s=320x180:r=25:d=600 " + noise
            + "-map 0 -map 1 -c:v mpeg4 -g 50 -c:a mp3 -b:a 64k whole.avi -map 0 -map 1 -c:v libx264 -preset ultrafast "
              "-g 50 -c:a aac -movflags faststart film.mp4"))
        return 1;
    // Cut short, so its index is gone.
    if (!QFile::copy(folder.filePath("whole.avi"), folder.filePath("broken.avi"))
        || !QFile::resize(folder.filePath("broken.avi"), QFile(folder.filePath("whole.avi")).size() * 95 / 100))
        return 1;

    QProcess web;
    // The server opens files by relative names, so it has to run in the folder where they were
    // made.
    web.setWorkingDirectory(folder.path());
    web.start("python3", { "-c", server });
    // The server asks for port 0, lets the system choose a free one and prints it as its first
    // line. That line also tells that it is ready.
    if (!web.waitForReadyRead(20'000))
        return 1;
    const QString host = "http://127.0.0.1:" + QString::fromLatin1(web.readLine().trimmed());
    PrintHeading("ten minutes", "machine's");
    // The chain stops at the first comparison that fails, and the program then ends with 1.
    const bool isDone = Compare("MP3", folder.filePath("music.mp3")) && Compare("FLAC", folder.filePath("music.flac"))
        && Compare("broken AVI", folder.filePath("broken.avi")) && Compare("web film", host + "/film.mp4")
        && Compare("station", host + "/station", true);
    // The server would run for ever, so it is killed and waited for before its folder is removed.
    web.kill();
    web.waitForFinished();
    return isDone ? 0 : 1;
}
