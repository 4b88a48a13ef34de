// The main window under the hand: drags at its edges, buttons and the wheel.
#include "app/start/Profile.h"
#include "audio/AudioOptions.h"
#include "commands/MessageOptions.h"
#include "core/settings/StoredPlace.h"
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/discs/DvdOpening.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/visual/Visualization.h"
#include "forms/controlbox/ControlBoxForm.h"
#include "forms/controlbox/ControlBoxSide.h"
#include "forms/playlist/PlayListSide.h"
#include "platform/disc/DvdNavigator.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinPanel.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/ModePositions.h"
#include "skin/window/MouseOptions.h"
#include "skin/window/SideWindow.h"
#include "skin/window/WindowOptions.h"
#include "tests/TwoMonitors.h"
#include "tests/app/ByHand.h"
#include "tests/app/actions/Actions.h"
#include "tests/disc/Discs.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"
#include "video/transform/VideoTransform.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

QWidget* DesktopGround()
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto isGround = [](const QWidget* window) { return window->objectName() == u"DesktopGround"; };
    const auto ground = std::ranges::find_if(windows, isGround);
    return ground == windows.end() ? nullptr : *ground;
}

class Window : public FreshMachine {
protected:
    Window()
    {
        form.Start({});
        trial.Enter(Film);
        player.Frame->ResizeForVideo({ 480, 360 });
        player.Frame->SetPlace({ { 150, 150 }, form.size() });
    }

    void Send(QEvent::Type type, QPoint onScreen)
    {
        QWidget& under = isOnBorder ? static_cast<QWidget&>(form) : player.Skin->MainPanel();
        QMouseEvent event(type, under.mapFromGlobal(onScreen), onScreen, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&under, &event);
    }
    void Drag(QPoint from, QPoint by)
    {
        Send(QEvent::MouseButtonPress, from);
        Send(QEvent::MouseMove, from + by);
        Send(QEvent::MouseButtonRelease, from + by);
    }

    bool isOnBorder = false;
    TFarewell farewell;
    TProfile profile;
    TTranslator translator { Settings };
    TMainForm form { profile, Settings, translator };
    TTrial trial { form, {} };
    TPlayer& player = trial.Player;
};

} // namespace

TEST_F(Window, EveryEdgeKeepsTheRatioAndLeavesTheOppositeOne)
{
    player.Layout->Options.PersistScreen.Set(Ratio4To3);
    player.Layout->Options.UseFrameForPersist.Set(true);
    const QRect start = form.geometry();
    for (const QPoint side :
        { QPoint(-1, -1), { 0, -1 }, { 1, -1 }, { -1, 0 }, { 1, 0 }, { -1, 1 }, { 0, 1 }, { 1, 1 } }) {
        SCOPED_TRACE(testing::Message() << side.x() << ", " << side.y());
        player.Frame->SetPlace(start);
        const int columns[] = { start.left(), start.center().x(), start.right() };
        const int rows[] = { start.top(), start.center().y(), start.bottom() };
        Drag({ columns[side.x() + 1], rows[side.y() + 1] }, { side.x() * 40, side.y() * 30 });
        EXPECT_EQ(form.geometry(),
            start.marginsAdded(
                { side.x() < 0 ? 40 : 0, side.y() < 0 ? 30 : 0, side.x() < 0 ? 0 : 40, side.y() < 0 ? 0 : 30 }));
    }
}

TEST_F(Window, ABareBorderSizesAndHasLongCorners)
{
    constexpr int withoutPanels = 2;
    player.Skin->SetControlMenuType(withoutPanels);
    const QRect start = form.geometry();
    isOnBorder = true;
    Drag(start.bottomRight() - QPoint(10, 0), { 40, 30 });
    EXPECT_EQ(form.geometry(), start.adjusted(0, 0, 40, 30));
}

TEST_F(Window, PanelsComeOutWhereNothingDrawsControlsIntoThePicture)
{
    constexpr int onlyInPicture = 2;
    player.Skin->SetControlMenuType(onlyInPicture);
    const QPoint top(form.width() / 2, 5);
    QCursor::setPos(form.mapToGlobal(top));
    const auto isOut = [&] {
        const QWidget* const there = form.childAt(top);
        return there && there != &player.Skin->MainPanel() && !player.Skin->MainPanel().isAncestorOf(there);
    };
    EXPECT_FALSE(Until(isOut, 500));
    player.Renderers->Options.FastestMode.Set(true);
    player.Renderers->SetUpAgain();
    EXPECT_TRUE(Until(isOut));
}

TEST_F(Window, ASongsWindowOpensForControlsThatAreOnlyInThePicture)
{
    trial.Open(Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120"));
    ASSERT_TRUE(Until([&] { return player.Frame->IsMinimumSize(); }));
    player.Skin->SetControlMenuType(TSkinOptions::OnlyInPicture);
    EXPECT_GT(form.height(), 200);
    EXPECT_TRUE(player.Now.HasPicture);
    player.Skin->SetControlMenuType(0);
    EXPECT_TRUE(player.Frame->IsMinimumSize());
}

TEST_F(Window, ASongsWindowOpensForControlsThatAFilmHasPutIntoThePicture)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    trial.Open(song);
    ASSERT_TRUE(Until([&] { return player.Frame->IsMinimumSize(); }));
    trial.Enter(Film);
    player.Skin->SetControlMenuType(TSkinOptions::OnlyInPicture);
    trial.Open(song);
    EXPECT_GT(form.height(), 200);
    form.resize(640, 120);
    trial.Enter(Film);
    trial.Open(song);
    EXPECT_EQ(form.height(), 120) << "what a person has made low stays so";
}

TEST_F(Window, AFoldedWindowOpensForControlsThatWereMeanwhilePutIntoThePicture)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    const auto isOpen = [this] { return player.Frame->IsNormal() && form.height() > 200; };
    trial.Open(song);
    player.Skin->ChangeLayout("AudioShade.ini");
    player.Frame->EnterFullScreen();
    player.Skin->SetControlMenuType(TSkinOptions::OnlyInPicture);
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until(isOpen)) << "after a full screen";
    player.Skin->SetControlMenuType(0);
    EXPECT_TRUE(player.Frame->IsMinimumSize());
    trial.Enter(Film);
    player.Skin->SetControlMenuType(TSkinOptions::OnlyInPicture);
    trial.Open(song);
    EXPECT_TRUE(isOpen()) << "after a film";
}

TEST_F(Window, ASongThatIsUnfoldedInAFullScreenHasItsWindowBack)
{
    trial.Open(Media("unfolds.wav", "-f lavfi -i sine=r=8000:d=120"));
    constexpr QSize whole(700, 500);
    form.resize(whole);
    player.Skin->ChangeLayout("AudioShade.ini");
    ASSERT_LT(form.height(), 100);
    player.Frame->EnterFullScreen();
    player.Skin->ChangeLayout("Skin.ini");
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return form.size() == whole; }));
}

TEST_F(Window, AVisualComesBackWhenASongsWindowIsUnfolded)
{
    trial.Open(Media("first.wav", "-f lavfi -i sine=r=8000:d=120"));
    player.Visuals->StartVisualization();
    form.resize(700, 500);
    player.Skin->ChangeLayout("AudioShade.ini");
    trial.Open(Media("second.wav", "-f lavfi -i sine=r=8000:d=120"));
    player.Skin->ChangeLayout("Skin.ini");
    EXPECT_EQ(form.height(), 500);
    EXPECT_TRUE(player.Visuals->IsRunning());
}

TEST_F(Window, TheStageThatASongTookComesBack)
{
    trial.Open(Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120"));
    ASSERT_TRUE(Until([&] { return player.Frame->IsMinimumSize(); }));
    player.Frame->SetPlace({ { 77, 150 }, form.size() });
    ASSERT_TRUE(Until([&] { return Settings.OpenArea().ReadInteger("LeftPos") == 77; }));
    EXPECT_GT(Settings.OpenArea().ReadOptionInteger("HeightLen", 1), 0); // for the next start
    player.Commands->Run(u"CloseCmd");
    EXPECT_TRUE(Until([&] { return player.Now.FileName.isEmpty() && !player.Frame->IsMinimumSize(); }));
}

TEST_F(Window, ASongAfterALargeFilmFindsItsFoldedWindow)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    const auto isFolded = [this] { return player.Frame->IsNormal() && player.Frame->IsMinimumSize(); };
    trial.Open(song);
    ASSERT_TRUE(isFolded());
    for (const bool isFull : { false, true }) {
        trial.Enter(Film);
        isFull ? player.Frame->EnterFullScreen() : player.Frame->Maximise();
        trial.Open(song);
        EXPECT_TRUE(isFolded()) << isFull;
    }
}

TEST_F(Window, TheFirstSongTakesNoWidthFromAFilmThatFillsTheScreen)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    const int usual = player.Skin->IdleWindowSize().width() + player.Skin->PanelsExtent().width();
    player.Frame->SetPlace(QRect(0, 0, usual + 200, form.height()));
    ASSERT_GT(form.width(), usual);
    trial.Open(Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120"));
    EXPECT_EQ(form.width(), usual);
}

TEST_F(Window, AFilmAskedForInFullScreenAfterASongLeavesItForItsOwnPlace)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    player.Options<TWindowOptions>().PlayScreenSize.Set(TWindowOptions::CurrentSize);
    const QRect place = form.geometry();
    trial.Open(Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120"));
    ASSERT_TRUE(player.Frame->IsMinimumSize());
    player.Frame->EnterFullScreen();
    player.Skin->FullScreenIsForNextItem();
    trial.Enter(Film);
    ASSERT_TRUE(player.Frame->IsFullScreen());
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return form.geometry() == place; }, 5000)) << form.height();
}

TEST_F(Window, ASongIsSeenWhereAFilmReachedAboveTheScreen)
{
    player.Frame->SetPlace({ { 150, -300 }, form.size() });
    trial.Open(Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120"));
    EXPECT_TRUE(player.Frame->IsMinimumSize());
    EXPECT_TRUE(form.screen()->availableGeometry().contains(form.geometry()));
}

TEST_F(Window, WhatOpensWhileItIsMinimisedComesBackInItsOwnPlace)
{
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    const QPoint ofFilms(150, 150), ofSongs(60, 320);
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    trial.Open(song);
    player.Frame->SetPlace({ ofSongs, form.size() });
    for (const bool isInTray : { false, true }) {
        trial.Enter(Film);
        EXPECT_EQ(form.pos(), ofFilms);
        player.Frame->Minimise();
        ASSERT_TRUE(Until([&] { return form.isMinimized(); }));
        form.setHidden(isInTray);
        trial.Open(song);
        player.Frame->ActivateByClick();
        EXPECT_TRUE(Until([&] { return form.pos() == ofSongs && player.Frame->IsMinimumSize(); })) << isInTray;
    }
}

TEST_F(Window, WhoHidesThePlayerWhileAFilmOpensNeitherSeesNorHearsIt)
{
    const auto hideAtOnce = [&](const QString& film) {
        player.Opening->OpenFileList({ film });
        ASSERT_TRUE(player.Opening->IsUnderWay());
        player.Mouse->RunMouseAction(TWindowMouse::MinimiseAndPause);
        ASSERT_TRUE(Until([&] { return !player.Opening->IsUnderWay(); }));
    };
    const QString film = Media("opens.mkv", "-f lavfi -i testsrc=s=320x240:r=5:d=60"),
                  broken = Folder() + "/broken.avi";
    hideAtOnce(film);
    EXPECT_TRUE(Until([&] { return player.Now.IsPaused; }, 2000));
    EXPECT_TRUE(form.isMinimized());

    form.showNormal();
    ASSERT_TRUE(WriteFile(broken, "no film"));
    hideAtOnce(broken);
    player.Opening->OpenFileList({ film });
    EXPECT_TRUE(Until([&] { return player.Now.IsRunning && !form.isMinimized(); }))
        << "only what opened then is hidden";
}

TEST_F(Window, AMinimisedPlaylistWaitsForItsNewPlace)
{
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    player.PlayListSide->SetShown(true);
    QWidget& list = *player.Skin->PlayListWindow;
    trial.Open(song);
    const QPoint ofSongs(20, 490), ofFilms(300, 490); // below the main window
    PutByHand(&list, QRect(ofSongs, QSize(360, 300)));
    trial.Enter(Film);
    PutByHand(&list, ofFilms);
    list.setWindowState(Qt::WindowMinimized); // as window managers do with the main one
    ASSERT_TRUE(Until([&] { return list.isMinimized(); }));
    trial.Open(song);
    EXPECT_TRUE(list.isMinimized());
    EXPECT_EQ(list.pos(), ofFilms);
    trial.Enter(Film); // the song has kept its place
    trial.Open(song);
    list.setWindowState(Qt::WindowNoState);
    EXPECT_EQ(list.pos(), ofSongs);
}

TEST_F(Window, AFilmAfterASongStaysAwayFromAnotherWindowsFullScreen)
{
    player.Options<TSkinOptions>().RestoreAudioPos.Set(true);
    player.Options<TWindowOptions>().PlayScreenSize.Set(TWindowOptions::CurrentSize);
    trial.Enter(Film);
    const QSize sizeOfFilms = form.size();
    const QString song = Media("shrinks.wav", "-f lavfi -i sine=r=8000:d=120");
    trial.Open(song);
    const TSettingsKey places = Settings.OpenIdentity();
    places.WriteBool("VideoISFull", true);
    const pid_t other = fork(); // the same program
    if (other == 0) {
        pause();
        _exit(0);
    }
    places.WriteInteger("VideoProcess", other);
    trial.Enter(Film);
    EXPECT_FALSE(player.Frame->IsFullScreen());
    EXPECT_EQ(form.size(), sizeOfFilms);

    trial.Open(song);
    const QPoint place = form.pos();
    player.Frame->EnterFullScreen();
    places.WriteInteger("VideoProcess", other);
    trial.Enter(Film);
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return form.pos() == place; })) << form.x() << ", " << form.y();
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
}

TEST_F(Window, NobodySeesItInTheTrayWhateverTheWindowManagerCallsIt)
{
    const auto isUnseen = [this] { return player.Visuals->Stage().IsMinimised; };
    player.Frame->Minimise();
    ASSERT_TRUE(Until([&] { return form.isMinimized(); }));
    form.hide();
    form.setWindowState(Qt::WindowNoState);
    EXPECT_TRUE(isUnseen());
    player.Frame->ActivateByClick();
    EXPECT_TRUE(Until([&] { return !isUnseen(); }));
}

TEST_F(Window, KeepsAFilmsSizeWhereNothingIsToBeRestored)
{
    player.Options<TOpeningOptions>().RestoreNormal.Set(false);
    const QRect place = form.geometry();
    player.Commands->Run(u"CloseCmd");
    ASSERT_TRUE(Until([&] { return player.Now.FileName.isEmpty(); }));
    EXPECT_EQ(form.geometry(), place);
}

// A window manager's tile has any shape.
TEST_F(Window, APictureKeepsItsShapeWhereTheFrameCouldNot)
{
    player.Layout->Options.PersistScreen.Set(Ratio4To3);
    player.Layout->Options.UseFrameForPersist.Set(true);
    const auto picture = [&] { return player.Layout->GetVideoRect().value_or(QRect()).size(); };
    ASSERT_EQ(picture(), player.Layout->StageSize());
    form.resize(form.size() + QSize(0, 120));
    ASSERT_TRUE(Until([&] { return player.Layout->StageSize() == QSize(480, 480); }));
    EXPECT_EQ(picture(), QSize(480, 360));
}

TEST_F(Window, AKeptRatioLeavesTheControlsOnTheScreen)
{
    const QRect screen = form.screen()->availableGeometry();
    player.Layout->Options.CustomHeight.Set(player.Layout->Options.CustomWidth);
    player.Layout->Options.PersistScreen.Set(UserRatio);
    player.Layout->Options.UseFrameForPersist.Set(true);
    player.Frame->ResizeForVideo(screen.size());
    EXPECT_EQ(form.height(), screen.height());
    EXPECT_EQ(player.Layout->StageSize().width(), player.Layout->StageSize().height());

    const int high = form.height() * 3 / 4; // a square as wide would reach below the screen
    player.Frame->SetPlace({ 0, screen.height() - high, high, high });
    EXPECT_TRUE(screen.contains(form.geometry()));
}

static QString FlaggedFilm() // with another shape than its pixels have
{
    return Media("flagged.mkv", "-f lavfi -i testsrc=s=720x480:r=1:d=60 -aspect 16:9 -preset ultrafast");
}

TEST_F(Window, AFilmThatOpensInFullScreenHasItsSizeAfterwards)
{
    player.Frame->EnterFullScreen();
    trial.Open(FlaggedFilm());
    EXPECT_TRUE(form.isFullScreen());
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return player.Layout->StageSize().height() == 480; }));
}

TEST_F(Window, NamesWhatAnEarlierFilmHasLeftOn)
{
    player.Options<TVideoFilterSettings>().GrayScaleFilter.Set(true);
    player.Options<TPlaybackOptions>().AudioRmLeft.Set(true);
    player.Options<TAudioOptions>().AudioRemoveVoice.Set(true);
    trial.Open(FlaggedFilm());
    EXPECT_TRUE(Until([&] {
        const QString text = player.Messages->Text();
        return std::ranges::all_of(std::array { "N119", "N439", "N149" },
            [&](const char* row) { return text.contains(player.Menus->Caption(row)); });
    }));
}

TEST_F(Window, ASongThatPlaysIntoNothingSaysSo)
{
    auto& devices = player.Options<TSoundDeviceOptions>();
    devices.SoundDeviceIds.Set("1\tnull\tNothing\n");
    devices.AudioOutDevice.Set(1);
    trial.Open(Media("unheard.wav", "-f lavfi -i sine=d=60"));
    EXPECT_TRUE(Until([&] { return player.Messages->Text().contains(player.Menus->Caption("AudioRenSelMenu")); }));
}

TEST_F(Window, ADeadChannelLeavesFullScreenAndItsKeysAlone)
{
    player.Frame->EnterFullScreen();
    player.Opening->PlayEntry("http://127.0.0.1:9/dead.ts");
    ASSERT_TRUE(Until([&] { return player.Now.FileName.isEmpty(); }));
    EXPECT_TRUE(form.isFullScreen());
    EXPECT_FALSE(QApplication::activeModalWidget());
    EXPECT_TRUE(player.Messages->Text().contains("dead.ts"));

    player.Opening->OpenFileList({ "/mnt/late/film.mkv" }); // its disk isn't there yet
    EXPECT_TRUE(Until([&] { return player.Messages->Text().contains("film.mkv"); }));
    EXPECT_TRUE(form.isFullScreen());
}

TEST_F(Window, InFullScreenWhatNobodyWouldSeeOverThePictureComesInABox)
{
    const auto closesBox = [] {
        QWidget* box = QApplication::activeModalWidget();
        return box && box->close();
    };
    player.Frame->EnterFullScreen();
    player.Options<TMessageOptions>().VisibleMessage.Set(true);
    player.Host->ShowProblem("said");
    EXPECT_FALSE(closesBox());
    player.Host->ShowLoss("not saved");
    trial.Open(FlaggedFilm()); // which doesn't take it away
    EXPECT_TRUE(closesBox());
    player.Options<TMessageOptions>().VisibleMessage.Set(false);
    player.Host->ShowProblem("silent");
    EXPECT_TRUE(closesBox());
}

// The toolkit would bring it back for its new size.
TEST_F(Window, AFilmLeavesItMinimised)
{
    player.Options<TWindowOptions>().RestoreTrayVideo.Set(false);
    player.Frame->Minimise();
    const QSize before = form.size();
    trial.Open(FlaggedFilm());
    EXPECT_TRUE(form.isMinimized());
    EXPECT_EQ(form.size(), before);
    player.Frame->ActivateByClick();
    EXPECT_TRUE(Until([&] { return player.Layout->StageSize().height() == 480; }));
}

TEST_F(Window, AFilmThatFollowsInTheTrayLeavesFullScreenForTheOldPlace)
{
    player.Options<TWindowOptions>().RestoreTrayVideo.Set(false);
    const QPoint before = form.pos();
    player.Frame->EnterFullScreen();
    ASSERT_TRUE(Until([&] { return form.size() == form.screen()->size(); }));
    form.hide();
    form.setWindowState(Qt::WindowNoState); // as window managers have it
    trial.Open(Media("small.mkv", "-f lavfi -i testsrc=s=320x240:r=1:d=60 -preset ultrafast"));
    form.setWindowState(Qt::WindowFullScreen);
    form.show();
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return form.pos() == before && player.Layout->StageSize().height() == 240; }));
}

TEST_F(Window, OnlyAFilmThatSomebodyOpensBringsItBack)
{
    const QString first = player.Now.FileName;
    player.Frame->Minimise();
    ASSERT_TRUE(Until([&] { return form.isMinimized(); }));
    player.Playback->PlaybackEnded();
    ASSERT_TRUE(Until([&] { return player.Now.IsRunning && player.Now.FileName != first; }));
    EXPECT_TRUE(form.isMinimized());
    player.Opening->EnterIdleState(); // as after the last film of a list
    trial.Open(first);
    EXPECT_TRUE(Until([&] { return !form.isMinimized(); }));
}

TEST_F(Window, EndsThePlayerFromTheDesktopToo)
{
    player.Frame->Desktop().EnterDesktopMode();
    ASSERT_FALSE(form.isVisible());
    bool hasEnded = true;
    QTimer::singleShot(20000, &form, [&] {
        hasEnded = false;
        QApplication::exit();
    });
    Post(&form, [&] { form.close(); });
    QApplication::exec();
    EXPECT_TRUE(hasEnded);
    EXPECT_FALSE(form.isVisible());
}

TEST_F(Window, WhileTheFilmIsOnTheDesktopThePlaylistStaysGluedToItsWindow)
{
    const TSettingsKey area = Settings.OpenArea();
    const auto isGlued = [&area] { return area.ReadOptionInteger("PLCorner", -1) >= 0; };
    player.Frame->SetPlace({ {}, QSize(460, 200) });
    player.PlayListSide->SetShown(true);
    PutByHand(player.Skin->PlayListWindow, { 0, form.height() });
    ASSERT_TRUE(Until(isGlued));
    player.PlayListSide->SetShown(false);
    player.PlayListSide->SetShown(true); // it will come to rest
    player.Frame->Desktop().EnterDesktopMode();
    EXPECT_FALSE(Until([&] { return !isGlued(); }, 1000));
}

TEST_F(Window, WhereTheDesktopMovesItWhatIsGluedStaysInSightAndComesBack)
{
    const TSettingsKey area = Settings.OpenArea();
    const QRect monitor = form.screen()->availableGeometry();
    const QPoint below(0, monitor.height() - 200);
    player.Frame->SetPlace({ below, QSize(460, 200) });
    player.PlayListSide->SetShown(true);
    QWidget& list = *player.Skin->PlayListWindow;
    const QPoint above = below - QPoint(0, list.height());
    PutByHand(&list, above);
    ASSERT_TRUE(Until([&] { return area.ReadOptionInteger("PLTopPos", -1) == above.y(); }, 5000));
    ASSERT_GE(area.ReadOptionInteger("PLCorner", -1), 0);

    // As the keys for the halves of a screen do.
    const auto moves = [&](QPoint to) {
        const auto hasMoved = [&] { // a size that the player asks for at that moment takes it back
            form.windowHandle()->setPosition(to);
            return Until([&] { return form.pos() == to; }, 500);
        };
        EXPECT_TRUE(Until(hasMoved, 5000));
    };
    moves({});
    EXPECT_TRUE(Until([&] { return monitor.contains(list.geometry()); }, 5000)) << list.y();
    moves(below);
    EXPECT_TRUE(Until([&] { return list.pos() == above; }, 5000)) << list.y();
}

// Some window managers move windows before the toolkit knows that a monitor has gone.
TEST_F(Window, WhereTheDesktopPutsThePlaylistForAnotherMonitorIsNoChoice)
{
    const TSettingsKey area = Settings.OpenArea();
    player.PlayListSide->SetShown(true);
    QWidget& list = *player.Skin->PlayListWindow;
    const QPoint home(700, 60), elsewhere(20, 90);
    PutByHand(&list, home);
    ASSERT_TRUE(Until([&] { return area.ReadOptionInteger("PLLeftPos", -1) == home.x(); }, 5000));
    Until([] { return false; }, 1500); // it rests
    list.windowHandle()->setPosition(elsewhere);
    ASSERT_TRUE(Until([&] { return list.pos() == elsewhere; }, 5000));
    QScreen& monitor = *form.screen();
    emit monitor.availableGeometryChanged(monitor.availableGeometry());
    EXPECT_TRUE(Until([&] { return list.pos() == home; }, 5000)) << list.x();
}

TEST_F(Window, ThePlaylistLeavesTheMonitorThatAFilmFillsUnlessAPersonPutsItThere)
{
    if (!HasTwoMonitors())
        return;
    const QRect other = QGuiApplication::screens()[0]->geometry(), filled = QGuiApplication::screens()[1]->geometry();
    player.Frame->SetPlace({ filled.topLeft() + QPoint(50, 50), form.size() });
    player.PlayListSide->SetShown(true);
    auto& list = dynamic_cast<TSideWindow&>(*player.Skin->PlayListWindow);
    const TSettingsKey area = Settings.OpenArea();
    const auto isStoredAt = [&area](QPoint place) { return area.ReadOptionInteger("PLLeftPos", -1) == place.x(); };
    const QPoint home = filled.topLeft() + QPoint(1200, 50), onFilm = home + QPoint(100, 100), ofSongs(30, 40);
    const auto isPutAt = [&](QPoint place) {
        PutByHand(&list, place);
        return Until([&] { return isStoredAt(place); }, 5000);
    };
    ASSERT_TRUE(isPutAt(home));
    const TChosenPlace ofFilms = list.Place()->Chosen();

    player.Frame->EnterFullScreen();
    EXPECT_TRUE(Until([&] { return other.contains(list.geometry()); }, 5000)) << list.x();
    EXPECT_FALSE(Until([&] { return !isStoredAt(home); }, 500));

    ASSERT_TRUE(isPutAt(ofSongs));
    list.Place()->GoTo(ofFilms); // one follows
    EXPECT_FALSE(Until([&] { return !other.contains(list.geometry()); }, 500)) << list.x();
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return list.pos() == home; }, 5000)) << list.x();

    player.Frame->Maximise(); // without panels it has the size of a full screen then
    EXPECT_FALSE(Until([&] { return list.pos() != home; }, 500)) << list.x();
    player.Frame->EnterFullScreen();
    EXPECT_TRUE(Until([&] { return other.contains(list.geometry()); }, 5000)) << list.x();
    player.Frame->LeaveFullScreen();
    EXPECT_TRUE(Until([&] { return list.pos() == home; }, 5000)) << list.x();

    player.Frame->EnterFullScreen();
    ASSERT_TRUE(Until([&] { return other.contains(list.geometry()); }, 5000));
    ASSERT_TRUE(isPutAt(onFilm));
    list.Place()->GoTo(TChosenPlace(list.Place()->Chosen()));
    EXPECT_EQ(list.pos(), onFilm);
}

TEST_F(Window, APlaylistWithoutRoomBesideTheFilmRestsOnAnotherMonitorWhenThatIsMaximised)
{
    if (!HasTwoMonitors())
        return;
    const QRect other = QGuiApplication::screens()[0]->geometry(), filled = QGuiApplication::screens()[1]->geometry();
    player.Frame->SetPlace({ filled.topLeft() + QPoint(50, 50), form.size() });
    player.PlayListSide->SetShown(true);
    auto& list = dynamic_cast<TSideWindow&>(*player.Skin->PlayListWindow);
    ASSERT_TRUE(Until([&] { return Settings.OpenArea().ValueExists("PLLeftPos"); }, 5000)); // it rests
    player.Frame->SetPlace(filled.marginsRemoved({ 10, 50, 10, 50 }));
    ASSERT_TRUE(Until([&] { return other.contains(list.geometry()); }, 5000)) << list.x();
    const QPoint aside = list.pos();
    player.Frame->Maximise();
    EXPECT_FALSE(Until([&] { return list.pos() != aside; }, 1000)) << list.y();
}

TEST_F(Window, WhatStoodBelowItOnALargerMonitorIsWhollyInSightHere)
{
    const TSettingsKey area = Settings.OpenArea();
    const QRect monitor = form.screen()->availableGeometry();
    player.Frame->SetPlace({ monitor.bottomLeft() - QPoint(0, 250), QSize(460, 200) });
    const QPoint there(9000, 800);
    TStoredPlace(area, "CB", TStoredPlace::ofTheSkin).StoreCorner(there);
    area.WriteInteger("CBCorner", Qt::BottomLeftCorner);
    const TStoredPlace glued(area, "CBCorner");
    glued.StoreCorner(there - QPoint(0, 1));
    glued.StoreSize({ 440, 232 });
    player.ControlBox->SetShown(true);
    const QWidget& box = *player.ControlBox->Form();
    EXPECT_TRUE(Until([&] { return monitor.contains(box.geometry()); }, 5000)) << box.y();
}

TEST_F(Window, WhatWasWholeOnALargerMonitorNeverStaysHalfBeyondThisOne)
{
    const TSettingsKey area = Settings.OpenArea();
    const QRect monitor = form.screen()->availableGeometry();
    const QPoint there(0, monitor.bottom() - 120);
    TStoredPlace(area, "CB", TStoredPlace::ofTheSkin).StoreCorner(there);
    area.WriteInteger("CBCorner", Qt::BottomLeftCorner);
    TStoredPlace(area, "CBCorner").StoreCorner(there - QPoint(0, 1));
    area.WriteInteger("CBInSight", 100);
    area.WriteBool("CBOverlaps", false);
    player.Frame->SetPlace({ 0, monitor.bottom() - 260, 460, 200 });
    player.ControlBox->SetShown(true);
    const QWidget& box = *player.ControlBox->Form();
    Until([] { return false; }, 1500); // it rests
    Drag(form.geometry().center(), { 0, -90 });
    Until([] { return false; }, 1500);
    EXPECT_TRUE(Until([&] { return monitor.contains(box.geometry()); }, 5000)) << box.y();
}

TEST_F(Window, AControlBoxThatFoundRoomGivesItBackToThePlaylist)
{
    player.Frame->SetPlace({ {}, QSize(form.screen()->availableSize().width(), 300) });
    player.PlayListSide->SetShown(true);
    const QRect below(0, 300, 500, 450);
    PutByHand(player.Skin->PlayListWindow, below);
    ASSERT_TRUE(Until([&] { return Settings.OpenArea().ReadInteger("PLWidthLen") == below.width(); }, 5000));
    player.ControlBox->SetShown(true);
    const QWidget &list = *player.Skin->PlayListWindow, &box = *player.ControlBox->Form();
    EXPECT_TRUE(box.geometry().intersects(form.geometry()));
    player.PlayListSide->SetShown(false);
    EXPECT_TRUE(Until([&] { return box.geometry().intersects(below); }, 5000)) << box.y();
    EXPECT_FALSE(Until([&] { return Settings.OpenArea().ValueExists("CBTopPos"); }, 1500)) << "no choice";
    player.PlayListSide->SetShown(true);
    EXPECT_TRUE(Until([&] { return !box.geometry().intersects(below); }, 5000)) << box.y();
    EXPECT_EQ(list.geometry(), below);
}

TEST_F(Window, APlaylistOpenedOverALargeFilmBelongsBesideTheFirstThatLeavesRoom)
{
    player.Frame->SetPlace(form.screen()->availableGeometry());
    player.PlayListSide->SetShown(true);
    const auto isPlaced = [&] { return Settings.OpenArea().ValueExists("PLLeftPos"); };
    EXPECT_FALSE(Until(isPlaced, 1500));
    player.Frame->SetPlace({ 0, 0, 430, 300 });
    EXPECT_TRUE(Until(isPlaced, 5000));
}

TEST_F(Window, ThePlaylistGoesBeyondTheScreenWithADraggedFilmUntilItCanHardlyBeSeen)
{
    const QRect monitor = form.screen()->availableGeometry();
    player.Frame->SetPlace({ 100, monitor.bottom() - 660, 460, 200 });
    player.PlayListSide->SetShown(true);
    const QWidget& list = *player.Skin->PlayListWindow;
    const auto isBelow = [&] { return list.pos() == form.geometry().bottomLeft() + QPoint(0, 1); };
    ASSERT_TRUE(Until(isBelow, 5000)) << list.y();
    const struct {
        int By;
        bool IsBelow;
    } cases[] = { { 100, true }, { 200, false }, { -300, true } };
    for (const auto& each : cases) {
        Until([] { return false; }, 1000); // it rests
        Drag(form.geometry().center(), { 0, each.By });
        Until([] { return false; }, 1500);
        EXPECT_EQ(isBelow(), each.IsBelow) << list.y();
        EXPECT_TRUE(monitor.contains(list.geometry())) << list.y(); // if need be, less high
    }
}

TEST_F(Window, APlaylistLeftBeyondTheScreenIsInReachWhenItIsOpenedAnew)
{
    player.PlayListSide->SetShown(true);
    const QWidget& list = *player.Skin->PlayListWindow;
    const QRect monitor = form.screen()->availableGeometry();
    const QPoint outside(monitor.right() - 200, 20);
    PutByHand(player.Skin->PlayListWindow, outside);
    EXPECT_FALSE(Until([&] { return list.pos() != outside; }, 1500));
    player.PlayListSide->SetShown(false);
    player.PlayListSide->SetShown(true);
    EXPECT_TRUE(monitor.contains(list.geometry()));
    EXPECT_FALSE(Until([&] { return !monitor.contains(list.geometry()); }, 1500));
}

// Which stored only where they were.
TEST_F(Window, WhatVersion11LeftLowOrPartlyBeyondTheScreenStandsThereAgain)
{
    const TSettingsKey area = Settings.OpenArea(), places = Settings.OpenIdentity();
    const QPoint low(300, form.screen()->availableGeometry().bottom() - 250);
    TStoredPlace(area, "PL", TStoredPlace::ofTheSkin).StoreCorner(low);
    area.WriteBool("PLOverlaps", false);
    player.PlayListSide->SetShown(true);
    EXPECT_FALSE(Until([&] { return player.Skin->PlayListWindow->pos() != low; }, 1500));

    player.ControlBox->SetShown(true);
    auto& box = *player.ControlBox->Form();
    const QRect film({ 100, box.height() + 20 }, form.size());
    const QPoint above = film.topLeft() - QPoint(0, box.height());
    player.Frame->SetPlace(film);
    TStoredPlace(places, "Video").StoreCorner(film.topLeft());
    TStoredPlace(places, "Video").StoreSize(film.size());
    TStoredPlace(places, "VideoCB").StoreCorner(above);
    box.Place()->GoTo(TModePositions(places).Read(TModePositions::Picture)->ControlBox);
    EXPECT_EQ(box.pos(), above);
    player.Frame->SetPlace(film.translated(0, 60));
    EXPECT_TRUE(Until([&] { return box.pos() == above + QPoint(0, 60); }, 5000)) << box.y();
}

TEST_F(Window, MusicWithoutACoverStaysOnTheDesktop)
{
    player.Frame->Desktop().EnterDesktopMode();
    trial.Enter(Music);
    EXPECT_TRUE(player.Frame->Desktop().IsOn());
    EXPECT_FALSE(form.isVisible());
}

TEST_F(Window, AFilmInAFoldedWindowIsSeenOnTheDesktop)
{
    player.Frame->ToggleMiniSize();
    ASSERT_TRUE(Until([&] { return player.Frame->IsMinimumSize(); }));
    player.Frame->Desktop().EnterDesktopMode();
    ASSERT_TRUE(DesktopGround());
    EXPECT_GT(DesktopGround()->height(), 100);
}

TEST_F(Window, AFilmThatOpensOnTheDesktopAppearsWhereTheWindowStands)
{
    const QRect stage(player.Skin->MainPanel().mapToGlobal(QPoint()), player.Skin->MainPanel().size());
    form.windowHandle()->setPosition(0, 0); // what the toolkit may believe until the window manager has framed it
    ASSERT_EQ(form.pos(), QPoint(150, 150));
    player.Frame->Desktop().EnterDesktopMode();
    ASSERT_TRUE(DesktopGround());
    EXPECT_EQ(DesktopGround()->geometry(), stage);
}

TEST_F(Window, EscBringsTheFilmBackFromTheDesktop)
{
    player.Frame->Desktop().EnterDesktopMode();
    EXPECT_TRUE(player.Shortcuts->Press(TextToShortCut(u"Esc")));
    EXPECT_TRUE(form.isVisible());
    EXPECT_FALSE(form.isMinimized());
}

TEST_F(Window, TheMenuOpensWithoutAMenuKey)
{
    EXPECT_TRUE(player.Shortcuts->Press(TextToShortCut(u"F10")));
    QWidget* menu = nullptr;
    ASSERT_TRUE(Until([&] { return (menu = QApplication::activePopupWidget()) != nullptr; }));
    menu->close();
}

TEST_F(Window, APressOnThePictureMovesItUnlessAnActionIsChosen)
{
    const QRect start = form.geometry();
    Drag(start.center(), { 30, 40 });
    EXPECT_EQ(form.geometry(), start.translated(30, 40));

    constexpr int fittingAction = 1, stretchedAction = 2;
    auto& chosen = player.Options<TMouseOptions>().UserDefineMouseKey[TMouseOptions::LeftButton];
    chosen.Set(stretchedAction);
    Drag(start.center(), {});
    EXPECT_TRUE(form.isFullScreen());
    chosen.Set(fittingAction); // any of them leaves
    Drag(start.center(), {});
    EXPECT_EQ(form.geometry(), start.translated(30, 40));
}

TEST_F(Window, ADoubleClickForFullScreenUndoesTheClicksPauseButSeeksOnlyOnce)
{
    constexpr int fullScreenAction = 1;
    const struct {
        const char16_t* Command;
        int Action, TimesInAll;
    } cases[] = { { u"PlayPlayPauseCmd", 4, 2 }, { u"PlayForward1Cmd", 12, 1 } };
    auto& chosen = player.Options<TMouseOptions>().UserDefineMouseKey;
    chosen[TMouseOptions::DoubleClick].Set(fullScreenAction);
    for (const auto& [command, action, timesInAll] : cases) {
        int times = 0;
        player.Commands->Add(command, { [&] { ++times; } });
        chosen[TMouseOptions::LeftButton].Set(action);
        const QPoint middle = form.geometry().center();
        Drag(middle, {});
        EXPECT_EQ(times, 1);
        Send(QEvent::MouseButtonDblClick, middle);
        EXPECT_EQ(times, timesInAll);
        EXPECT_TRUE(form.isFullScreen());
        player.Frame->LeaveFullScreen();
    }
}

TEST_F(Window, ADiscsMenuShowsWhatIsDrawnIntoItsPicture)
{
    trial.Open(SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO");
    const auto frames = [&] { return GetVideoTransform(player)->Facts().Frames; };
    const auto rests = [&] { return !Until([&, was = frames()] { return frames() != was; }, 1000); };
    ASSERT_TRUE(Until([&] { return frames() > 0 && rests(); }));
    const QImage menu = trial.Picture();
    player.Menus->Click("PlayInfoMenu");
    EXPECT_TRUE(Until([&] { return trial.Picture() != menu; }, 5000));
}

TEST_F(Window, AClickOnACroppedPictureHitsTheButtonThatIsSeenThere)
{
    auto& margins = player.Options<TTransformOptions>();
    margins.NoMarginCaption.Set(false);
    margins.TopSpacePix.Set(-72);
    margins.BottomSpacePix.Set(-72);
    trial.Open(SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO");
    const auto place = [&] { return FindDvd(player)->Place(); };
    ASSERT_TRUE(Until([&] { return place().Button == 1 && GetVideoTransform(player)->Facts().Frames > 0; }));
    const QRect picture = player.Layout->GetVideoRect().value();
    const QPoint button(picture.width() * 200 / 720, picture.height() * (400 - 72) / (576 - 144));
    Send(QEvent::MouseButtonPress, player.Skin->MainPanel().mapToGlobal(picture.topLeft() + button));
    EXPECT_TRUE(Until([&] { return place().TitleNumber == 2; }));
}

TEST_F(Window, ADiscsMenuIsClickedOnTheDesktopToo)
{
    trial.Open(SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO");
    const auto place = [&] { return FindDvd(player)->Place(); };
    ASSERT_TRUE(Until([&] { return place().Button == 1 && GetVideoTransform(player)->Facts().Frames > 0; }));
    player.Frame->Desktop().EnterDesktopMode();
    const QRect picture = player.Layout->GetVideoRect().value();
    const QPointF button = picture.topLeft() + QPoint(picture.width() * 200 / 720, picture.height() * 400 / 576);
    QMouseEvent press(QEvent::MouseButtonPress, button, button, Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(DesktopGround(), &press);
    EXPECT_TRUE(Until([&] { return place().TitleNumber == 2; }));
}

// Stored settings hold the actions' numbers, and skins those of the commands.
TEST_F(Window, ActionsSendTheirCommands)
{
    std::vector<int> sent;
#define COMMAND(name, number) player.Commands->Add(u"" #name, { [&] { sent.push_back(number); } });
#define MENU(name, number)
    player.Menus->Root();
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
    for (int code = 0; code <= 22; code++)
        player.Mouse->RunMouseAction(code);
    EXPECT_EQ(std::exchange(sent, {}),
        std::vector({ 8263, 8264, 8806, 28769, 360, 361, 671, 3, 12364, 5, 8521, 104, 103, 106, 105, 108, 107, 110, 109,
            25, 4123 }));

    for (int code = 0; code <= 16; code++) {
        player.Mouse->RunWheelAction(code, true);
        player.Mouse->RunWheelAction(code, false);
    }
    EXPECT_EQ(sent,
        std::vector({ 301, 300, 4353, 4354, 157, 158, 103, 104, 105, 106, 107, 108, 109, 110, 111, 112, 119, 121, 102,
            101, 12364, 127, 128, 4196, 100 }));
    EXPECT_EQ(player.Layout->Options.PersistScreen, Ratio235); // the one before the first
}

TEST_F(Window, AToolKeepsItsSizeInEveryTextSize)
{
    player.Options<TWindowOptions>().FormScaleValue.Set(60);
    const auto openAndClose = [&] {
        trial.Fire("N22");
        QWidget* tool = trial.Shown("CaptionExplorerForm");
        const QSize size = tool->size();
        tool->close();
        return size;
    };
    const QSize size = openAndClose();
    EXPECT_EQ(openAndClose(), size);
}
