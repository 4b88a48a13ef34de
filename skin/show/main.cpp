// Shows the main window's skin with made data, so that it can be looked at and clicked without an engine.
#include "audio/visual/SoundFeed.h"
#include "commands/Dispatcher.h"
#include "core/CommandNames.h"
#include "core/settings/IniFile.h"
#include "core/settings/SettingsStore.h"
#include "core/texts/MessageTable.h"
#include "skin/LevelKinds.h"
#include "skin/SkinHost.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/SkinPanel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/ColorTheme.h"
#include "skin/package/SkinPackage.h"
#include "skin/show/Controls.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QLabel>
#include <QTimer>

#include <cmath>
#include <cstdio>

namespace {

class TShownPlayer : public ISkinPlayer {
public:
    explicit TShownPlayer(QWidget& window)
        : window(window)
    {
        AddCommands();
    }

    TNowPlaying Item;
    TSkinHost* Skin = nullptr;

    void Open(const QString& kind)
    {
        Item = {};
        if (kind == "idle") {
            Skin->UpdateLayout(true);
            return;
        }
        const bool isFilm = kind == "film";
        Item.FileName = isFilm ? "/films/lantern.mkv" : "/songs/night.mp3";
        Item.Title = isFilm ? "호숫가의 등불 (2019)" : "서연 - 가로등 아래 (Under the Streetlight)";
        Item.IsFilm = Item.HasPicture = isFilm;
        Item.IsRunning = Item.CanSeek = true;
        Item.Duration = (isFilm ? 7083 : 248) * second;
        Item.Position = (isFilm ? 2537 : 112) * second;
        Item.Sound.Type = "mp3";
        Item.Sound.BitRate = 320;
        Item.Sound.SampleRate = 44100;
        Skin->UpdateLayout(true);
    }

    const TNowPlaying& Now() const override { return Item; }
    void RunCommand(int command, const TCommandSender&) override
    {
        Say("command", command);
        if (commands.contains(command))
            commands.at(command).Run();
    }
    TCommandState QueryCommand(int command) const override
    {
        const auto found = commands.find(command);
        if (found == commands.end())
            return { false, {} };
        return { true, found->second.IsOn ? std::optional(found->second.IsOn()) : std::nullopt };
    }

    std::optional<int> Level(int kind) const override
    {
        return levels.contains(kind) ? std::optional(levels[kind]) : std::nullopt;
    }
    void SetLevel(int kind, int value) override
    {
        Say("level", value);
        levels[kind] = value;
    }
    Time SeekTo(Time position, bool) override
    {
        Say("seek", int(position / second));
        return Item.Position = position;
    }
    void ShowMessage(const QString& text) override { std::printf("message %s\n", qPrintable(text)); }
    QString LabelText(int kind, bool) const override { return kind == LabelAlbumList ? "밤 산책" : QString(); }
    void MouseClicked(Qt::MouseButton button, bool isDouble) override
    {
        Say(isDouble ? "double click" : "click", button);
    }

private:
    static void Say(const char* what, int number)
    {
        std::printf("%s %d\n", what, number);
        std::fflush(stdout);
    }

    void Toggle(Qt::WindowState state) { window.setWindowState(window.windowState() ^ state); }

    void AddCommands()
    {
        const auto run = [this](bool running) { return [this, running] { Item.IsRunning = running; }; };
        const auto add = [this](QStringView name, TDispatcher::TCommand row) {
            commands[CommandNumberByName(name)] = row;
        };
        const auto nothing = [] {};
        const auto flag = [](bool& on) -> TDispatcher::TCommand {
            return { [&] { on = !on; }, [&] { return on; }, {} };
        };

        add(u"MinCmd", { [this] { window.showMinimized(); }, {}, {} });
        add(u"ExitCmd", { [] { qApp->quit(); }, {}, {} });
        add(u"ScreenZoomSize", { [this] { Toggle(Qt::WindowMaximized); }, {}, {} });
        add(u"ScreenMaxSize", { [this] { Toggle(Qt::WindowFullScreen); }, {}, {} });
        add(u"ScreenRestoreSize",
            { [this] { Toggle(window.isFullScreen() ? Qt::WindowFullScreen : Qt::WindowMaximized); }, {}, {} });
        add(u"PlayPlayPauseCmd", { run(true), {}, {} });
        add(u"PlayPausePlayCmd", { run(false), {}, {} });
        add(u"PlayStopCmd", { [this] { Open("idle"); }, {}, {} });
        add(u"OpenFileCmd", { [this] { Open("film"); }, {}, {} });
        add(u"OpenFolderCmd", { [this] { Open("song"); }, {}, {} });
        add(u"AudioMuteVolumeCmd",
            { [this] { levels[VolumeLevel] = levels[VolumeLevel] ? 0 : 72; },
                [this] { return levels[VolumeLevel] == 0; }, {} });
        add(u"CaptionVisibleCmd", flag(subtitles));
        add(u"PlaylistViewCmd", flag(playList));
        add(u"ControlBoxViewCmd", flag(controlBox));
        for (const char16_t* name :
            { u"MainMenu", u"PlayPrevFileCmd", u"PlayNextFileCmd", u"OpenURLCmd", u"OpenRecentCmd", u"ScreenVisOn" })
            add(name, { nothing, {}, {} });
    }

    QWidget& window;
    std::map<int, TDispatcher::TCommand> commands;
    mutable std::map<int, int> levels { { VolumeLevel, 72 }, { BalanceLevel, 50 }, { 4, 1000 }, { 5, 64 }, { 6, 56 },
        { 7, 40 }, { 8, 16 }, { 9, -8 }, { 10, -12 }, { 11, 4 }, { 12, 28 }, { 13, 44 }, { 14, 48 }, { 19, 0 },
        { 20, 128 }, { 21, 0 }, { 22, 64 }, { 31, 180 }, { TempoLevel, 1000 } };
    bool subtitles = true, playList = false, controlBox = false;
};

} // namespace

// Eight tones over a soft noise.
static std::vector<float> MadeMusic()
{
    std::vector<float> samples(44100 / 5);
    static int beat = 0;
    ++beat;
    for (size_t i = 0; i < samples.size(); ++i) {
        float value = 0.02f * float(std::rand()) / float(RAND_MAX);
        for (int tone = 1; tone <= 14; ++tone)
            value += 0.35f / float(tone + 2) * std::sin(float(i) * float(tone) * 0.19f + float(beat % (tone + 2)));
        samples[i] = value;
    }
    return samples;
}

// Another window with a skin of its own: the control box.
class TShownBox : public QWidget {
public:
    explicit TShownBox(TSkinHost& host)
        : host(host)
        , area(*this)
        , layout(area, area, host)
    {
        setWindowFlag(Qt::FramelessWindowHint);
        const auto file = host.Package().LoadLayout("ControlBox.ini");
        layout.Build(*file, false);
        host.Package().LoadDIB(layout.InfoText(u"Background", "CtrlBox.Bmp"), area.Image);
        host.Add(layout);
        const QSize size(layout.InfoInteger(u"SkinWidth", 422), layout.InfoInteger(u"SkinHeight", 209));
        resize(size);
        area.resize(size);
        show();
    }
    ~TShownBox() override { host.Remove(layout); }

private:
    TSkinHost& host;
    TSkinPanel area;
    TSkinLayout layout;
};

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QCommandLineParser arguments;
    arguments.addPositionalArgument("what", "idle, film or song");
    arguments.addOptions({ { "skin", "name", "name" }, { "theme", "name", "name" }, { "size", "1280x720", "size" },
        { "language", "file", "file" }, { "picture", "shown as the film", "file" }, { "settings", "kept here", "file" },
        { "box", "the control box too" }, { "controls", "instead, the small controls of ordinary windows" } });
    arguments.addHelpOption();
    arguments.process(application);
    if (arguments.isSet("controls")) {
        const auto controls = ShowSmallControls();
        return QApplication::exec();
    }

    QWidget window;
    TShownPlayer player(window);
    TSettingsStore settings(arguments.value("settings"));
    settings.OpenArea().WriteString("ColorThemeName", {});
    TSkinHost skin(window, player, settings);
    player.Skin = &skin;
    if (arguments.isSet("language")) {
        const TIniFile language(arguments.value("language"));
        LoadLanguageMessages(language);
        skin.LoadToolTips(language, {});
    }
    skin.Start(false);
    if (arguments.isSet("skin"))
        skin.SelectSkin(arguments.value("skin"));
    if (arguments.isSet("theme"))
        skin.ChooseTheme(arguments.value("theme"));
    if (const QStringList what = arguments.positionalArguments(); !what.isEmpty())
        player.Open(what[0]);

    QLabel film(&skin.MainPanel());
    film.setAttribute(Qt::WA_TransparentForMouseEvents);
    film.setScaledContents(true);
    film.setPixmap(QPixmap(arguments.value("picture")));
    film.setVisible(false);

    if (const QStringList size = arguments.value("size").split('x'); size.size() == 2)
        window.resize(size[0].toInt(), size[1].toInt());
    window.show();

    std::unique_ptr<TShownBox> box;
    if (arguments.isSet("box"))
        box = std::make_unique<TShownBox>(skin);

    QTimer heartbeat;
    QObject::connect(&heartbeat, &QTimer::timeout, &skin, [&] {
        film.setVisible(player.Item.HasPicture && arguments.isSet("picture"));
        film.setGeometry(skin.MainPanel().rect());
        const std::vector<float> music = MadeMusic();
        skin.SoundFeed().Heard().Put({ { 44100, 1, br32BitFloat }, std::as_bytes(std::span(music)) });
        skin.Heartbeat();
    });
    heartbeat.start(100);
    return application.exec();
}
