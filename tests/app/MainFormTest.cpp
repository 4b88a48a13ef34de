#include "app/MainForm.h"
#include "app/start/Profile.h"
#include "audio/AudioOptions.h"
#include "audio/VisualOptions.h"
#include "codecs/DecoderOptions.h"
#include "commands/CommandOptions.h"
#include "core/CommandNames.h"
#include "core/texts/SharedTexts.h"
#include "engine/PlaybackOptions.h"
#include "forms/playlist/PlayListCommands.h"
#include "forms/playlist/PlayListSide.h"
#include "forms/tools/OpenDialog.h"
#include "forms/tools/PowerOff.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"
#include "platform/window/SizeMove.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"
#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/SideWindow.h"
#include "skin/window/WindowOptions.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"
#include "tests/TwoMonitors.h"
#include "tests/app/ByHand.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QWheelEvent>

class MainForm : public FreshMachine {
protected:
    ~MainForm() override { EXPECT_TRUE(TOpening::AllGone(60 * second)); } // filters read the settings until then

    std::unique_ptr<TMainForm> Started(const TCommandLine& line = {})
    {
        Settings.Options().Reload(); // as a new program would
        auto window = std::make_unique<TMainForm>(profile, Settings, translator);
        window->Start(line);
        return window;
    }
    static TCommandLine Line(const QStringList& arguments)
    {
        QList<QByteArray> bytes;
        for (const QString& argument : arguments)
            bytes += argument.toUtf8();
        return TCommandLine::Parse(bytes, "/");
    }
    static QString Film() { return Media("long/film.avi", "-f lavfi -i testsrc=s=160x120:r=5:d=120"); }
    static bool Plays(const TMainForm& window, const QString& name)
    {
        return Until([&] { return window.Player().Now.IsRunning && window.Player().Now.FileName == name; });
    }

private:
    TProfile profile;
    TTranslator translator { Settings };
};

TEST_F(MainForm, ComesBackWhereItWas)
{
    Settings.OpenArea().WriteBool("RestoreSize", true);
    const QRect place(30, 40, 640, 480);
    {
        const auto window = Started();
        window->setGeometry(place);
        // Nobody closes it: the program may be killed a moment later.
        EXPECT_TRUE(Until([&] { return Settings.OpenArea().ReadInteger("LeftPos") == place.x(); }));
    }
    EXPECT_EQ(Started()->geometry(), place);

    // The screen on which it stood is gone.
    Settings.OpenArea().WriteInteger("LeftPos", 9000);
    Settings.OpenArea().WriteInteger("TopPos", -5000);
    const auto window = Started();
    EXPECT_TRUE(window->screen()->availableGeometry().contains(window->geometry()));
    EXPECT_EQ(window->size(), place.size());
}

TEST_F(MainForm, StandsOnTheMainMonitorAtTheFirstStart)
{
    if (!HasTwoMonitors(true))
        return;
    const QRect monitor = QGuiApplication::primaryScreen()->geometry();
    ASSERT_GT(monitor.left(), 0);
    EXPECT_TRUE(monitor.contains(Started()->geometry()));
}

TEST_F(MainForm, ComesBackAsWideAsItWasOnTheWiderMonitor)
{
    if (!HasTwoMonitors())
        return;
    const int width = QGuiApplication::screens()[0]->geometry().width() + 100;
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("RestoreSize", true);
    area.WriteInteger("LeftPos", QGuiApplication::screens()[1]->geometry().left());
    area.WriteInteger("WidthLen", width);
    area.WriteInteger("HeightLen", 480);
    const auto window = Started(); // newer toolkits know its size a moment later
    EXPECT_TRUE(Until([&] { return window->width() == width; })) << window->width();
}

TEST_F(MainForm, IsCentredOnTheMonitorOnWhichItStood)
{
    if (!HasTwoMonitors())
        return;
    const QRect monitor = QGuiApplication::screens()[1]->availableGeometry();
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("StartCenterSize", true);
    area.WriteInteger("LeftPos", monitor.left() + 50);
    area.WriteInteger("TopPos", monitor.top() + 60);
    const auto window = Started(); // newer toolkits know its size a moment later
    EXPECT_TRUE(Until([&] { return window->geometry().center() == monitor.center(); })) << window->x();
}

TEST_F(MainForm, AFilmThatHidesItsControlsIsNoLargerAtTheNextStart)
{
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("RestoreSize", true);
    area.WriteInteger("ControlMenuType", 1);
    area.WriteInteger("PlayScreenSize", TWindowOptions::CurrentSize);
    const QRect place(30, 40, 500, 300);
    {
        const auto window = Started(Line({ Film() }));
        ASSERT_TRUE(Plays(*window, Film()));
        window->setGeometry(place);
        EXPECT_TRUE(Until([&] { return area.ReadInteger("LeftPos") == place.x(); }));
    }
    const auto window = Started(Line({ Film() }));
    ASSERT_TRUE(Plays(*window, Film()));
    EXPECT_EQ(window->geometry(), place);
}

TEST_F(MainForm, UnfoldedAtTheLowerEdgeItKeepsItsControlsOnTheScreen)
{
    const TSettingsKey area = Settings.OpenArea();
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    area.WriteInteger("TopPos", screen.bottom() - 200);
    area.WriteBool("WholeWindow", true); // it was folded for a song
    const auto window = Started();
    EXPECT_TRUE(screen.contains(window->geometry()));
    Until([] { return false; }, 500);
    EXPECT_EQ(area.ReadInteger("TopPos"), screen.bottom() - 200) << "the next song folds it there";
}

TEST_F(MainForm, AppearsSmallerThanTheScreen) // some window managers would maximise it
{
    const QSize work = QGuiApplication::primaryScreen()->availableSize();
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("RestoreSize", true);
    area.WriteInteger("WidthLen", work.width());
    area.WriteInteger("HeightLen", work.height());
    const auto window = Started();
    for (int times = 0; times < 2; times++) {
        EXPECT_TRUE(window->width() < work.width() && window->height() < work.height());
        EXPECT_TRUE(Until([&] { return window->size() == work; }));
        window->hide(); // as when the film goes to the desktop
        window->show();
    }
    const QSize next = work * 0.75; // of what opens in the same moment
    window->resize(next);
    QCoreApplication::processEvents();
    EXPECT_EQ(window->size(), next);
}

TEST_F(MainForm, RestsUntilSomethingHappens)
{
    struct TBeats : TPlayerListener {
        using TPlayerListener::TPlayerListener;
        void Heartbeat(bool) override { Count++; }
        int In(int ms)
        {
            const int before = Count;
            Until([] { return false; }, ms);
            return Count - before;
        }
        int Count = 0;
    };
    const auto window = Started();
    TBeats beats(const_cast<TListeners&>(window->Player().Listeners));
    EXPECT_TRUE(Until([&] { return beats.In(700) < 2; }));
    Post(window.get(), [] {}); // as a worker does
    EXPECT_GE(beats.In(700), 4);
}

TEST_F(MainForm, ThePlaylistStaysBesideItWhereverThatCanBeSeen)
{
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("RestoreSize", true);
    area.WriteBool("ViewPlayList", true);
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const QRect place(screen.topLeft(), QSize(460, 200));
    const auto list = [](const TMainForm& window) { return window.Player().Skin->PlayListWindow->geometry(); };
    const auto isBelow = [&](const TMainForm& window) {
        return list(window).topLeft() == window.geometry().bottomLeft() + QPoint(0, 1);
    };
    {
        const auto window = Started();
        window->Player().Frame->SetPlace(place);
        for (const int gap : { 50, 0 }) // it may stand there by itself, which is no choice
            PutByHand(window->Player().Skin->PlayListWindow, place.bottomLeft() + QPoint(0, 1 + gap));
        ASSERT_TRUE(Until([&] { return area.ReadInteger("PLTopPos") == place.bottom() + 1; }));
        const auto grow = [&](int by) { window->Player().Frame->SetPlace(place.adjusted(0, 0, 0, by)); };
        grow(50);
        EXPECT_TRUE(isBelow(*window));
        grow(400);
        EXPECT_TRUE(Until([&] { return screen.contains(list(*window)); })) << "there is no room below";
        auto& side = dynamic_cast<TSideWindow&>(*window->Player().Skin->PlayListWindow);
        side.Place()->GoTo(
            TChosenPlace(side.Place()->Chosen())); // as songs and films do, each of which have places of their own
        grow(100);
        EXPECT_TRUE(Until([&] { return isBelow(*window); })) << "there is again";
        window->Player().Frame->SetPlace(place.translated(0, screen.bottom() - place.bottom()));
        EXPECT_TRUE(Until([&] { return screen.contains(list(*window)); })) << "nor at the lower edge";
        window->Player().Frame->SetPlace(place);
        EXPECT_TRUE(Until([&] { return isBelow(*window); }));

        // At the screen's edge some window managers push it onto the film that a hand takes there.
        Until([] { return false; }, 500);
        window->Player().Skin->Layout().Mover.Begin({}, {});
        side.move(place.bottomLeft() - QPoint(0, 15));
        Until([] { return false; }, 500);
        QKeyEvent letsGo(QEvent::KeyPress, Qt::Key_Escape, {});
        QCoreApplication::sendEvent(window.get(), &letsGo);
        window->Player().Frame->SetPlace(place.translated(0, 10)); // so the film makes room
        EXPECT_TRUE(Until([&] { return isBelow(*window); }));
        window->Player().Frame->SetPlace(place);
        EXPECT_TRUE(Until([&] { return isBelow(*window); }));
    }
    area.WriteInteger("HeightLen", 60);
    {
        const auto window = Started();
        EXPECT_LT(window->height(), place.height());
        EXPECT_TRUE(isBelow(*window));
    }

    // It stood alone, on a monitor that is gone.
    area.WriteInteger("PLCorner", -1);
    area.WriteInteger("PLLeftPos", 9000);
    const auto window = Started();
    EXPECT_TRUE(screen.contains(list(*window)) && !list(*window).intersects(window->geometry()));
    Until([] { return false; }, 500);
    EXPECT_EQ(area.ReadInteger("PLLeftPos"), 9000) << "it may come back";
}

TEST_F(MainForm, ThePlaylistFollowsTheSkinUntilAPersonSizesIt)
{
    const char* larger = "Default125.vsf";
    Ship(QString("Skins/") + larger, ReadFile(QString(TEST_FILES "/../../data/shipped/Skins/") + larger).value());
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("ViewPlayList", true);
    area.WriteInteger("PLWidthLen", 720); // what a skin of 200 % leaves behind, which was wider than the list before
    area.WriteInteger("PLHeightLen", 453);
    const auto window = Started();
    TSkinHost& skin = *window->Player().Skin;
    QWidget& list = *skin.PlayListWindow;
    EXPECT_EQ(list.size(), QSize(360, 453));
    skin.SelectSkin(larger);
    EXPECT_EQ(list.width(), 450);
    PutByHand(&list, QRect(list.pos(), QSize(540, 300))); // the width that a skin of 150 % has
    skin.SelectSkin(Texts::DefaultSkin);
    EXPECT_EQ(list.size(), QSize(540, 300));
}

TEST_F(MainForm, APlaylistAboveTheFilmGrowsAwayFromIt)
{
    const TSettingsKey area = Settings.OpenArea();
    area.WriteBool("ViewPlayList", true);
    const std::pair<const char*, int> left[] = { { "LeftPos", 100 }, { "TopPos", 300 }, { "PLLeftPos", 100 },
        { "PLTopPos", 100 }, { "PLHeightLen", 260 }, // in a larger skin than it was left in
        { "PLCorner", Qt::TopLeftCorner }, { "PLCornerLeft", 100 }, { "PLCornerTop", 300 }, { "PLCornerWidth", 360 },
        { "PLCornerHeight", 200 } };
    for (const auto& [name, value] : left)
        area.WriteInteger(name, value);
    const auto window = Started();
    const QRect list = window->Player().Skin->PlayListWindow->geometry();
    EXPECT_EQ(list.height(), 260);
    EXPECT_EQ(list.bottom() + 1, window->y());
}

TEST_F(MainForm, SideWindowsCoverEachOtherOnlyWhereAPersonHasLeftThemSo)
{
    const TSettingsKey area = Settings.OpenArea();
    for (const char* each : { "ViewPlayList", "ViewControlBox" })
        area.WriteBool(each, true);
    for (const bool overlap : { false, true }) {
        for (const char* each : { "PL", "CB" }) {
            area.WriteInteger(QString(each) + "LeftPos", 10);
            area.WriteInteger(QString(each) + "TopPos", 10);
            area.WriteInteger(QString(each) + "Corner", -1);
            area.WriteBool(QString(each) + "Overlaps", overlap);
        }
        const auto window = Started();
        const TSkinHost& skin = *window->Player().Skin;
        Until([] { return false; }, 700); // they settle
        EXPECT_EQ(skin.PlayListWindow->geometry().intersects(skin.ControlBoxWindow->geometry()), overlap);
    }
}

TEST_F(MainForm, WhereALargerSkinPutsASideWindowAsideNoPersonHasLeftItSo)
{
    const char* larger = "Default125.vsf";
    Ship(QString("Skins/") + larger, ReadFile(QString(TEST_FILES "/../../data/shipped/Skins/") + larger).value());
    const TSettingsKey area = Settings.OpenArea();
    for (const char* each : { "ViewPlayList", "ViewControlBox" })
        area.WriteBool(each, true);
    for (const char* each : { "PLLeftPos", "PLTopPos", "CBLeftPos" })
        area.WriteInteger(each, 0);
    area.WriteInteger("CBTopPos", 460); // below the list, as high as that is at 100 %
    for (const char* each : { "PLOverlaps", "CBOverlaps" })
        area.WriteBool(each, false);
    const auto window = Started();
    TSkinHost& skin = *window->Player().Skin;
    skin.SelectSkin(larger);
    Until([] { return false; }, 700); // they settle
    auto& list = dynamic_cast<TSideWindow&>(*skin.PlayListWindow);
    list.Place()->GoTo(TChosenPlace(list.Place()->Chosen())); // as between songs and films
    Until([] { return false; }, 700);
    EXPECT_FALSE(area.ReadBool("PLOverlaps"));
}

TEST_F(MainForm, AFilmOpensInTheChosenSize)
{
    TCommandLine line;
    line.Names = QStringList(Media("film.avi", "-f lavfi -i testsrc=s=600x300:d=60"));
    const auto sizeWith = [&](int mode) {
        Settings.OpenArea().WriteInteger("PlayScreenSize", mode);
        const auto window = Started(line);
        const QSize idle = window->size();
        const auto isThere = [&] { return mode != TWindowOptions::MaximisedWindow || window->isMaximized(); };
        Until([&] { return window->windowTitle().contains("film.avi") && window->size() != idle && isThere(); });
        return window->size();
    };
    const QSize ownSize = sizeWith(TWindowOptions::FilmSize);
    EXPECT_EQ(sizeWith(TWindowOptions::GivenSize) - ownSize, QSize(640 - 600, 480 - 300));
    EXPECT_EQ(sizeWith(TWindowOptions::MaximisedWindow), QGuiApplication::primaryScreen()->availableSize());
}

TEST_F(MainForm, SongsLeaveTheWindowAloneWhicheverHaveCovers)
{
    const QString cover = "-f lavfi -i sine=d=60 -f lavfi -i color=red:s=64x64:d=0.04 -map 0 -map 1"
                          " -disposition:v attached_pic";
    const QString covered = Media("covers/covered.mp3", cover),
                  plain = Media("covers/plain.mp3", "-f lavfi -i sine=d=60");
    for (const QStringList& songs :
        { QStringList { covered, plain, covered }, QStringList { plain, covered, plain } }) {
        TCommandLine line;
        line.Names = QStringList(songs[0]);
        const auto window = Started(line);
        ASSERT_TRUE(Plays(*window, songs[0]));
        const QRect place = window->geometry();
        window->showMinimized();
        for (const QString& song : songs.sliced(1)) {
            window->Player().Opening->PlayEntry(song);
            ASSERT_TRUE(Plays(*window, song));
            EXPECT_TRUE(window->isMinimized());
            window->showNormal();
            EXPECT_EQ(window->geometry(), place) << song.toStdString();
            window->showMinimized();
        }
    }
}

TEST_F(MainForm, AVisualisationOpensAFoldedWindowNoHigherThanUsual)
{
    const QString song = Media("covers/plain.mp3", "-f lavfi -i sine=d=60"),
                  next = Media("covers/next.mp3", "-f lavfi -i sine=d=60");
    TCommandLine line;
    line.Names = { song };
    const auto window = Started(line);
    ASSERT_TRUE(Plays(*window, song));
    const TPlayer& player = window->Player();
    ASSERT_TRUE(player.Frame->IsMinimumSize());

    player.Options<TVisualOptions>().NotUseVisOnTray.Set(0); // always
    player.Opening->PlayEntry(next);
    ASSERT_TRUE(Plays(*window, next));
    EXPECT_FALSE(player.Frame->IsMinimumSize());
    const QSize usual = player.Skin->IdleWindowSize(), stage = player.Layout->StageSize();
    EXPECT_NEAR(stage.height(), stage.width() * usual.height() / usual.width(), 1);

    player.Frame->ToggleMiniSize();
    player.Opening->PlayEntry(song);
    ASSERT_TRUE(Plays(*window, song));
    EXPECT_TRUE(player.Frame->IsMinimumSize()) << "as a person has left it";
}

TEST_F(MainForm, StopEndsTheSearchForAnEntryThatPlays)
{
    Settings.OpenArea().WriteBool("AutoPlayNextFile", true);
    QFile broken(Folder() + "/broken.mp3");
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly) && broken.write("no song") > 0 && broken.flush());
    TCommandLine line;
    line.Names = { broken.fileName(), Film() };
    const auto window = Started(line);
    const TPlayer& player = window->Player();
    ASSERT_TRUE(Until([&] { return player.Opening->IsRetrying(); }));
    EXPECT_TRUE(player.Menus->Click("N37"));
    EXPECT_FALSE(player.Opening->IsRetrying());
    EXPECT_FALSE(player.Menus->Find("N37")->IsEnabled());
}

TEST_F(MainForm, EndsAfterTheListAndSwitchesOff)
{
    const QString song = Media("song.wav", "-f lavfi -i sine=d=1");
    bool isOff = false;
    const auto machine = std::exchange(PowerOffMachine, [&] { isOff = true; });

    TCommandLine line;
    line.Names = QStringList(song);
    line.AtEnd = TCommandLine::PowerOff;
    const auto window = Started(line);
    QDialog* prompt = nullptr;
    EXPECT_TRUE(Until([&] { return (prompt = window->findChild<QDialog*>("PromptShutSystemForm")) != nullptr; }));
    EXPECT_FALSE(isOff);

    window->Player().Opening->PlayEntry(song); // somebody wants one more
    EXPECT_TRUE(Until([&] { return !window->findChild<QDialog*>("PromptShutSystemForm"); }));
    EXPECT_TRUE(Until([&] { return (prompt = window->findChild<QDialog*>("PromptShutSystemForm")) != nullptr; }));
    EXPECT_FALSE(isOff);
    if (prompt)
        prompt->accept();
    EXPECT_TRUE(isOff);
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(Settings.OpenArea().ReadInteger("AudioCompOperation"), 0); // it was meant for this time only
    PowerOffMachine = machine;
}

TEST_F(MainForm, AnHourToSwitchOffIsMeantForTheRunInWhichItWasChosen)
{
    Settings.OpenArea().WriteBool("UseOffTimer", true); // yesterday
    const auto& isDue = Settings.Options().Get<TWindowOptions>().UseOffTimer;
    const auto window = Started();
    EXPECT_FALSE(isDue);
    window->Player().Menus->Click("SystemShutdownMenu");
    window->ReloadSettings(); // as with a film that has a profile of its own
    EXPECT_TRUE(isDue);
}

TEST_F(MainForm, WhoStaysUpHasTheFilmBackWhereItWas)
{
    const auto window = Started(Line({ Film(), "/FULLSCREEN" }));
    ASSERT_TRUE(Plays(*window, Film()));
    const TPlayer& player = window->Player();
    player.Playback->SeekTo(60 * second);
    const auto goesOn = [&] { player.Playback->ResumePlayback(); };
    const auto cancels = [&] { window->findChild<QPushButton*>("CancelButton")->click(); };
    for (const std::function<void()>& answer : { std::function<void()>(cancels), std::function<void()>(goesOn) }) {
        player.Options<TWindowOptions>().ShutdownTimerVal.Set(QTime::currentTime().msecsSinceStartOfDay() / 1000);
        player.Menus->Click("SystemShutdownMenu");
        ASSERT_TRUE(Until(IsShutdownNear));
        EXPECT_TRUE(player.Now.IsPaused);
        answer();
        EXPECT_TRUE(Until([] { return !IsShutdownNear(); }));
        EXPECT_TRUE(player.Now.IsRunning && player.Frame->IsFullScreen());
        EXPECT_NEAR(double(player.Playback->GetMediaPosition()) / second, 60, 5);
    }
}

// A file manager starts the player once for each chosen file.
TEST_F(MainForm, StartsThatFollowAtOnceKeepTheirOrder)
{
    const QString song = Media("order/song.wav", "-f lavfi -i sine=d=30");
    const QString slow = Folder() + "/slow";
    Shell("mkdir -p " + slow + " && cd " + slow + " && seq -f %g.txt 3000 | xargs touch && cp " + song + " in.wav");
    const auto window = Started(Line({ song }));
    window->Obey(Line({ "/ADD", slow }));
    QStringList wanted { song, slow + "/in.wav" };
    for (const char* name : { "/z.mp3", "/y.mp3", "/x.mp3" }) {
        window->Obey(Line({ "/ADD", name }));
        wanted += name;
    }
    const TPlayList& list = *window->Player().PlayList;
    Until([&] { return list.Count() == wanted.size(); });
    QStringList listed;
    for (int i = 0; i < list.Count(); i++)
        listed += list.GetEntryFileName(i);
    EXPECT_EQ(listed.join(' ').toStdString(), wanted.join(' ').toStdString());
    EXPECT_TRUE(Plays(*window, song));
}

TEST_F(MainForm, APositionHoldsForItsOwnFilmOnly)
{
    const auto window = Started(Line({ "/START", "90000", Film() }));
    const TPlayer& player = window->Player();
    ASSERT_TRUE(Plays(*window, Film()));
    EXPECT_GE(player.Playback->GetMediaPosition(), 90 * second);

    window->Obey(Line({ "/START", "60000", "/nowhere/film.mkv" }));
    ASSERT_TRUE(Until([] { return QApplication::activeModalWidget() != nullptr; })); // it is said to be missing
    QApplication::activeModalWidget()->close();
    player.Opening->PlayEntry(Film());
    ASSERT_TRUE(Until([&] { return !player.Opening->IsUnderWay(); })); // the film has played on meanwhile
    ASSERT_TRUE(Plays(*window, Film()));
    EXPECT_LT(player.Playback->GetMediaPosition(), 30 * second);
}

TEST_F(MainForm, ALineNamesTheChannelThatIsHeard)
{
    const auto window = Started(Line({ "/CH:LEFT" }));
    const TPlaybackOptions& options = window->Player().Playback->Options;
    EXPECT_TRUE(options.AudioRmRight && !options.AudioRmLeft);
}

TEST_F(MainForm, ASecondStartMayNameTheLayoutToo)
{
    const auto window = Started();
    const auto& labels = window->Player().Skin->Layout().Labels;
    const auto before = labels.size();
    window->Obey(Line({ "/SKININI", "AudioSkin.ini" }));
    EXPECT_GT(labels.size(), before);
}

TEST_F(MainForm, ADiscThatIsNamedStartsWhereAskedAndOneThatIsMissingEndsNothing)
{
    const QString subtitle = Folder() + "/words.srt";
    ASSERT_TRUE(WriteFile(subtitle, "1\n00:00:01,000 --> 00:00:02,000\nHello\n"));
    const auto window = Started(Line({ "/DVD", Film(), "/START", "90000", "/SUB", subtitle }));
    const TPlayer& player = window->Player();
    ASSERT_TRUE(Plays(*window, Film()));
    EXPECT_GE(player.Playback->GetMediaPosition(), 90 * second);
    EXPECT_EQ(player.Subtitles->GetSubtitleTrack()->FileName, subtitle);

    window->Obey(Line({ "/DVD" }));
    ASSERT_TRUE(Until([] { return QApplication::activeModalWidget() != nullptr; })); // there is no drive
    QApplication::activeModalWidget()->close();
    EXPECT_TRUE(player.Now.IsRunning && player.Now.FileName == Film());
}

TEST_F(MainForm, AStartWithNothingToDoGoesOnOrAsks)
{
    Settings.OpenIdentity().WriteString("LastFileName", Film());
    Settings.OpenIdentity().WriteInteger("LastPosition", 6000);
    Settings.OpenArea().WriteInteger("InitOperation_1", TWindowOptions::GoOn);
    {
        const auto window = Started(Line({ "/FULLSCREEN" }));
        ASSERT_TRUE(Plays(*window, Film()));
        EXPECT_GE(window->Player().Playback->GetMediaPosition(), 60 * second);
    }
    Settings.OpenArea().WriteInteger("InitOperation_1", TWindowOptions::GoOnWithSound);
    const QString song = Media("song.wav", "-f lavfi -i sine=d=1");
    for (const QString& last : { song, Film() }) {
        Settings.OpenIdentity().WriteString("LastFileName", last);
        const auto window = Started();
        EXPECT_EQ(Until([&] { return !window->Player().Now.FileName.isEmpty(); }, 3000), last == song);
    }
    Settings.OpenArea().WriteInteger("InitOperation_1", TWindowOptions::AskWithLastFile);
    const auto window = Started();
    TFileDialog* dialog = nullptr;
    ASSERT_TRUE(Until([&] { return (dialog = OpenForm<TFileDialog>(*window)) != nullptr; }));
    EXPECT_EQ(dialog->Chosen(), QStringList(Film()));
}

TEST_F(MainForm, MusicGoesOnAtTheStartWhateverItIsCalled)
{
    Settings.OpenArea().WriteInteger("InitOperation_1", TWindowOptions::GoOnWithSound);
    const QString song = Media("song.mp4", "-f lavfi -i sine=d=60"); // like a film
    ASSERT_TRUE(Plays(*Started(Line({ song })), song));
    EXPECT_TRUE(Until([&, window = Started()] { return window->Player().Now.FileName == song; }, 5000));
}

TEST_F(MainForm, SubtitlesThatWereUsedFindTheirFilmAgain)
{
    const QString film = Film(), subtitle = Folder() + "/words.srt";
    ASSERT_TRUE(WriteFile(subtitle, "1\n00:00:01,000 --> 00:00:02,000\nHello\n"));
    Settings.OpenArea().WriteBool("KeepLastCaption", true);
    const auto window = Started(Line({ "/SUB", subtitle, film }));
    ASSERT_TRUE(Plays(*window, film));

    TPlayer player = window->Player();
    player.Opening->EnterIdleState();
    player.Now = {};
    THistory(player, Settings).RecentSubtitleClick(subtitle);
    ASSERT_TRUE(Plays(*window, film));
    EXPECT_EQ(player.Subtitles->GetSubtitleTrack()->FileName, subtitle);
}

TEST_F(MainForm, ALabelShowsTheVerseAndThenTheTitleAgain)
{
    const QString song = Media("verses/song.wav", "-f lavfi -i sine=r=8000:d=120");
    ASSERT_TRUE(WriteFile(Folder() + "/verses/song.lrc", "[00:00.00]the very first and very long verse\n[01:00.00]\n"));
    const auto window = Started(Line({ song }));
    ASSERT_TRUE(Plays(*window, song));
    TSkinHost& skin = *window->Player().Skin;
    TSkinLabel& label = *skin.Layout().Labels.at(0);
    label.Tag = LabelCaptionWithMsg;
    EXPECT_TRUE(Until([&] { return label.Caption().endsWith("long verse"); }));
    window->Player().Playback->SeekTo(70 * second);
    EXPECT_TRUE(Until([&] { return label.Caption() == skin.TitleText(); }));
}

TEST_F(MainForm, AnotherSetOfOptionsReachesEveryRoom)
{
    const auto window = Started();
    Settings.SelectProfile("Night");
    const TSettingsKey night = Settings.OpenArea();
    for (const char* name : { "AduioPhaseInvert", "laFsstMPEG2", "AutoCalPersist", "NoDisplaySkinTooltip" })
        night.WriteBool(name, true);
    night.WriteInteger("PersistScreen", 4);
    night.WriteInteger("VideoCompOperation", TPlayback::PowerOffAtEnd);
    night.WriteString("CurrentKeyName", "*Mine");
    const QRect place = window->geometry();
    window->ReloadSettings();

    EXPECT_TRUE(window->Player().Options<TAudioOptions>().AduioPhaseInvert
        && window->Player().Options<TDecoderOptions>().LaFsstMPEG2);
    EXPECT_TRUE(window->Player().Skin->Options().NoDisplaySkinTooltip);
    EXPECT_EQ(window->Player().Options<TGeometryOptions>().PersistScreen, 0);
    EXPECT_EQ(window->Player().Options<TCommandOptions>().RemoteKeySection(), "MineVTLRemoteKey");
    EXPECT_EQ(night.ReadInteger("VideoCompOperation"), TPlayback::StopAtEnd); // it was meant for once
    EXPECT_EQ(window->geometry(), place);
    window->Player().Options<TAudioOptions>().AudioAmp.Set(1500);
    EXPECT_EQ(night.ReadInteger("AudioAmp"), 1500);
}

TEST_F(MainForm, OneProblemIsShownAtATimeWithoutPasswordsUntilSomethingPlays)
{
    const auto window = Started();
    const auto boxes = [] {
        QStringList texts;
        for (const QWidget* each : QApplication::topLevelWidgets()) {
            if (qobject_cast<const QDialog*>(each) && each->isVisible())
                texts += each->findChildren<QLabel*>().last()->text();
        }
        return texts;
    };
    IEngineHost& host = *window->Player().Host;
    host.ShowTitle("[1/2] http://me:secret@host/a@b");
    EXPECT_EQ(window->windowTitle(), "[1/2] http://me@host/a@b — The Vantorel");
    host.ShowProblem("first");
    host.ShowProblem("http://me:sec@ret@host/\nfails");
    EXPECT_EQ(boxes(), QStringList("http://me@host/\nfails"));
    window->Obey(Line({ Film() }));
    ASSERT_TRUE(Plays(*window, Film()));
    EXPECT_EQ(boxes(), QStringList());
}

TEST_F(MainForm, APlayerOnDiscsAsksForTheNextAndPlaysIt)
{
    const auto insertDisc = [this](const QString& song, const QByteArray& question) {
        Shell("rm -f " + ProgramFolder() + "/*.wav");
        Ship("Autorun.inf", "[Vantorel]\nInsertNextMsg=" + question);
        Shell("cp " + Media("short.wav", "-f lavfi -i sine=d=0.3") + " " + ProgramFolder() + song);
    };
    QDialog* box = nullptr;
    const auto question = [&] {
        Until(
            [&] {
                box = nullptr;
                for (QWidget* each : QApplication::topLevelWidgets()) {
                    if (qobject_cast<QDialog*>(each) && each->isVisible())
                        box = static_cast<QDialog*>(each);
                }
                return box != nullptr;
            },
            15000);
        return box ? box->findChildren<QLabel*>().last()->text().toStdString() : "";
    };
    insertDisc("/one.wav", "Disc 2, please");
    const TProfile onDisc;
    TTranslator texts(Settings);
    TMainForm window(onDisc, Settings, texts);
    window.Start({});
    ASSERT_EQ(question(), "Disc 2, please");
    EXPECT_TRUE(window.Player().Now.FileName.isEmpty()); // or the drive would keep its disc

    insertDisc("/two.wav", "Disc 3, please");
    box->reject();
    ASSERT_EQ(question(), "Disc 3, please");
    EXPECT_TRUE(window.Player().PlayList->LastPlayedFile().endsWith("/two.wav"));
    delete box;
}

TEST_F(MainForm, WhatHoldsForThisRunOutlivesAnotherSetOfOptions)
{
    const auto window = Started();
    TCommandLine line;
    line.AtEnd = TCommandLine::Exit;
    window->Obey(line);
    TPlayback& playback = *window->Player().Playback;
    playback.ChangePlaybackRate(500);
    Settings.SelectProfile("Night");
    window->ReloadSettings();
    EXPECT_EQ(playback.GetAlbumPlayMode(), TPlayback::ExitAtEnd);
    EXPECT_EQ(playback.Options.AudioPitch, 1500);
}

TEST_F(MainForm, TheWheelGoesByTheKeysThatAreHeld)
{
    const struct {
        Qt::KeyboardModifiers Held;
        const char *Inverse, *Action;
    } rows[] = {
        { Qt::NoModifier, "InverseWheel1", "UserDefineMouseKey7" },
        { Qt::AltModifier, "InverseWheel2", "UserDefineMouseKey8" },
        { Qt::ControlModifier, "InverseWheel3", "UserDefineMouseKey9" },
        { Qt::ShiftModifier, "InverseWheel4", "UserDefineMouseKey10" },
        { Qt::AltModifier | Qt::ControlModifier, "InverseWheel5", "UserDefineMouseKey11" },
        { Qt::AltModifier | Qt::ShiftModifier, "InverseWheel6", "UserDefineMouseKey12" },
        { Qt::ShiftModifier | Qt::ControlModifier, "InverseWheel7", "UserDefineMouseKey13" },
    };
    const auto window = Started();
    TPlayback& playback = *window->Player().Playback;
    for (const auto& row : rows) {
        constexpr int volumeAction = 1;
        Settings.SelectProfile(row.Action);
        Settings.OpenArea().WriteInteger(row.Action, volumeAction);
        for (const bool isInverse : { false, true }) {
            Settings.OpenArea().WriteBool(row.Inverse, isInverse);
            window->ReloadSettings();
            playback.SetVolume(50);
            QWheelEvent away({}, {}, {}, { 0, 120 }, Qt::NoButton, row.Held, Qt::NoScrollPhase, false);
            QApplication::sendEvent(window.get(), &away);
            QWheelEvent sideways({}, {}, {}, { 120, 0 }, Qt::NoButton, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(window.get(), &sideways); // by a hand on a touchpad
            EXPECT_EQ(playback.Options.VolumeLevel, isInverse ? 45 : 55) << row.Action;
        }
    }
}

TEST_F(MainForm, TheMouseSlidesFromOneMenuButtonToTheNext)
{
    const auto window = Started();
    TSkinButton *first = nullptr, *next = nullptr, *plain = nullptr;
    for (QWidget* each : window->findChildren<QWidget*>()) {
        auto* button = dynamic_cast<TSkinButton*>(each);
        if (button && button->Tag == CommandNumberByName(u"MainMenu"))
            first = button;
        else if (button && button->Tag == CommandNumberByName(u"MinCmd"))
            next = button;
        else if (button && button->Tag == CommandNumberByName(u"ExitCmd"))
            plain = button;
    }
    ASSERT_TRUE(first && next && plain);
    first->Tag = next->Tag = CommandNumberByName(u"OpenMenu"); // the default skin has only the main menu's
    const auto moveTo = [](const QWidget& button) {
        const QPoint mouse = button.mapToGlobal(button.rect().center());
        QWidget* menu = QApplication::activePopupWidget();
        QMouseEvent move(QEvent::MouseMove, menu->mapFromGlobal(mouse), mouse, Qt::NoButton, {}, {});
        QApplication::sendEvent(menu, &move);
    };
    const auto opensBelow = [](const QWidget& button) {
        return Until([&] {
            const QWidget* menu = QApplication::activePopupWidget();
            return menu && menu->geometry().contains(button.mapToGlobal(QPoint(10, button.height() + 10)));
        });
    };
    window->setGeometry(0, 0, 600, 400);
    first->Click();
    ASSERT_TRUE(opensBelow(*first));
    moveTo(*plain);
    ASSERT_TRUE(opensBelow(*first));
    moveTo(*next);
    EXPECT_TRUE(opensBelow(*next));
    EXPECT_TRUE(window->isVisible());
}

TEST_F(MainForm, MarkedSongsGoIntoANewListEvenIfTheNextOneBeginsMeanwhile)
{
    const auto window = Started();
    const TPlayer& player = window->Player();
    TPlayList& list = *player.PlayList;
    list.AddEntries({ { "/a.mp3" }, { "/b.mp3" }, { "/c.mp3" } });
    list.Select({ 0, 1 });
    player.PlayListSide->Commands().Click("N30");
    QWidget* question = QApplication::activeModalWidget();
    ASSERT_NE(question, nullptr);
    list.SelectRow(2); // as the next song does
    question->findChild<QLineEdit*>()->setText("Evening");
    question->findChild<QPushButton*>("OkButton")->click();
    ASSERT_TRUE(Until([&] { return player.Albums->AlbumName() == "Evening"; }));
    EXPECT_EQ(list.Count(), 2);
    EXPECT_EQ(list.IndexOfFile("/c.mp3"), -1);
}

TEST_F(MainForm, AnOpenMenuThrowsAwayTheFileThatPlayedWhenItOpened)
{
    const QString seen = Folder() + "/seen.avi", next = Folder() + "/next.avi";
    ASSERT_TRUE(QFile::copy(Film(), seen) && QFile::copy(Film(), next));
    TCommandLine line;
    line.Names = { seen };
    const auto window = Started(line);
    ASSERT_TRUE(Plays(*window, seen));
    const TPlayer& player = window->Player();
    QMenu menu;
    player.Menus->Fill(menu, *player.Menus->FindFixed("PlaylistPopupMenu"));
    player.Menus->FillAhead(menu, 1);
    player.Opening->PlayEntry(next);
    ASSERT_TRUE(Plays(*window, next));
    EXPECT_TRUE(player.Menus->FindFixed("N399")->IsVisible()); // a skin may have it in a menu of its own
    menu.findChild<QAction*>("N399")->trigger();
    EXPECT_TRUE(Until([&] { return !QFile::exists(seen); }));
    EXPECT_TRUE(QFile::exists(next));
}

TEST_F(MainForm, NoSongTakesItsAlbumToTheTrash)
{
    const auto window = Started();
    const TPlayer& player = window->Player();
    TPlayList& list = *player.PlayList;
    const auto canDelete = [&] {
        const bool canAsk = player.Menus->FindFixed("N297")->IsEnabled();
        EXPECT_EQ(player.Menus->FindFixed("N399")->IsEnabled(), canAsk);
        return canAsk;
    };
    const QString film = Film(), inCapitals = FolderOfFile(film) + NameInFolder(film).toUpper();
    const std::pair<QStringList, bool> lists[] = {
        // of each the first entry plays
        { { "<10,20>" + film }, false }, { { "<0,0>" + film, "<10,20>" + film }, false }, // the sheet has a wrong time
        { { "<0,0>" + inCapitals, "<10,20>" + inCapitals }, false },
        { { "<0,0>" + film, "<0,0>" + film }, false }, // it has none at all
        { { film, "<10,20>" + film }, false },         // as "next" finds it in the folder
        { { "<0,0>" + film, film }, true },            // a file for each song
    };
    for (const auto& [songs, isFile] : lists) {
        player.Opening->EnterIdleState();
        std::vector<TPlayListEntry> entries;
        for (const QString& song : songs)
            entries.push_back({ song });
        list.SetEntries(std::move(entries));
        player.Opening->PlayEntry(songs[0]);
        ASSERT_TRUE(Until([&] { return player.Now.IsRunning; }));
        EXPECT_EQ(canDelete(), isFile) << songs.join(' ').toStdString();
    }
    list.Clear(); // as another list does that is shown meanwhile
    EXPECT_FALSE(canDelete());
}

TEST_F(MainForm, PicturesOfAFilmAreNotSavedAsText)
{
    const auto window = Started();
    const TPlayer& player = window->Player();
    player.Opening->PlayEntry(Film());
    ASSERT_TRUE(Plays(*window, Film()));
    const auto canCopy = [&] { return player.Menus->FindFixed("N457")->IsEnabled(); };
    player.Subtitles->Change([](TSubtitleSet& set) { set.Current().InitPictureTrack("eng"); });
    EXPECT_FALSE(canCopy());
    player.Subtitles->Change([](TSubtitleSet& set) { set.Current().FileName = "/film.idx"; });
    EXPECT_TRUE(canCopy());
}
