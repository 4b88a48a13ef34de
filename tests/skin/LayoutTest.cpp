#include "core/texts/SharedTexts.h"
#include "platform/window/Monitors.h"
#include "skin/SkinCommands.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPanel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinStatic.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/WindowOptions.h"
#include "tests/skin/Tools.h"

#include <QScreen>

namespace {

TEST(Align, PlacesCountFromTheFarEdges)
{
    struct TCase {
        TSkinPlace Place;
        QRect Expected;
    };
    constexpr QSize parent(301, 50);
    for (const TCase& each : std::initializer_list<TCase> {
             { { -50, 0, 40, 20 }, { 251, 0, 40, 20 } },
             { { 20, -12, -10, 0 }, { 20, 38, 271, 12 } },
             { { 7, 7, 40, 20, true, true, -3, 2 }, { 127, 17, 40, 20 } },
         })
        EXPECT_EQ(each.Place.In(parent), each.Expected);
}

TEST(Align, DocksFromTheEdgesInwards)
{
    std::vector<TDocked> items { { TAlign::Left, { 30, 1 }, {} }, { TAlign::Top, { 1, 10 }, {} },
        { TAlign::Client, {}, {} }, { TAlign::Top, { 1, 5 }, {} }, { TAlign::Bottom, { 1, 20 }, {} } };
    EXPECT_EQ(Dock(items, { 0, 0, 100, 100 }), QRect(30, 15, 70, 65));
    EXPECT_EQ(items[0].Place, QRect(0, 15, 30, 65));
    EXPECT_EQ(items[1].Place, QRect(0, 0, 100, 10));
    EXPECT_EQ(items[2].Place, QRect(30, 15, 70, 65));
    EXPECT_EQ(items[3].Place, QRect(0, 10, 100, 5));
    EXPECT_EQ(items[4].Place, QRect(0, 80, 100, 20));
}

class LayoutTest : public SkinTest {
protected:
    // Which of a skin's layouts is worn. Each says its name in a label.
    QString Worn()
    {
        const auto& labels = Host->Layout().Labels;
        return labels.empty() ? QString() : labels[0]->Caption();
    }

    void StartWithPlacesForEachMode()
    {
        Settings->OpenArea().WriteBool("RestoreAudioPos", true);
        Settings->Options().Reload();
        Host->Start(false);
        Window.show();
    }

    void Open(const QString& name, bool hasPicture)
    {
        Host->SaveModePosition(true);
        Player.Open(name, hasPicture);
        Host->UpdateLayout(false);
    }

    void MakeSkin(const QString& skin, const QStringList& layouts)
    {
        for (const QString& name : layouts)
            WriteSkinFile(skin, name,
                "[Top]\nType=PANEL\nAlign=TOP\n[Name]\nType=LABEL\nParent=Top\nCaption=" + name.toUtf8() + "\n");
    }
};

TEST_F(LayoutTest, FollowsWhatPlays)
{
    MakeSkin("A", { "Skin.ini", "AudioSkin.ini", "VideoSkin.ini", "AudioShade.ini" });
    Host->Start(false);
    Host->SelectSkin("*A");
    EXPECT_EQ(Worn(), "Skin.ini");
    Player.Open("/a.mp3", false);
    Host->UpdateLayout(false);
    EXPECT_EQ(Worn(), "AudioSkin.ini");
    EXPECT_EQ(Host->Mode(), TSkinMode::Sound);
    Host->ChangeLayout("AudioShade.ini");
    EXPECT_EQ(Worn(), "AudioShade.ini");
    Host->UpdateLayout(false);
    EXPECT_EQ(Worn(), "AudioShade.ini") << "the next song keeps it";
    Player.Open("/a.mkv", true);
    Host->UpdateLayout(false);
    EXPECT_EQ(Worn(), "VideoSkin.ini") << "a film doesn't";
    Player.Item = {};
    Host->UpdateLayout(true);
    EXPECT_EQ(Worn(), "Skin.ini");
}

TEST_F(LayoutTest, ASongsWindowFoldsToOneStripAndBack)
{
    TIniFile language;
    language.WriteString(u"ToolTip", u"펼치기", "Aufklappen");
    Host->LoadToolTips(language, {});
    Host->Start(false);
    Window.show();
    Player.Open("/a.mp3", false);
    Host->UpdateLayout(false);
    constexpr QSize whole(700, 500);
    Window.resize(whole);
    const auto click = [this](const char* name) {
        Find(Host->Layout().Buttons, name)->Click();
        QApplication::processEvents();
    };
    click("Fold");
    EXPECT_EQ(Window.size(), QSize(whole.width(), Host->MinimumSize().height()));
    EXPECT_EQ(Find(Host->Layout().Buttons, "Unfold")->toolTip(), "Aufklappen");
    Player.Item = {};
    Host->UpdateLayout(true);
    EXPECT_EQ(Window.height(), Host->MinimumSize().height()) << "at rest, too";
    Host->SetControlMenuType(TSkinOptions::OnlyInPicture);
    Host->UpdateLayout(true);
    EXPECT_GT(Window.height(), 200) << "or nothing of it would be left";
    Host->SetControlMenuType(0);
    EXPECT_EQ(Window.height(), Host->MinimumSize().height());
    Open("/b.mkv", true);
    EXPECT_GT(Window.height(), 200) << "or its picture would be seen nowhere";
    Open("/b.mp3", false);
    EXPECT_EQ(Window.height(), Host->MinimumSize().height()) << "after a film, too";
    click("Unfold");
    EXPECT_EQ(Window.size(), whole);
}

TEST_F(LayoutTest, ASkinWithoutTheChosenLayoutForgetsIt)
{
    MakeSkin("A", { "Skin.ini", "AudioSkin.ini" });
    Host->Start(false);
    Window.show();
    Open("/a.mp3", false);
    Host->ChangeLayout("AudioShade.ini");
    Open("/a.mkv", true);
    Host->SelectSkin("*A");
    Open("/b.mp3", false);
    EXPECT_EQ(Worn(), "AudioSkin.ini");
    Host->SaveModePosition(true);
    EXPECT_EQ(Settings->OpenArea().ReadString("LastSkinName3"), "")
        << "or the next start wears a song's layout at rest";
}

TEST_F(LayoutTest, WhatAnotherWindowFoldsIsItsOwn)
{
    MakeSkin("A", { "Skin.ini", "AudioSkin.ini", "AudioShade.ini" });
    Host->Start(false);
    Host->SelectSkin("*A");
    Window.show();
    Open("/first.mp3", false);
    for (const bool isFilm : { false, true, false }) {
        Host->SaveModePosition(true);
        Settings->OpenIdentity().WriteString("AudioSkinName", "AudioShade.ini"); // by the other one
        Player.Open("/a", isFilm);
        Host->UpdateLayout(false);
        EXPECT_EQ(Worn(), isFilm ? "Skin.ini" : "AudioSkin.ini");
    }
    Player.Item = {};
    Host->UpdateLayout(true);
    EXPECT_EQ(Worn(), "Skin.ini");
}

TEST_F(LayoutTest, SkinWithOneLayoutWearsItAlways)
{
    MakeSkin("B", { "Skin.ini" });
    Host->Start(false);
    Host->SelectSkin("*B");
    Player.Open("/a.mp3", false);
    Host->UpdateLayout(false);
    EXPECT_EQ(Worn(), "Skin.ini");
    const auto* label = Host->Layout().Labels[0];
    Player.Open("/a.mkv", true);
    Host->UpdateLayout(false);
    EXPECT_EQ(Host->Layout().Labels[0], label) << "and isn't built again";
}

TEST_F(LayoutTest, OnlyAnotherSkinDropsTheLayoutOfTheCommandLine)
{
    MakeSkin("C", { "Skin.ini", "Mine.ini" });
    MakeSkin("D", { "Skin.ini", "Mine.ini" });
    Settings->OpenArea().WriteString("SkinFolder", "*C");
    Settings->Options().Reload();
    Host->Start(false, "Mine.ini");
    Host->ReloadSkin();
    EXPECT_EQ(Worn(), "Mine.ini");
    Host->SelectSkin("*D");
    EXPECT_EQ(Worn(), "Skin.ini");
}

TEST_F(LayoutTest, EachModeRemembersItsPlace)
{
    StartWithPlacesForEachMode();
    Open("/a.mkv", true);
    Window.setGeometry(10, 20, 700, 500);
    Open("/a.mp3", false);
    Window.setGeometry(90, 80, 600, 320);
    Open("/b.mkv", true);
    EXPECT_EQ(Window.geometry(), QRect(10, 20, 700, 500));
    Open("/b.mp3", false);
    EXPECT_EQ(Window.geometry(), QRect(90, 80, 600, 320));

    Player.Item = {}; // at rest it stands where the song did
    Host->UpdateLayout(true);
    Open("/c.mp3", false);
    Open("/c.mkv", true);
    EXPECT_EQ(Window.geometry(), QRect(10, 20, 700, 500));
}

TEST_F(LayoutTest, AFullScreenAskedForWithAFilmIsntTheSongs)
{
    StartWithPlacesForEachMode();
    Open("/a.mkv", true);
    Open("/a.mp3", false);
    Window.showFullScreen();
    Host->FullScreenIsForNextItem();
    Open("/b.mkv", true);
    EXPECT_TRUE(Window.isFullScreen());
    Open("/b.mp3", false);
    EXPECT_FALSE(Window.isFullScreen());

    Window.showFullScreen(); // by a person, for this song
    Host->FullScreenIsForNextItem(true);
    Open("/c.mkv", true);
    Open("/c.mp3", false);
    EXPECT_TRUE(Window.isFullScreen());
}

TEST_F(LayoutTest, ALargeWindowThatForgotItsPlaceLeavesTheStoredOne)
{
    StartWithPlacesForEachMode();
    Player.Open("/a.mp3", false);
    Host->UpdateLayout(false);
    Window.setGeometry(90, 80, 600, 320);
    Host->SaveModePosition();
    Window.setGeometry(Window.screen()->geometry()); // as after the tray
    Window.showFullScreen();
    Host->SaveModePosition();
    EXPECT_EQ(Settings->OpenIdentity().ReadInteger("AudioWidth"), 600);
}

TEST_F(LayoutTest, AFilmAfterASongInFullScreenStaysThere)
{
    StartWithPlacesForEachMode();
    Open("/a.mkv", true);
    Open("/a.mp3", false);
    Window.showFullScreen();
    Open("/b.mkv", true);
    EXPECT_TRUE(Window.isFullScreen());
}

TEST_F(LayoutTest, AFullScreenOfAnEarlierStartComesBackAfterASongOnlyIfItIsRemembered)
{
    StartWithPlacesForEachMode();
    auto& options = Settings->Options().Get<TWindowOptions>();
    for (const bool isRemembered : { false, true }) {
        options.RestoreSize.Set(isRemembered);
        options.RestoreFullState.Set(isRemembered);
        Open("/a.mkv", true);
        Window.showFullScreen();
        Open("/a.mp3", false);
        Window.showNormal();
        Settings->OpenIdentity().WriteInteger("VideoProcess", 0);
        Open("/b.mkv", true);
        EXPECT_EQ(Window.isFullScreen(), isRemembered);
    }
}

TEST_F(LayoutTest, WhatFillsTheScreenGoesOnWithTheFirstSongOfAStart)
{
    StartWithPlacesForEachMode();
    for (const auto state : { Qt::WindowFullScreen, Qt::WindowMaximized }) {
        Window.showNormal();
        Open("/a.mp3", false);
        Open("/a.mkv", true);
        Window.setWindowState(state);
        Settings->OpenIdentity().WriteInteger("AudioProcess", 0); // that song was heard in an earlier one
        Open("/b.mp3", false);
        EXPECT_EQ(Window.windowState(), state);
    }
}

TEST_F(LayoutTest, AMaximisedSongAfterAMaximisedFilmHasItsOwnPlaceLater)
{
    StartWithPlacesForEachMode();
    Open("/a.mp3", false);
    Window.setGeometry(90, 80, 600, 320);
    Window.showMaximized();
    Open("/a.mkv", true);
    Window.showMaximized();
    QRect later;
    Host->SetPlace = [&](const QRect& place, bool) { later = place; };
    Open("/b.mp3", false);
    EXPECT_TRUE(Window.isMaximized());
    EXPECT_EQ(later, QRect(90, 80, 600, 320));
}

TEST_F(LayoutTest, AfterALargeFilmTheWindowGoesBackToItsPlace)
{
    StartWithPlacesForEachMode();
    Open("/a.mp3", false);
    const QSize screen = QApplication::primaryScreen()->size(), onlyTooHigh = screen - QSize(100, 100);
    for (const auto& [large, isAfterASong] : { std::pair(screen, false), { screen, true }, { onlyTooHigh, true } }) {
        Open("/a.mkv", true);
        Window.setGeometry(100, 80, 500, 400);
        Host->ResizeForVideo(large);
        EXPECT_NE(Window.pos(), QPoint(100, 80));
        if (isAfterASong) {
            Open("/b.mp3", false);
            Host->ResizeForVideo({ 400, 0 });
            Open("/b.mkv", true);
        }
        Host->ResizeForVideo({ 400, 300 });
        EXPECT_EQ(Window.pos(), QPoint(100, 80));
    }
}

TEST_F(LayoutTest, AnUprightFilmHigherThanTheScreenHasAnUprightWindow)
{
    Host->Start(false);
    Window.show();
    const int high = QApplication::primaryScreen()->size().height();
    Host->ResizeForVideo({ high * 19 / 10, high * 2 });
    const QSize stage = Host->MainPanel().size();
    EXPECT_LT(stage.height(), high);
    EXPECT_NEAR(stage.width(), stage.height() * 0.95, 2);
    Host->ResizeForVideo({ 1080, 1920 });
    EXPECT_EQ(Host->MainPanel().width(), 640) << "its controls would be missing";

    Player.Open("/a.jpg", true);
    Host->ResizeForVideo({ 3000, 4000 });
    const QSize upright = Window.size();
    Host->ResizeForVideo({ 4000, 3000 });
    EXPECT_EQ(Window.size(), upright) << "turning over photos would make it jump";
}

TEST_F(LayoutTest, PlaceOnALostScreenComesBackIntoSight)
{
    const QRect work = QApplication::primaryScreen()->availableGeometry();
    const QRect lost(work.right() + 500, work.top() + 30, 400, 300);
    EXPECT_TRUE(work.contains(IntoWorkArea(lost)));
    const QRect withoutCloseButton(work.right() - 100, work.top() + 30, 400, 300);
    EXPECT_TRUE(work.contains(IntoWorkArea(withoutCloseButton)));
    const QRect pushedAside(work.left() - 300, work.bottom() - 100, 400, 300);
    EXPECT_EQ(IntoWorkArea(pushedAside), pushedAside);
}

TEST_F(LayoutTest, ControlsShowThePlayersState)
{
    Host->Start(false);
    Player.Open("/a.mkv", true);
    Player.Item.Position = 25 * second;
    Player.Levels[1] = 30;
    Player.States[99] = { false, {} };   // PlayStopCmd
    Player.States[125] = { true, true }; // CaptionVisibleCmd
    Host->UpdateLayout(true);
    Window.resize(960, 600);
    Window.show();
    Host->Heartbeat();
    const TSkinLayout& layout = Host->Layout();
    EXPECT_FALSE(Find(layout.Buttons, "Stop")->isEnabled());
    EXPECT_TRUE(Find(layout.Buttons, "Previous")->isEnabled());
    EXPECT_TRUE(Find(layout.Buttons, "Subtitles")->IsDown());
    EXPECT_TRUE(Find(layout.Buttons, "Play")->isHidden());
    EXPECT_FALSE(Find(layout.Buttons, "Pause")->isHidden());
    EXPECT_TRUE(Find(layout.Buttons, "Window")->isHidden());
    EXPECT_EQ(Find(layout.Sliders, "Seek")->Position(), 250);
    EXPECT_EQ(Find(layout.Sliders, "Volume")->Position(), 30);
    EXPECT_EQ(Find(layout.Labels, "Played")->Caption(), "00:00:25");
    EXPECT_TRUE(Find(layout.Buttons, "Sound")->IsShown());
    EXPECT_FALSE(Find(layout.Buttons, "SoundNarrow")->IsShown());
    Window.resize(700, 600);
    EXPECT_FALSE(Find(layout.Buttons, "Sound")->IsShown());
    EXPECT_TRUE(Find(layout.Buttons, "SoundNarrow")->IsShown());

    Find(layout.Buttons, "Pause")->Click();
    QApplication::processEvents();
    EXPECT_EQ(Player.Commands, std::vector { int(PlayPausePlayCommand) });

    // A click turns the played time into the time that is left, also after the next start.
    TSkinLabel* played = Find(layout.Labels, "Played");
    played->OnClick(*played);
    EXPECT_EQ(played->Caption(), "00:01:15");
    Host->ReloadSkin();
    EXPECT_EQ(Find(layout.Labels, "Played")->Caption(), "00:01:15");
}

TEST_F(LayoutTest, AWindowIsNeverLowerThanItsPanels)
{
    Host->Start(false);
    Window.show();
    Window.resize(700, 20);
    EXPECT_EQ(Window.height(), Host->PanelsExtent().height());
    EXPECT_GT(Window.height(), 60);
}

TEST_F(LayoutTest, AFoldedWindowStaysFoldedInALargerSkin)
{
    WriteSkinFile("Large", "Skin.ini", "[Top]\nType=PANEL\nAlign=TOP\nHeight=300\n");
    Host->Start(false);
    Player.Open("/a.mp3", false);
    Host->UpdateLayout(true);
    Window.show();
    Window.resize(Host->MinimumSize());
    Host->SelectSkin("*Large");
    EXPECT_EQ(Window.height(), 300);
}

// A control that was hidden while the window changed its size stands in its place when it appears.
TEST_F(LayoutTest, HiddenControlsKeepTheirPlaces)
{
    WriteSkinFile("C", "Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=30\n"
        "[Play]\nType=BUTTON\nParent=Top\nCommand=PlayPlayPauseCmd\nLeft=-50\nWidth=40\n"
        "[Pause]\nType=BUTTON\nParent=Top\nCommand=PlayPausePlayCmd\nAlign=RIGHT\nWidth=60\n"
        "[Rest]\nType=STATIC\nParent=Top\nAlign=CLIENT\n");
    Host->Start(false);
    Host->SelectSkin("*C");
    Window.show();
    const auto play = [&](bool isRunning) {
        Player.Item.IsRunning = isRunning;
        Host->UpdateStates();
    };
    const TSkinLayout& layout = Host->Layout();
    const QWidget &button = *Find(layout.Buttons, "Play"), &docked = *Find(layout.Buttons, "Pause");
    const QWidget& rest = *Find(layout.Statics, "Rest");
    play(true);
    EXPECT_EQ(rest.width(), Window.width() - 60);
    Window.resize(900, 400);
    play(false);
    EXPECT_EQ(button.x(), 850);
    EXPECT_EQ(rest.width(), 900);
    Window.resize(700, 400);
    play(true);
    EXPECT_EQ(docked.geometry(), QRect(640, 0, 60, 30));
    EXPECT_EQ(rest.width(), 640);
}

TEST_F(LayoutTest, PagesOfASideWindowTakeTurns)
{
    Host->Start(false);
    QWidget box;
    TSkinPanel area(box);
    area.resize(440, 232);
    TSkinLayout layout(area, area, *Host);
    layout.Build(*Host->Package().LoadLayout("ControlBox.ini"), false);
    box.show();
    const TSkinPanel* sound = Find(layout.Panels, "Sound");
    const TSkinPanel* speed = Find(layout.Panels, "Speed");
    EXPECT_TRUE(sound->isVisible());
    EXPECT_FALSE(speed->isVisible());
    Find(layout.Buttons, "TabSpeed")->Click();
    EXPECT_FALSE(sound->isVisible());
    EXPECT_TRUE(speed->isVisible());
    EXPECT_EQ(speed->geometry(), QRect(0, 32, 440, 200));
    EXPECT_FALSE(Find(layout.Buttons, "TabSound")->IsDown());
}

TEST_F(LayoutTest, APlayListThatHasLeftItsPanelIsPainted)
{
    WriteSkinFile("Docking", "Skin.ini", "[Side]\nType=PANEL\nAlign=RIGHT\nWidth=200\nHavePlaylist=1\n");
    Host->Start(false);
    QWidget list(&Window, Qt::Tool);
    Host->PlayListWindow = &list;
    Host->OnDockPlayList = [&](TSkinPanel& panel) { list.setParent(&panel, Qt::Widget); };
    Host->Layout().OnClear = [&] { list.setParent(&Window, Qt::Tool); };
    Host->SelectSkin("*Docking");
    ASSERT_FALSE(list.isWindow());
    Host->SelectSkin(Texts::DefaultSkin);
    EXPECT_TRUE(list.isWindow());
    EXPECT_TRUE(list.updatesEnabled());
    Host->Layout().OnClear = nullptr;
}

TEST_F(LayoutTest, ThemeRecoloursEverything)
{
    Host->Start(false);
    Window.resize(960, 628);
    Window.show();
    Host->Heartbeat();
    const QColor plain = Window.grab().toImage().pixelColor(500, 612); // the bottom panel
    TColorTheme& theme = Host->Theme();
    theme.Values = { .UsesHue = false, .Red = 50, .Green = -200, .Blue = 10 };
    Host->ChooseTheme(TColorTheme::OfUser);
    const QColor shifted = Window.grab().toImage().pixelColor(500, 612);
    EXPECT_EQ(shifted, QColor(plain.red() + 50, 0, plain.blue() + 10));

    EXPECT_TRUE(theme.Names().contains("Sky"));
    Host->ChooseTheme("Sky");
    EXPECT_EQ(theme.Values, (TColorTheme::TValues { true, -165, 46, 0, 0, 0 }));
    Host->ChooseTheme({});
    EXPECT_EQ(Window.grab().toImage().pixelColor(500, 612), plain);
    for (int i = 0; i < 200; ++i) {
        theme.Choose(TColorTheme::Random);
        ASSERT_LE(std::abs(theme.Values.Hue), 180);
    }
}

TEST_F(LayoutTest, AThemeOfOnesOwnStaysUntilASkinIsChosen)
{
    const QString file = Folder.path() + "/user/ColorTheme.ini";
    MakeFolders(Folder.path() + "/user");
    ASSERT_TRUE(WriteFile(file, "[ColorTheme]\nMine=12,34\nSky=1,2,3\n"));
    WriteSkinFile("Plain", "Skin.ini", "[Top]\nType=PANEL\nAlign=TOP\nHeight=40\n");
    const auto isMine = [&] { return Host->Theme().Values == TColorTheme::TValues { true, 12, 34 }; };
    Host->Start(false);
    Host->ChooseTheme("Sky");
    EXPECT_EQ(Host->Theme().Values.Blue, 3);
    Host->ChooseTheme("Mine");

    Player.Open("film.avi", true);
    Host->UpdateLayout(true);
    EXPECT_TRUE(isMine() && Host->Theme().Names().contains("Mine"));

    QFile::remove(file);
    Host.emplace(Window, Player, *Settings);
    Host->Start(false);
    EXPECT_TRUE(isMine());
    Host->SelectSkin("*Plain");
    EXPECT_TRUE(Host->Theme().Name().isEmpty());
    EXPECT_EQ(Host->Theme().Values, TColorTheme::TValues());
}

} // namespace
