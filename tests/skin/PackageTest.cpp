#include "core/settings/IniFile.h"
#include "skin/LevelKinds.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPanel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinTabControl.h"
#include "skin/controls/SkinWebControl.h"
#include "skin/package/SkinPackage.h"
#include "tests/skin/Tools.h"

#include <QColorSpace>

namespace {

class PackageTest : public SkinTest { };

// Without what else a file says.
QImage Pixels(QImage image)
{
    image.setColorSpace({});
    return image.convertToFormat(QImage::Format_RGB32);
}

// Pictures and archive are made by others, so this can't agree with itself.
TEST_F(PackageTest, WearsAnArchiveZippedByHandAsImageMagickTilesIt)
{
    const QString folder = Folder.path();
    Run("convert", { "-size", "23x17", "plasma:red-blue", "-type", "TrueColor", "Strip.bmp" }, folder);
    ASSERT_TRUE(WriteFile(folder + "/Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=40\nImage=strip.BMP\nMargin1=5\nMargin2=7\n"
        "[Side]\nType=PANEL\nAlign=LEFT\nWidth=30\nImage=Strip.bmp\nMargin1=3\nMargin2=4\n"));
    Run("zip", { "-q", "Hand made.vsf", "Strip.bmp", "Skin.ini" }, folder);

    Host->Start(false);
    ASSERT_TRUE(Host->InstallSkinFile(folder + "/Hand made.vsf"));
    EXPECT_TRUE(Host->SkinList().contains("Hand made.vsf"));
    EXPECT_EQ(Host->SkinName(), "Hand made.vsf");
    EXPECT_TRUE(Reports.isEmpty()) << Reports.join('\n').toStdString();
    Window.resize(300, 140);
    Window.show();

    // The same from ImageMagick: what lies between the margins is repeated, the ends are laid over it.
    const auto expected = [&](const char* name, QSize size,
                              std::initializer_list<std::pair<const char*, QRect>> parts) {
        QStringList arguments { "-size", QString("%1x%2").arg(size.width()).arg(size.height()), "xc:black" };
        int number = 0;
        for (const auto& [crop, place] : parts) {
            const QString part = QString("%1%2.png").arg(name).arg(++number);
            Run("convert", { "Strip.bmp", "-crop", crop, "+repage", part }, folder);
            arguments << "("
                      << "-size" << QString("%1x%2").arg(place.width()).arg(place.height()) << "tile:" + part << ")"
                      << "-geometry" << QString("+%1+%2").arg(place.x()).arg(place.y()) << "-composite";
        }
        Run("convert", arguments << name + QString(".png"), folder);
        return Pixels(QImage(folder + "/" + name + ".png"));
    };
    const auto seen = [&](const char* name) { return Pixels(Find(Host->Layout().Panels, name)->grab().toImage()); };
    EXPECT_EQ(seen("Top"),
        expected("Top", { 300, 40 },
            { { "11x17+5+0", { 5, 0, 295, 40 } }, { "5x17+0+0", { 0, 0, 5, 40 } },
                { "7x17+16+0", { 293, 0, 7, 40 } } }));
    EXPECT_EQ(seen("Side"),
        expected("Side", { 30, 100 },
            { { "23x10+0+3", { 0, 3, 30, 97 } }, { "23x3+0+0", { 0, 0, 30, 3 } }, { "23x4+0+13", { 0, 96, 30, 4 } } }));

    // From its own place it isn't copied onto itself.
    const auto before = ReadFile(folder + "/user/Skins/Hand made.vsf");
    EXPECT_TRUE(Host->InstallSkinFile(folder + "/user/Skins/Hand made.vsf"));
    EXPECT_EQ(ReadFile(folder + "/user/Skins/Hand made.vsf"), before);
}

TEST_F(PackageTest, StretchesABackgroundWithoutAlpha)
{
    MakeFolders(Folder.path() + "/user/Skins/Plain/");
    Run("convert", { "-size", "40x30", "xc:red", "BMP3:Backgrnd.bmp" }, Folder.path() + "/user/Skins/Plain");
    WriteSkinFile("Plain", "Skin.ini", "[Top]\nType=PANEL\nAlign=TOP\nHeight=20\n");
    Host->Start(false);
    Host->SelectSkin("*Plain");
    Window.resize(300, 140);
    Window.show();
    const QImage seen = Host->MainPanel().grab().toImage();
    EXPECT_EQ(seen.pixelColor(seen.rect().center()), QColor(Qt::red));
}

TEST_F(PackageTest, WhatAFolderLacksIsOfTheDefaultSkinWhateverWasWornBefore)
{
    const QString folder = Folder.path();
    WriteSkinFile("Mine", "Skin.ini", "[Top]\nType=PANEL\nAlign=TOP\nHeight=20\nImage=House.bmp\n");
    Run("convert", { "-size", "32x32", "xc:lime", "BMP3:House.bmp" }, folder);
    Run("zip", { "-q", "Neon.vsf", "House.bmp" }, folder);
    Host->Start(false);
    const auto worn = [&] {
        Host->SelectSkin("*Mine");
        return Find(Host->Layout().Panels, "Top")->grab().toImage().pixelColor(5, 5);
    };
    const QColor usual = worn();
    ASSERT_TRUE(Host->InstallSkinFile(folder + "/Neon.vsf"));
    EXPECT_EQ(worn(), usual);
}

TEST_F(PackageTest, WhatIsNoSkinLeavesTheOneOfItsNameAlone)
{
    const QString installed = Folder.path() + "/user/Skins/Mine.vsf";
    ASSERT_TRUE(WriteFile(installed, "the good one") && WriteFile(Folder.path() + "/Mine.vsf", "<html>"));
    Host->Start(false);
    EXPECT_FALSE(Host->InstallSkinFile(Folder.path() + "/Mine.vsf"));
    EXPECT_EQ(ReadFile(installed), "the good one");
    EXPECT_NE(Host->SkinName(), "Mine.vsf");
    EXPECT_EQ(Reports.size(), 1);
}

// Line ends pack a thousand to one.
TEST_F(PackageTest, ASkinThatUnpacksWithoutEndIsDamaged)
{
    const QString folder = Folder.path();
    Run("truncate", { "-s", "300M", "Bomb.bmp" }, folder);
    Run("zip", { "-q", "-1", "Bomb.vsf", "Bomb.bmp" }, folder);
    WriteSkinFile("Long", "Skin.ini", QByteArray(2 << 20, '\n'));
    Host->Start(false);
    EXPECT_FALSE(Host->InstallSkinFile(folder + "/Bomb.vsf"));
    Host->SelectSkin("*Long");
    ASSERT_EQ(Reports.size(), 2);
    EXPECT_TRUE(Reports[1].contains("Skin.ini"));
    EXPECT_FALSE(Host->Layout().Buttons.empty()) << "the built-in layout";
}

// Each would hold up the window for minutes, and at every start again.
TEST_F(PackageTest, ASkinBeyondReasonGivesWayToTheBuiltInOne)
{
    const QByteArray page = "[Page]\nType=WEBCTRL\nAddress=page.htm\n";
    const QByteArray tables = QByteArray("<table><tr><td>").repeated(40),
                     padding = "<table cellpadding=99999999><tr><td>x";
    QByteArray labels;
    for (int i = 0; i < 5000; i++)
        labels += "[Label" + QByteArray::number(i) + "]\nType=LABEL\nCaption=One\n";
    Host->Start(false);
    for (const auto& [layout, html] : { std::pair(page, tables), std::pair(page, padding), std::pair(labels, page) }) {
        WriteSkinFile("Endless", "Skin.ini", layout);
        WriteSkinFile("Endless", "page.htm", html);
        Reports.clear();
        Host->SelectSkin("*Endless");
        EXPECT_EQ(Reports.size(), 1) << html.left(20).toStdString();
        EXPECT_NE(Host->SkinName(), "*Endless");
        EXPECT_FALSE(Host->Layout().Buttons.empty());
    }
}

// The note of a start that didn't get through is held by nobody any more.
TEST_F(PackageTest, ASkinThatEndedTheLastStartIsLeftOutUntilAPersonWantsIt)
{
    WriteSkinFile("Fatal", "Skin.ini", "[Only]\nType=PANEL\nAlign=TOP\nHeight=20\n");
    const QString skin = Folder.path() + "/user/Skins/Fatal";
    const auto modified = QByteArray::number(qlonglong(LookAt(skin)->Modified));
    ASSERT_TRUE(WriteFile(Folder.path() + "/user/PlugInOnTrial.1.1", skin.toUtf8() + '\t' + modified));
    Settings->OpenArea().WriteString("SkinFolder", "*Fatal");
    Host->Start(false);
    EXPECT_NE(Host->SkinName(), "*Fatal");
    Host->SelectSkin("*Fatal");
    EXPECT_EQ(Host->Layout().Panels.size(), 1u);
}

TEST_F(PackageTest, APageOfASkinOpensNoOtherFile)
{
    const QString secret = Folder.path() + "/secret.txt";
    ASSERT_TRUE(WriteFile(secret, "secret"));
    const TSkinWebControl page(Window, [](const QString&) { return std::nullopt; });
    const QVariant found = page.document()->resource(QTextDocument::ImageResource, QUrl::fromLocalFile(secret));
    EXPECT_EQ(found.toByteArray(), "");
}

TEST_F(PackageTest, ButtonsChangePanelsAndLayouts)
{
    WriteSkinFile("Two", "Other.ini", "[Only]\nType=PANEL\nAlign=TOP\nHeight=20\n");
    WriteSkinFile("Two", "Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=20\n[Drawer]\nType=PANEL\nAlign=BOTTOM\nHeight=30\n"
        "[Pull]\nType=BUTTON\nParent=Top\nImage=Play.bmp\nCommand=PanelChangeCmd\nGroupPanel=Drawer\n"
        "[Swap]\nType=BUTTON\nParent=Top\nImage=Stop.bmp\nCommand=SkinChangeCmd\nSkinIniName=Other.ini\n");
    Host->Start(false);
    Host->SelectSkin("*Two");
    Window.show();
    EXPECT_FALSE(Find(Host->Layout().Panels, "Drawer")->isVisible());
    Find(Host->Layout().Buttons, "Pull")->Click();
    EXPECT_TRUE(Find(Host->Layout().Panels, "Drawer")->isVisible());
    Find(Host->Layout().Buttons, "Swap")->Click();
    QApplication::processEvents();
    EXPECT_TRUE(Find(Host->Layout().Panels, "Only"));
}

TEST_F(PackageTest, AMenuHasItsRowsWhateverEndsTheLines)
{
    WriteSkinFile("Rows", "Skin.ini", "[Mine]\r\nType=USERMENU\r\n1 = N37 \r\n2=-\r\n");
    Host->Start(false);
    Host->SelectSkin("*Rows");
    EXPECT_EQ(Host->Layout().UserMenus["Mine"], QStringList({ "N37", "-" }));
}

TEST_F(PackageTest, OnePopupIsOpenAtATime)
{
    WriteSkinFile("Popups", "Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=20\n"
        "[Left]\nType=PANEL\nGroupID=1\nPopup=1\n[Right]\nType=PANEL\nGroupID=2\nPopup=1\n"
        "[OpenLeft]\nType=BUTTON\nParent=Top\nImage=Play.bmp\nCommand=PanelChangeCmd\nGroupPanel=Left\n"
        "[OpenRight]\nType=BUTTON\nParent=Top\nImage=Stop.bmp\nCommand=PanelChangeCmd\nGroupPanel=Right\n");
    Host->Start(false);
    Host->SelectSkin("*Popups");
    Window.show();
    for (const char* name : { "Left", "Right" }) {
        Find(Host->Layout().Buttons, (QByteArray("Open") + name).constData())->Click();
        for (const char* each : { "Left", "Right" })
            EXPECT_EQ(Find(Host->Layout().Panels, each)->isVisible(), each == QByteArray(name)) << each;
    }
}

TEST_F(PackageTest, APanelAsHighAsTheWindowDoesNotMakeItGrowForEver)
{
    WriteSkinFile("Tall", "Skin.ini", "[Top]\nType=PANEL\nAlign=TOP\nHeight=0\n");
    Host->Start(false);
    Window.show();
    Host->SelectSkin("*Tall");
    const QSize least = Window.minimumSize();
    Window.resize(least + QSize(100, 100));
    EXPECT_EQ(Window.minimumSize(), least);
}

TEST_F(PackageTest, OddLayoutsAreWornAsTheySay)
{
    WriteSkinFile("Odd", "Skin.ini",
        "[Loose]\nType=PANEL\nAlign=TOP\nHeight=10\nLockAlign=0\n[Top]\nType=PANEL\nAlign=TOP\nHeight=20\n"
        "[Huge]\nType=PANEL\nTop=99\nWidth=60000\nHeight=60000\nImage=Stop.bmp\n"
        "[Play]\nType=BUTTON\nParent=Top\nImage=Play.bmp\nCommand=PlayPlayCmd\nHint=Play\n"
        "[Album]\nType=LABEL\nParent=Top\nCommand=LabelAlbumList\n"
        "[Volume]\nType=SLIDER\nParent=Loose\nHeight=4\nCommand=SliderVolume\n"
        "[Tabs]\nType=TABCONTROL\nParent=Huge\nWidth=150\nHeight=300\n");
    WriteSkinFile("Odd", "Play.bmp", "BM");
    Settings->Options().Find(u"NoDisplaySkinTooltip")->Take(1);
    Player.Levels[VolumeLevel] = 100;
    Host->Start(false);
    Host->SelectSkin("*Odd");
    Window.show();
    Window.grab();
    Host->Heartbeat();
    TSkinLayout& layout = Host->Layout();
    EXPECT_TRUE(Reports.value(0).contains("Play.bmp")) << "it is damaged, though the built-in skin lends one";
    EXPECT_EQ(Find(layout.Panels, "Loose")->y(), Find(layout.Panels, "Top")->y() + 20);

    TIniFile language;
    language.WriteString(u"ToolTip", u"PlayPlayCmd", "Spielen");
    Host->LoadToolTips(language, {});
    EXPECT_EQ(Find(layout.Buttons, "Play")->toolTip(), "");

    const auto send = [](QObject* control, QEvent::Type type, QPointF at) {
        QMouseEvent event(
            type, at, at, Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
        control->event(&event);
        return event.isAccepted();
    };
    EXPECT_FALSE(send(Find(layout.Labels, "Album"), QEvent::MouseButtonPress, { 50, 5 }))
        << "the window is moved by it";
    for (const auto type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
        send(Find(layout.Sliders, "Volume"), type, { 30, 2 });
    EXPECT_EQ(Player.Levels[VolumeLevel], 30);

    auto* page = new QWidget;
    layout.TabControls.at(0)->SetPage(page);
    layout.TabControls.at(0)->SetTabs({ "The first album", "The other album" }, 0);
    EXPECT_EQ(page->y(), 64 + 8) << "two rows, and a gap";
}

TEST_F(PackageTest, SaysWhatIsMissingAndStillGivesAWindow)
{
    WriteSkinFile("Broken", "Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=32\nImage=Gone.bmp\n"
        "[Own]\nType=BUTTON\nParent=Top\nImage=Damaged.bmp\nCommand=ExitCmd\n"
        "[Lent]\nType=BUTTON\nParent=Top\nLeft=40\nWidth=40\nImage=Play.bmp\nCommand=PlayPlayCmd\n"
        "[Divided]\nType=LOGO\nImage=Play.bmp\nImageWidth=0\n"
        "[Outside]\nType=STATIC\nParent=Top\nImage=..\\..\\..\\secret.bmp\n");
    WriteSkinFile("Broken", "Damaged.bmp", "BM");
    ASSERT_TRUE(WriteFile(Folder.path() + "/secret.bmp", *Host->Package().Find("Play.bmp")));
    Host->Start(false);
    Host->SelectSkin("*Broken");
    ASSERT_EQ(Reports.size(), 1);
    for (const char* name : { "Gone.bmp", "Damaged.bmp", "secret.bmp" })
        EXPECT_TRUE(Reports[0].contains(name)) << name;
    EXPECT_FALSE(Reports[0].contains("Play.bmp")) << "the built-in skin has it";

    Window.show();
    Window.grab();
    EXPECT_EQ(Host->Layout().Buttons.size(), 2u);
    EXPECT_EQ(Host->MainPanel().height(), Window.height() - 32);
}

TEST_F(PackageTest, AFewBytesNeverStandForMorePixelsThanAWindowNeeds)
{
    QString sections = "[Top]\nType=PANEL\nAlign=TOP\nHeight=32\nImage=Large.png\n";
    for (int i = 0; i < 20; i++)
        sections += QString("[Panel%1]\nType=PANEL\nWidth=4096\nHeight=4096\n").arg(i);
    WriteSkinFile("Large", "Skin.ini", sections.toLatin1());
    ASSERT_TRUE(QImage(20'000, 4'000, QImage::Format_Mono).save(Folder.path() + "/user/Skins/Large/Large.png"));
    Host->Start(false);
    Host->SelectSkin("*Large");
    ASSERT_EQ(Reports.size(), 1);
    for (const char* name : { "Large.png", "*Large\n" })
        EXPECT_TRUE(Reports[0].contains(name)) << name;
    EXPECT_LT(Host->Layout().Panels.size(), 10u);
}

} // namespace
