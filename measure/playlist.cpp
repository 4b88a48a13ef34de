// measures playlist: a list of 100,000 entries loaded, beside mpv loading the same M3U; sorted, beside sort -V
#include "measure/Table.h"

#include "playlist/PlayList.h"

#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <random>

namespace {

constexpr int count = 100'000;

template <class Work> double Milliseconds(Work work, int runs = 7)
{
    std::vector<double> times;
    for (int i = 0; i < runs; i++) {
        QElapsedTimer clock;
        clock.start();
        work();
        times.push_back(double(clock.nsecsElapsed()) / 1e6);
    }
    std::nth_element(times.begin(), times.begin() + runs / 2, times.end());
    return times[size_t(runs / 2)];
}

void Write(const QString& name, const QByteArray& bytes)
{
    QFile file(name);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size())
        qFatal("%s can't be written", qPrintable(name));
}

QByteArray Name(int number)
{
    const QByteArray artist = QByteArray::number(number / 120), album = QByteArray::number(number / 12 % 10);
    return "Artist " + artist + "/Album " + album + "/" + QByteArray::number(number % 12 + 1) + " 노래 "
        + QByteArray::number(number) + ".mp3";
}

// Until mpv has read the list and turns to the first entry.
double MpvMilliseconds(const QString& folder, const QString& list)
{
    const QStringList arguments { "--no-config", "--load-scripts=no", "--really-quiet", "--vo=null", "--ao=null",
        "--script=" + folder + "/quit.lua", "--playlist=" + list };
    return Milliseconds([&] {
        if (QProcess::execute("mpv", arguments) < 0)
            qFatal("mpv can't be started");
    });
}

} // namespace

int main()
{
    const QTemporaryDir folder;
    const QString list = folder.filePath("list.m3u"), one = folder.filePath("one.m3u"),
                  names = folder.filePath("names");
    std::vector<int> numbers(count);
    for (int i = 0; i < count; i++)
        numbers[size_t(i)] = i;
    std::shuffle(numbers.begin(), numbers.end(), std::mt19937(1));
    QByteArray lines = "#EXTM3U\n", plain;
    for (const int number : numbers) {
        lines += "#EXTINF:200,노래 " + QByteArray::number(number) + '\n' + Name(number) + '\n';
        plain += Name(number) + '\n';
    }
    Write(list, lines);
    Write(one, "#EXTM3U\n#EXTINF:200,x\nx.mp3\n");
    Write(names, plain);
    Write(folder.filePath("quit.lua"), "mp.register_event('start-file', function() mp.command('quit') end)");

    std::unique_ptr<TPlayList> playList;
    const double load = Milliseconds([&] {
        playList = std::make_unique<TPlayList>();
        playList->AddFiles({ list }, true);
    });
    if (playList->Count() != count)
        qFatal("%d entries were loaded", playList->Count());
    PrintHeading("ms", "mpv");
    PrintRow("100,000 entries loaded, without twins", load,
        MpvMilliseconds(folder.path(), list) - MpvMilliseconds(folder.path(), one));

    const double sort = Milliseconds([&] { playList->Sort(TMyWideStrings::ByText); }, 1);
    PrintHeading("ms", "sort -V");
    PrintRow("sorted, numbers as numbers", sort,
        Milliseconds(
            [&] {
                QProcess::execute("sort", { "-V", "-o", names + ".sorted", names });
            },
            3));

    int found = 0;
    const double find = Milliseconds([&] {
        for (int i = 0; i < 1000; i++)
            found += playList->IndexOfFile(folder.filePath(QString::fromUtf8(Name(i * 97)))) >= 0;
    });
    std::printf("%-44s %12.4f ms, %d of 7000 found\n", "a name found", find / 1000, found);
}
