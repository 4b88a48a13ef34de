// measures prefs: how soon the preferences and their pages stand while a film plays, beside an empty Qt dialog
#include "app/MainForm.h"
#include "app/start/Profile.h"
#include "measure/Table.h"
#include "platform/gpu/Screen.h"
#include "platform/text/Files.h"
#include "prefs/ConfigForm.h"
#include "prefs/PageTree.h"
#include "prefs/Preferences.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <QWindow>

namespace {

// Times how soon the preferences window and its pages are painted while a film plays, with an
// empty QDialog as the measure. main makes the film, opens the player on it and lets it run for
// two seconds before the first figure. ShownAfter takes the times, and Wait runs the event loop in
// between so that the player goes on working. The counters of the picture screen, read before and
// after, tell how many pictures were shown and lost meanwhile.
void Wait(int ms)
{
    QEventLoop loop;
    QTimer::singleShot(ms, &loop, &QEventLoop::quit);
    loop.exec();
}

// Until it has been painted.
double ShownAfter(const std::function<QWidget&()>& show)
{
    QElapsedTimer timer;
    timer.start();
    // Has to come first, as windowHandle is null until the window has been created. For a page in
    // a window that is already exposed the loop turns just once. repaint then paints at once
    // instead of posting an event, so the painting is inside the time.
    QWidget& window = show();
    do
        QCoreApplication::processEvents();
    while (!window.windowHandle()->isExposed());
    window.repaint();
    return double(timer.nsecsElapsed()) / 1e6;
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString film = folder.filePath("film.mp4");
    if (QProcess::execute("ffmpeg",
            { "-v", "error", "-f", "lavfi", "-i", "testsrc2=s=1280x720:r=30:d=40", "-preset", "ultrafast", film }))
        return 1;

    SetFoldersForTests(QCoreApplication::applicationDirPath(), folder.path());
    const TProfile profile;
    TSettingsStore settings(folder.filePath("settings.ini"));
    profile.WriteOptions(settings);
    TTranslator translator(settings);
    translator.LoadLanguage();
    {
        // The block destroys the window and the player before AllGone is asked for the result of
        // the program.
        TMainForm window(profile, settings, translator);
        window.Start(TCommandLine::Parse({ film.toUtf8() }, "/"));
        const TPlayer& player = window.Player();
        Wait(2000);
        const Screen::Stats before = player.Renderers->PictureScreen->GetStats();

        TConfigForm* form = nullptr;
        // `form` is filled in by the lambda, so it can be used only after ShownAfter has returned.
        const double ours = ShownAfter([&]() -> QWidget& { return *(form = &player.Preferences->Show()); });
        QDialog empty(&window);
        // The same size as the preferences, so that both have as many pixels to fill.
        empty.resize(form->size());
        const double peer = ShownAfter([&]() -> QWidget& { return empty.show(), empty; });
        empty.hide();

        std::vector<std::pair<double, QString>> pages;
        for (const TPage& page : PageTree().subspan(1)) {
            // Lets work that the page before has left behind run out, so that it isn't counted for
            // the next one.
            Wait(100);
            pages.emplace_back(ShownAfter([&]() -> QWidget& { return form->ShowPage(page.Name), *form; }), page.Name);
        }
        // Pairs are ordered by their time first, so the middle one holds the median and the last
        // one the slowest page with its name.
        std::ranges::sort(pages);
        PrintHeading("ms until it is painted", "Qt");
        PrintRow("the window", ours, peer);
        PrintRow("a page, the median", pages[pages.size() / 2].first, peer);
        PrintRow(qPrintable("the slowest: " + pages.back().second), pages.back().first, peer);
        const Screen::Stats after = player.Renderers->PictureScreen->GetStats();
        printf("pictures meanwhile: %d shown, %d lost\n", after.shown - before.shown, after.dropped - before.dropped);
    }
    return TOpening::AllGone(10 * second) ? 0 : 1;
}
