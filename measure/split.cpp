// measures split: two-hour films opened, sought and played through the player's own splitter, beside the machine's
#include "measure/OwnAndMachine.h"
#include "measure/Table.h"

#include "demux/Parsers.h"
#include "engine/builder/BuildGraph.h"
#include "engine/builder/OwnFilters.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/MachineFilters.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <random>

namespace {

constexpr int seeks = 30, rounds = 7;
constexpr Time played = 120 * second;

double ProcessorSince(std::clock_t start) { return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC; }

double MostMemory()
{
    QFile status("/proc/self/status");
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    return text.mid(text.indexOf("VmHWM:") + 6, 24).simplified().split(' ').first().toDouble() / 1024;
}

int MeasureOnce(const QString& film, bool isOwn)
{
    RegisterMachineFilters();
    RegisterOwnFilters();
    for (const TParserKind& parser : isOwn ? std::span<const TParserKind>() : AllParsers())
        RegisterBuiltInFilter(parser.ClassId, {});
    TSettingsStore settings(film + ".ini");
    FilterGraph graph;
    const auto pictures = std::make_shared<TSink>(MEDIATYPE_Video);
    (void)graph.Add(pictures, "Pictures");
    (void)graph.Add(std::make_shared<TSink>(MEDIATYPE_Audio), "Sound");

    QElapsedTimer clock;
    clock.start();
    const std::clock_t atStart = std::clock();
    if (BuildGraph(graph, { film }, { &settings }).Outcome != S_OK || Failed(graph.Pause()) || !graph.Settle())
        return 1;
    const double firstPicture = Since(clock), opening = ProcessorSince(atStart);

    std::mt19937 random(1);
    clock.start();
    for (int i = 0; i < seeks; i++) {
        (void)graph.Seek(std::uniform_int_distribution<Time>(0, 7000 * second)(random));
        if (!graph.Settle())
            return 1;
    }
    const double seek = Since(clock) / seeks;

    Time stop = played;
    (void)graph.Stop();
    graph.Settle();
    (void)Query<IMediaSeeking>(pictures)->SetPositions(nullptr, 0, &stop, AM_SEEKING_AbsolutePositioning);
    (void)graph.Seek(0);
    const std::clock_t before = std::clock();
    (void)graph.Run();
    for (bool hasEnded = false; !hasEnded; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
        while (const auto event = graph.NextEvent())
            hasEnded |= event->code == EC_COMPLETE;
    }
    std::printf("%f %f %f %f %f %d", firstPicture, opening, seek, ProcessorSince(before), MostMemory(),
        graph.FindByName("FFmpeg Splitter") != nullptr);
    return 0;
}

bool Ffmpeg(const QString& arguments)
{
    return QProcess::execute("ffmpeg", ("-v error -y " + arguments).split(' ')) == 0;
}

bool Compare(const QString& film)
{
    const char* const rows[] = { "first picture, ms", "first picture, processor ms", "seek, ms",
        "two minutes, processor ms", "memory, MB" };
    const auto figures = MeasureBoth(film, rounds);
    if (figures.empty())
        return false;
    const bool isHandedOver = figures.back().Own != 0;
    for (size_t row = 0; row < std::size(rows); row++) {
        const QString name = film.section('.', -1) + (isHandedOver ? " (handed over): " : ": ") + rows[row];
        PrintRow(qPrintable(name), figures[row].Own, figures[row].Machine);
    }
    return true;
}

} // namespace

int main(int count, char** arguments)
{
    const QCoreApplication application(count, arguments);
    if (count == 3)
        return MeasureOnce(arguments[1], QByteArray(arguments[2]) == "own");

    const QTemporaryDir folder;
    const QString source =
        "-f lavfi -i testsrc=s=320x180:r=25:d=32 -f lavfi -i sine=r=48000:d=32 -g 50 -pix_fmt yuv420p ";
    const QString h264 = folder.filePath("h264.mp4"), vp9 = folder.filePath("vp9.webm");
    if (!Ffmpeg(source + "-c:v libx264 -preset veryfast -c:a aac -b:a 48k " + h264)
        || !Ffmpeg(source + "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libopus -b:a 48k " + vp9))
        return 1;
    PrintHeading("two hours", "machine's");
    for (const QString extension : { "mp4", "mkv", "ts", "webm" }) {
        const QString film = folder.filePath("film." + extension);
        if (!Ffmpeg("-stream_loop 224 -i " + (extension == "webm" ? vp9 : h264) + " -c copy " + film) || !Compare(film))
            return 1;
        QFile::remove(film);
    }
    return 0;
}
