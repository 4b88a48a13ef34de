#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinPanel.h"
#include "skin/controls/SkinPicLabel.h"
#include "skin/controls/SkinSlider.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QToolTip>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

class ControlsTest : public testing::Test {
protected:
    ControlsTest()
        : panel(window)
    {
        window.resize(300, 100);
        panel.resize(300, 100);
        panel.Color = Qt::white;
        window.show();
    }

    void Mouse(QWidget& control, QEvent::Type type, QPoint at, Qt::MouseButton button = Qt::LeftButton)
    {
        const bool isHeld = type != QEvent::MouseButtonRelease;
        QMouseEvent event(type, QPointF(at), control.mapToGlobal(QPointF(at)),
            type == QEvent::MouseMove ? Qt::NoButton : button, isHeld ? Qt::MouseButtons(button) : Qt::MouseButtons(),
            Qt::NoModifier);
        QApplication::sendEvent(&control, &event);
    }

    uint32_t ColorOf(const QWidget& control) { return panel.grab().toImage().pixel(control.geometry().center()); }

    QWidget window;
    TSkinPanel panel;
};

TPixels Frames(std::initializer_list<uint32_t> colors, int width, int height)
{
    TPixels picture(int(colors.size()) * width, height);
    int x = 0;
    for (const uint32_t color : colors)
        picture.FillRectColor(std::exchange(x, x + width), 0, width, height, color);
    return picture;
}

TEST_F(ControlsTest, ButtonShowsItsStates)
{
    constexpr uint32_t atRest = 0xFF111111, notNow = 0xFF222222, mouseOver = 0xFF333333, pressedOrOn = 0xFF444444;
    TSkinButton button(panel);
    button.setGeometry(10, 10, 20, 20);
    button.Transparent = TDrawMode::Opaque;
    button.Image = Frames({ atRest, notNow, mouseOver, pressedOrOn }, 20, 20);
    int clicks = 0;
    button.OnClick = [&](TSkinButton&) { ++clicks; };
    button.show();

    EXPECT_EQ(ColorOf(button), atRest);
    Mouse(button, QEvent::MouseButtonPress, { 5, 5 });
    EXPECT_EQ(ColorOf(button), pressedOrOn);
    Mouse(button, QEvent::MouseMove, { 50, 5 });
    EXPECT_EQ(ColorOf(button), mouseOver) << "held, but the mouse has left";
    Mouse(button, QEvent::MouseButtonRelease, { 50, 5 });
    EXPECT_EQ(ColorOf(button), atRest);
    EXPECT_EQ(clicks, 0);
    button.setEnabled(false);
    EXPECT_EQ(ColorOf(button), notNow);
    button.setEnabled(true);

    button.GroupIndex = 1;
    button.AllowAllUp = true;
    button.Click();
    EXPECT_EQ(ColorOf(button), pressedOrOn);
    button.SetWindowActive(false);
    EXPECT_EQ(ColorOf(button), notNow);
    button.SetWindowActive(true);
    button.Click();
    EXPECT_EQ(ColorOf(button), atRest);
    EXPECT_EQ(clicks, 2);
}

TEST_F(ControlsTest, SwitchesOfAGroupReleaseEachOther)
{
    TSkinButton first(panel), second(panel), stranger(panel);
    first.GroupIndex = second.GroupIndex = 3;
    stranger.GroupIndex = 4;
    stranger.SetDown(true);
    first.Click();
    second.Click();
    second.Click();
    EXPECT_FALSE(first.IsDown());
    EXPECT_TRUE(second.IsDown());
    EXPECT_TRUE(stranger.IsDown());
}

TEST_F(ControlsTest, SliderFollowsTheMouse)
{
    struct TCase {
        bool isUpright, isTrackBar;
        QPoint mouse;
        int position;
    };
    for (const TCase& each : std::initializer_list<TCase> {
             { false, false, { 105, 5 }, 52 },
             { false, false, { 0, 5 }, 0 },
             { false, false, { 200, 5 }, 100 },
             { true, true, { 5, 50 }, 50 },
             { true, true, { 5, 95 }, 0 },
             { true, true, { 5, 14 }, 90 },
         }) {
        TSkinSlider slider(panel);
        slider.VertSlider = each.isUpright;
        slider.TrackBarStyle = each.isTrackBar;
        slider.resize(each.isUpright ? QSize(10, 100) : QSize(200, 10));
        slider.ThumbImage = TPixels(20, 10); // two frames
        int changes = 0;
        slider.OnChange = [&](TSkinSlider&) { ++changes; };
        slider.SetPosition(1);
        Mouse(slider, QEvent::MouseButtonPress, each.mouse);
        EXPECT_EQ(slider.Position(), each.position);
        EXPECT_EQ(changes, each.isTrackBar) << "a slider tells when it is released";
        slider.SetPosition(70);
        EXPECT_EQ(slider.Position(), each.position) << "the hand goes first";
        Mouse(slider, QEvent::MouseButtonRelease, each.mouse);
        EXPECT_EQ(changes, 1 + each.isTrackBar);
        slider.SetPosition(70);
        EXPECT_EQ(slider.Position(), 70);
    }
}

TEST_F(ControlsTest, SliderFollowsTheKeysAlongItsLine)
{
    struct TCase {
        bool isUpright;
        Qt::Key key;
        Qt::KeyboardModifiers held;
        int position; // -100 to 100, from 95
    };
    for (const TCase& each : std::initializer_list<TCase> {
             { true, Qt::Key_Up, {}, 97 },
             { true, Qt::Key_Down, {}, 93 },
             { true, Qt::Key_Left, {}, 95 },
             { true, Qt::Key_Up, Qt::ControlModifier, 95 },
             { false, Qt::Key_Right, Qt::KeypadModifier, 97 },
             { false, Qt::Key_Down, {}, 95 },
             { false, Qt::Key_PageUp, {}, 100 },
             { false, Qt::Key_PageDown, {}, 75 },
             { false, Qt::Key_Home, {}, -100 },
         }) {
        TSkinSlider slider(panel);
        slider.VertSlider = each.isUpright;
        slider.SetRange(-100, 100);
        slider.SetPosition(95);
        int told = 95;
        slider.OnChange = [&](TSkinSlider& changed) { told = changed.Position(); };
        QKeyEvent press(QEvent::KeyPress, each.key, each.held);
        QApplication::sendEvent(&slider, &press);
        EXPECT_EQ(told, each.position) << each.key;
        EXPECT_EQ(press.isAccepted(), each.position != 95) << "the player may want the others";
    }
}

TEST_F(ControlsTest, RightButtonCancelsADrag)
{
    TSkinSlider slider(panel);
    slider.resize(200, 10);
    slider.ThumbImage = TPixels(20, 10);
    int changes = 0;
    slider.OnChange = [&](TSkinSlider&) { ++changes; };
    Mouse(slider, QEvent::MouseButtonPress, { 50, 5 });
    Mouse(slider, QEvent::MouseButtonPress, { 50, 5 }, Qt::RightButton);
    Mouse(slider, QEvent::MouseMove, { 150, 5 });
    Mouse(slider, QEvent::MouseButtonRelease, { 150, 5 });
    EXPECT_EQ(changes, 0);
}

TEST_F(ControlsTest, SliderIsLitUpToItsThumb)
{
    constexpr uint32_t line = 0xFF505050, lit = 0xFFF0B040, rest = 0xFFFFFFFF, held = 0xFF00FF00;
    TSkinSlider slider(panel);
    slider.Transparent = TDrawMode::Alpha;
    slider.setGeometry(0, 0, 200, 10);
    slider.BarImage = Frames({ line }, 16, 10);
    slider.Bar2Image = Frames({ lit }, 16, 10);
    slider.ThumbImage = Frames({ held, rest }, 10, 10);
    slider.SetPosition(50); // the thumb stands at 95
    slider.show();
    const auto colorAt = [&](int x) { return panel.grab().toImage().pixel(x, 5); };
    EXPECT_EQ(colorAt(94), lit);
    EXPECT_EQ(colorAt(95), rest);
    EXPECT_EQ(colorAt(104), rest);
    EXPECT_EQ(colorAt(105), line);
    slider.SetLitEnd(80); // downloaded that far
    EXPECT_EQ(colorAt(150), lit);
    EXPECT_EQ(colorAt(160), line);
    slider.SetRange(0, 0);
    EXPECT_EQ(colorAt(50), line) << "without a scale there is only the line";
}

TEST_F(ControlsTest, AHintAtTheLowerEdgeOfTheScreenKeepsNoClickFromTheButtons)
{
    window.move(0, window.screen()->geometry().bottom() + 1 - window.height());
    panel.Align = TAlign::Bottom;
    TSkinButton button(panel);
    button.setGeometry(10, 60, 20, 20);
    button.ShowHintAt(button.mapToGlobal(QPoint(10, 10)), "Full screen");
    const auto windows = QApplication::topLevelWidgets();
    const auto hint = std::ranges::find_if(windows, [](const QWidget* each) { return each->inherits("QTipLabel"); });
    ASSERT_NE(hint, windows.end());
    EXPECT_LT((*hint)->geometry().center().y(), window.y()); // the test platform gives it a frame
    EXPECT_TRUE((*hint)->windowFlags() & Qt::WindowTransparentForInput);
    QToolTip::hideText();
}

TEST(SkinPicLabel, FindsWordsInAMapping)
{
    struct TCase {
        const char16_t* word;
        int place;
    };
    for (const TCase& each : { TCase { u"end", 3 }, { u"Play", 1 }, { u"STOP", 3 }, { u"x", 0 }, { u"", 0 } }) {
        int count;
        EXPECT_EQ(FindInMapping(u"PLAY,PAUSE STOP;END", each.word, count), each.place);
        EXPECT_EQ(count, 3);
    }
}

TEST(SkinPanel, CutsAShapeByItsColor)
{
    TPixels picture(4, 2);
    picture.FillRectColor(1, 0, 2, 1, 0xFFFFFFFF);
    picture.FillRectColor(2, 1, 2, 1, 0xFF00FF00);
    EXPECT_EQ(CreateRegionFromDIB({ 0, 0, 9, 9 }, picture, { 0, 0 }), QRegion(1, 0, 2, 1) + QRegion(2, 1, 2, 1));
    EXPECT_TRUE(CreateRegionFromDIB({ 0, 0, 4, 2 }, picture, { 7, 0 }).isEmpty());
}

} // namespace

TEST(SkinPanel, KeepsItsPlaceAgainstALateReportOfAnEarlierOne)
{
    const QRect earlier(0, 572, 960, 56), place(0, 212, 440, 56);
    QWidget window;
    window.resize(440, 268);
    TSkinPanel panel(window);
    panel.setAttribute(Qt::WA_NativeWindow);
    panel.setGeometry(place);
    window.show();
    QCoreApplication::processEvents();

    panel.windowHandle()->setGeometry(earlier);
    QCoreApplication::processEvents();
    EXPECT_EQ(panel.geometry(), place);
    EXPECT_EQ(panel.windowHandle()->geometry(), place);
}
