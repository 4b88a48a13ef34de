#include "app/start/Start.h"

#include "app/MainForm.h"
#include "app/desktop/Priority.h"
#include "app/start/FirstSettings.h"
#include "app/start/Instance.h"
#include "app/start/Profile.h"
#include "app/start/StartOptions.h"
#include "app/start/SuddenEnd.h"
#include "app/start/WindowSystem.h"
#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "core/Browser.h"
#include "core/texts/MessageTable.h"
#include "engine/MediaLibraries.h"
#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "forms/information/ModuleReport.h"
#include "forms/subtitles/SubtitleTools.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "platform/window/WheelTurns.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/OutsideDoor.h"
#include "prefs/own/ConfigAssociateForm.h"
#include "skin/window/WindowFrame.h"
#include "widgets/DialogPlaces.h"
#include "widgets/DoubleTap.h"
#include "widgets/LetterEcho.h"
#include "widgets/MessageForm.h"
#include "widgets/ProgramIcon.h"
#include "widgets/Translator.h"

#include <QApplication>
#include <QDir>
#include <QLibrary>
#include <QTimer>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fontconfig/fontconfig.h>
#include <malloc.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr Time longestFarewell = second;
constexpr std::chrono::milliseconds startIsOverAfter(1500);
constexpr std::chrono::seconds looksAgainAfter(5);
constexpr TMessage needsXServer { "NeedsXServer", "The Vantorel을 실행하려면 X11이나 XWayland가 필요합니다." };
constexpr TMessage cannotSaveSettings { "CannotSaveSettings", "설정을 저장할 수 없습니다." };
constexpr TMessage damagedSettings { "DamagedSettings",
    "설정 파일이 손상되어 일부 설정이 처음 값으로 돌아갔습니다. 손상된 파일은 여기에 남겨 두었습니다:\n%s" };

// The C library raises these limits when large blocks are freed. Then each of a film's threads leaves up to 64 MB
// behind, which the next film's threads don't find again: after some films in 8K it was 2 GB.
void ReturnMemoryOfFilms()
{
    constexpr int megabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 4 * megabyte); // above what the planes of a picture in Full HD need
    mallopt(M_TRIM_THRESHOLD, 8 * megabyte);
}

QString CurrentFolder()
{
    char* folder = getcwd(nullptr, 0);
    const QString name = folder ? NameFromNative(folder) : QString("/");
    std::free(folder);
    return name;
}

// A session that ends, and Ctrl+C in a terminal, close the window unasked. Where the session says so itself, the
// toolkit would close one window after the other, and each could ask or refuse.
class TEndSignals : public QObject {
public:
    explicit TEndSignals(TMainForm& window)
        : window(window)
    {
        qApp->installEventFilter(this);
        if (pipe(ends) != 0)
            return;
        news = std::make_unique<QSocketNotifier>(ends[0], QSocketNotifier::Read);
        connect(news.get(), &QSocketNotifier::activated, this, [this] {
            news->setEnabled(false);
            char number = 0;
            (void)!read(ends[0], &number, 1);
            Log("Ends: ", number == 0 ? QString("the session is over") : "signal " + QString::number(number));
            CloseWindow();
        });
        for (const int signal : { SIGTERM, SIGINT, SIGHUP }) {
            const auto before = std::signal(signal, [](int number) {
                const char byte = char(number);
                (void)!write(ends[1], &byte, 1);
                std::signal(number, SIG_DFL); // who asks twice doesn't want to wait
            });
            if (signal == SIGHUP && before == SIG_IGN) // "nohup" wants it to play on when the terminal closes
                std::signal(signal, SIG_IGN);
        }
        OutliveSessionManager();
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // By its frame or the desktop, so a person does it. Who else hears of the event takes it for the end.
        if (event->type() == QEvent::Close && watched == &window && event->spontaneous()
            && window.Player().SubtitleTools->AsksBeforeEnd()) {
            event->ignore();
            return true;
        }
        const bool isEnd = event->type() == QEvent::Quit;
        if (isEnd)
            CloseWindow();
        return isEnd;
    }

    void CloseWindow()
    {
        if (!std::exchange(isClosed, true))
            window.close();
    }

    // GNOME's hangs up as soon as it has said that the session ends. The library through which the toolkit hears it
    // would call exit() then, and a recording would lose its end.
    static void OutliveSessionManager()
    {
        using THandler = void (*)(void* connection);
        const auto setHandler =
            reinterpret_cast<THandler (*)(THandler)>(QLibrary::resolve("ICE", 6, "IceSetIOErrorHandler"));
        if (!setHandler)
            return;
        setHandler([](void*) {
            static bool isKnown = false; // it is told again until the player has ended
            if (!std::exchange(isKnown, true))
                (void)!write(ends[1], "", 1);
        });
    }

    TMainForm& window;
    bool isClosed = false;
    static inline int ends[2] = { -1, -1 };
    std::unique_ptr<QSocketNotifier> news;
};

// On the terminal, and in a box where the toolkit can show one.
int SayThatXServerLacks()
{
    const QString sentence = needsXServer.Text();
    std::fprintf(stderr, "%s\n", qPrintable(sentence));
    if (QApplication::platformName().startsWith(u"wayland")) {
        WideMessageDlg(sentence, ErrorMessage, OkButton, [](TMessageButton) { QApplication::exit(); });
        QApplication::exec();
    }
    return EXIT_FAILURE;
}

// A film may play where nobody is there to click.
void SayThatSettingsStay(const QString& sentence)
{
    for (QWidget* const each : QApplication::topLevelWidgets()) {
        const auto* const window = dynamic_cast<TMainForm*>(each);
        if (!window)
            continue;
        const TPlayer& player = window->Player();
        const bool isOpening =
            player.Queue->IsLookingUp() || player.Opening->IsUnderWay() || player.Opening->IsRetrying();
        const bool isFull = player.Frame->IsFullScreen(), showsFilm = player.Now.IsFilm && player.Now.IsRunning;
        const bool showsMessages = player.Options<TMessageOptions>().VisibleMessage;
        if (isOpening || (isFull && !showsMessages)) // whoever leaves it can click
            return QTimer::singleShot(looksAgainAfter, window, [sentence] { SayThatSettingsStay(sentence); });
        if (showsMessages && (isFull || showsFilm))
            return player.Messages->ShowOsdMessage(sentence, true);
    }
    WideMessageDlg(sentence, WarningMessage);
}

int RunWindow(const TProfile& profile, TSettingsStore& settings, TTranslator& translator, TInstance& instance,
    const TCommandLine& line)
{
    profile.LoadAutorunUrls();
    TMainForm window(profile, settings, translator);
    const TEndSignals endSignals(window);
    instance.Listen([&window](const TCommandLine& later) { window.Obey(later); });
    instance.Answer = std::bind_front(&TOutsideDoor::Ask, window.Player().PlugIns->Door);
    window.Start(line);
    QTimer::singleShot(startIsOverAfter, &window, [] {
        RunInBackground([] {
            QDir::setCurrent(QDir::homePath()); // some file managers start it in the film's, whose stick stays in use
            JoinDesktop();
        });
    });
    const int result = QApplication::exec();
    instance.Resign();
    return result;
}

int RunApplication(QList<QByteArray> forToolkit, const TProfile& profile, TSettingsStore& settings, TInstance& instance,
    const TCommandLine& line)
{
    DesktopEnvironment = QProcessEnvironment::systemEnvironment();
    ScaleOnlyLetters();
    if (qEnvironmentVariableIsEmpty("no_proxy") && qEnvironmentVariableIsSet("NO_PROXY"))
        qputenv("no_proxy", qgetenv("NO_PROXY")); // libavformat knows only this one
    ChoosePriority(settings.Options().Get<TStartOptions>().PlayPriorityClass);
    // These are read while the toolkit connects to the screen.
    const std::jthread fonts(FcInit);
    TTranslator translator(settings);
    translator.ReadAhead();
    TWindowSystem system;
    if (!system.Platform.isEmpty())
        forToolkit += { "-platform", system.Platform };
    std::vector<char*> arguments;
    for (QByteArray& argument : forToolkit)
        arguments.push_back(argument.data());
    int count = int(arguments.size());
    arguments.push_back(nullptr);
    QApplication application(count, arguments.data());
    std::setlocale(LC_NUMERIC, "C"); // FFmpeg reads numbers with it: "5.96" as 5 where commas are usual
    Log("The Vantorel ", GetFileVersionText, " with Qt ", qVersion(), " on ", QSysInfo::prettyProductName, ", ",
        qEnvironmentVariable("XDG_CURRENT_DESKTOP"), " ", qEnvironmentVariable("XDG_SESSION_TYPE"));
    const TSuddenEnd suddenEnd(settings);
    QApplication::setWindowIcon(ProgramIcon());
    QApplication::setQuitOnLastWindowClosed(false);
    profile.WriteOptions(settings);
    InstallFirstSettings(settings);
    translator.LoadLanguage();
    const TDialogPlaces places(settings);
    const TDoubleTap doubleTap;
    const TLetterEcho letterEcho;
    const WheelTurns wheelTurns;
    const int result =
        system.LacksXServer ? SayThatXServerLacks() : RunWindow(profile, settings, translator, instance, line);
    profile.ForgetTemporary(settings);
    settings.Flush();

    // Threads that still draw texts need the application. A file system that hangs holds up a thread, but not the end.
    if (!TOpening::AllGone(longestFarewell))
        std::_Exit(result);
    return result;
}

} // namespace

int StartPlayer(int argc, char** argv)
{
    ReturnMemoryOfFilms();
    const QList<QByteArray> arguments(argv + std::min(argc, 1), argv + argc);
    const TCommandLine line = TCommandLine::Parse(arguments, CurrentFolder());

    if (line.Asks != TCommandLine::Nothing) {
        const QString answer =
            line.Asks == TCommandLine::Usage ? TCommandLine::UsageText() : "The Vantorel " + GetFileVersionText();
        std::printf("%s\n", answer.toUtf8().constData());
        return EXIT_SUCCESS;
    }

    const TProfile profile;
    TSettingsStore settings(
        FindSettingsFile(profile.RegistryKey, profile.IdentfyKey),
        [](const QString& error) {
            if (qApp)
                Post(qApp, [error] { SayThatSettingsStay(error + '\n' + cannotSaveSettings); });
        },
        [](const QString& copy) {
            if (qApp)
                Post(qApp, [copy] { SayThatSettingsStay(damagedSettings.With(copy)); });
        });
    profile.SelectSettingsProfile(settings);
    TInstance instance(profile.IdentfyKey);
    const bool isForOpenWindow = TProfile::IsSingleInstance(settings) || line.OnlyAdds; // its list is meant
    if (!isForOpenWindow || line.ReadsPipe())
        instance.BecomeFirst(); // other programs reach the oldest window
    else if (instance.SendCommandLineToInstance(line)) {
        Log("Another window is open, and does what was asked");
        TellIgnoredWords(arguments, CurrentFolder());
        return line.NamesOnlyMissing() ? EXIT_FAILURE : EXIT_SUCCESS;
    }

    RunInBackground([arguments, folder = CurrentFolder()] { TellIgnoredWords(arguments, folder); });
    if (!line.Names.isEmpty())
        RunInBackground(LoadMediaLibraries); // while the window is made
    profile.ForgetTemporary(settings);
    const QList<QByteArray> program(argv, argv + std::min(argc, 1));
    return RunApplication(program + TCommandLine::ForToolkit(arguments), profile, settings, instance, line);
}
