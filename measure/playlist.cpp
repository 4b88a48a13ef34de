// measures playlist: a list of 100,000 entries loaded, beside mpv loading the same M3U; sorted, beside sort -V; in its
// window, beside a bare QListView
#include "measure/Table.h"

#include "app/MainForm.h"
#include "app/start/Profile.h"
#include "forms/playlist/PlayListCommands.h"
#include "forms/playlist/PlayListForm.h"
#include "forms/playlist/PlayListSide.h"
#include "platform/text/Files.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QListView>
#include <QProcess>
#include <QScrollBar>
#include <QStringListModel>
#include <QTemporaryDir>
#include <QTimer>

#include <random>

namespace {

// Times a playlist of 100,000 entries: loading it from an M3U, sorting it, finding names in it,
// and showing, paging and thinning it in its window. main writes the files, loads the list and
// goes on with that same object, so the search and the window get it sorted. mpv and sort run as
// processes and are timed by the clock on the wall through Milliseconds, while the window and its
// QListView are timed by processor time through UntilDrawn.
constexpr int count = 100'000;

// Gives the median of the runs: nth_element puts only the middle value in its place, index 3 of 7,
// 1 of 3 or 0 of 1. There has to be at least one run.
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

// Spreads the entries over artists of 10 albums with 12 tracks each: 1234 gives artist 1234 / 120
// = 10, album 102 % 10 = 2 and track 10 + 1 = 11. The number itself closes the name, so no two
// names are equal.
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
        // execute gives a negative value only if mpv couldn't be started or crashed; other exit
        // codes pass.
        if (QProcess::execute("mpv", arguments) < 0)
            qFatal("mpv can't be started");
    });
}

template <class Work> double UntilDrawn(Work work, int runs = 1)
{
    // Widgets answer most changes by posting a paint event, so the events have to be handled
    // inside the measured part or the drawing would be missed.
    return ProcessorMs(
        [&] {
            work();
            QApplication::processEvents();
        },
        runs);
}

void MeasureWindow(const QString& folder, const std::vector<TPlayListEntry>& entries)
{
    constexpr int pages = 101;
    SetFoldersForTests(ProgramFolder(), folder + "/user");
    TSettingsStore settings(folder + "/user/settings.ini");
    TTranslator translator(settings);
    const TProfile profile;
    TMainForm window(profile, settings, translator);
    window.Start({});
    TPlayList& list = *window.Player().PlayList;
    TPlayListSide& side = *window.Player().PlayListSide;
    window.Player().Albums->ResetToDefaultAlbum();
    list.SetEntries(entries);
    QEventLoop start; // of the player, and the first saving, are not what is measured
    QTimer::singleShot(2000, &start, &QEventLoop::quit);
    start.exec();

    QStringList titles;
    std::vector<int> half;
    // Until the title is added, titles.size() is the index of the entry at hand. `half` thus
    // collects 0, 2, 4 up to 99,998, which are 50,000 rows.
    for (const TPlayListEntry& entry : entries) {
        if (titles.size() % 2 == 0)
            half.push_back(int(titles.size()));
        titles += entry.Title;
    }
    const double shown = UntilDrawn([&] { side.SetShown(true); });
    TPlayListBox& rows = side.Form().Rows();
    // Each run moves on by one page from where the last one stopped, so no run draws rows that are
    // already there.
    const double page = UntilDrawn([&] { rows.SetTopIndex(rows.TopIndex() + rows.VisibleRows()); }, pages);
    list.Select(half);
    const double removed = UntilDrawn([&] { side.Commands().Click("MenuItem5"); });
    // Makes sure that the command took out the selected half, or the time would belong to
    // something else.
    if (list.Count() != count / 2)
        qFatal("%d entries were left", list.Count());

    QStringListModel model(titles);
    QListView view;
    // Lets Qt measure one row instead of all of them. With the font and size of the own list too,
    // the view has comparable work.
    view.setUniformItemSizes(true);
    view.setFont(rows.font());
    view.resize(rows.size());
    QScrollBar& bar = *view.verticalScrollBar();
    PrintHeading("ms of the processor", "QListView");
    PrintRow("the window made and shown", shown, UntilDrawn([&] {
        view.setModel(&model);
        view.show();
    }));
    PrintRow("a page drawn", page, UntilDrawn([&] { bar.setValue(bar.value() + bar.pageStep()); }, pages));
    PrintRow("every other row removed", removed, UntilDrawn([&] {
        QStringList left; // its quickest way: row by row it takes minutes
        // Starts at 1 to keep the same entries that are left in the own list. Building the shorter
        // list counts as part of the removal.
        for (qsizetype i = 1; i < titles.size(); i += 2)
            left += titles[i];
        model.setStringList(left);
    }));
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir folder;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("HOME", folder.path().toUtf8());
    qunsetenv("XDG_CONFIG_HOME"); // it could lead to the person's own albums
    const QApplication application(argc, argv);
    const QString list = folder.filePath("list.m3u"), one = folder.filePath("one.m3u"),
                  names = folder.filePath("names");
    std::vector<int> numbers(count);
    for (int i = 0; i < count; i++)
        numbers[size_t(i)] = i;
    // The fixed seed gives the same order each time, and the shuffling gives the sorting something
    // to do. Each number occurs once, so dropping twins must still leave 100,000 entries.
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
        // A new list for each run, so each starts empty. The one of the last run stays for the
        // rest of main.
        playList = std::make_unique<TPlayList>();
        playList->AddFiles({ list }, true);
    });
    if (playList->Count() != count)
        qFatal("%d entries were loaded", playList->Count());
    // mpv's time includes its start, so the time for a list of one entry is taken off: 900 ms less
    // 300 ms leaves 600 ms for the reading.
    PrintHeading("ms", "mpv");
    PrintRow("100,000 entries loaded, without twins", load,
        MpvMilliseconds(folder.path(), list) - MpvMilliseconds(folder.path(), one));

    // One run only, as a second would meet a list that is already sorted.
    const double sort = Milliseconds([&] { playList->Sort(TTextList::ByText); }, 1);
    PrintHeading("ms", "sort -V");
    PrintRow("sorted, numbers as numbers", sort,
        Milliseconds(
            [&] {
                // Writes to another file, so the names are still shuffled for the next run.
                QProcess::execute("sort", { "-V", "-o", names + ".sorted", names });
            },
            3));

    int found = 0;
    const double find = Milliseconds([&] {
        // The highest number is 999 * 97 = 96,903, so each name asked for is among those written.
        // `found` adds up over the seven runs of 1000, hence the 7000 in the text.
        for (int i = 0; i < 1000; i++)
            found += playList->IndexOfFile(folder.filePath(QString::fromUtf8(Name(i * 97)))) >= 0;
    });
    std::printf("%-44s %12.4f ms, %d of 7000 found\n", "a name found", find / 1000, found);

    MeasureWindow(folder.path(), playList->Entries().Copy());
    TOpening::AllGone(10 * second);
}
