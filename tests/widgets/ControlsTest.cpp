#include "core/ProcessorUsage.h"
#include "tests/FreshMachine.h"
#include "widgets/Notices.h"
#include "widgets/controls/NoScrollListBox.h"
#include "widgets/controls/Slider.h"

#include <QScreen>

static void Mouse(QWidget& control, QEvent::Type type, QPointF at, Qt::MouseButton button = Qt::LeftButton)
{
    QMouseEvent event(type, at, at, button, type == QEvent::MouseButtonRelease ? Qt::NoButton : button, {});
    QApplication::sendEvent(&control, &event);
}

static void Drag(QWidget& control, QPointF from, QPointF to)
{
    Mouse(control, QEvent::MouseButtonPress, from);
    Mouse(control, QEvent::MouseMove, to);
    Mouse(control, QEvent::MouseButtonRelease, to);
}

TEST(Slider, FollowsKeysAndThumbsBothWays)
{
    QLabel label;
    TLevelSlider slider(nullptr, &label, "%.1f to %.1f", 10);
    slider.resize(111, 40); // a pixel for each value
    slider.SetValue(25);
    slider.SetValue2(100);
    QKeyEvent left(QEvent::KeyPress, Qt::Key_Left, {});
    QApplication::sendEvent(&slider, &left);
    Drag(slider, { 105, 9 }, { 72, 9 });
    EXPECT_EQ(label.text(), "1.0 to 6.7");

    slider.Smooth = false;
    slider.SetOrientation(Qt::Vertical);
    slider.resize(40, 111);
    Drag(slider, { 9, 96 }, { 9, 59 });
    EXPECT_EQ(slider.Value(), 40);

    slider.resize(40, 11); // as long as its thumb
    Drag(slider, { 9, 5 }, { 9, 0 });
    EXPECT_EQ(slider.Value2(), 0);
}

namespace {

class TThreeRows : public TNoScrollListBox {
public:
    TThreeRows()
        : TNoScrollListBox(nullptr)
    {
        resize(100, 3 * ItemHeight());
    }
    std::vector<int> Chosen { 0, 1, 2 };

protected:
    int Count() const override { return 3; }
    std::vector<int> Selected() const override { return Chosen; }
    bool IsSelected(int row) const override { return std::ranges::count(Chosen, row) > 0; }
    void Select(const std::vector<int>& rows, int) override { Chosen = rows; }
    bool MoveSelection(int) override { return false; }
};

} // namespace

TEST(NoScrollListBox, KeepsItsSelectionUntilThePressEndsWhereItBegan)
{
    TThreeRows list;
    const auto at = [&](int row) { return QPointF(50, (row + 0.5) * list.ItemHeight()); };
    Drag(list, at(0), at(2));
    EXPECT_EQ(list.Chosen.size(), 3u);
    Drag(list, at(1), at(1));
    EXPECT_EQ(list.Chosen, std::vector<int> { 1 });
}

TEST(Notices, StackUntilTheColumnIsFullAndGoOnWhenOneHasClosed)
{
    TNotices notices;
    notices.AllowScroll = false;
    int clicks = 0, shown = 0;
    notices.OnClick = [&] { clicks++; };
    while (shown < 100 && notices.ShowPopUp())
        shown++;
    const QRect work = QGuiApplication::primaryScreen()->availableGeometry();
    EXPECT_EQ(shown, work.height() / 123);

    const QPoint second(work.width() - 164, work.height() - 2 * 123);
    QWidget* window = QApplication::topLevelAt(second);
    ASSERT_TRUE(window && window->pos() == second);
    Mouse(*window, QEvent::MouseButtonRelease, { 1, 1 }, Qt::RightButton);
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(notices.ShowPopUp());
    EXPECT_FALSE(notices.ShowPopUp());
}

TEST(ProcessorUsage, SeesAProcessorThatIsKeptBusy)
{
    cpu_set_t before, one;
    sched_getaffinity(0, sizeof before, &before);
    const int mine = sched_getcpu();
    CPU_ZERO(&one);
    CPU_SET(size_t(mine), &one);
    sched_setaffinity(0, sizeof one, &one);
    SampleProcessorTimes();
    QElapsedTimer busy;
    for (busy.start(); busy.elapsed() < 300;) { }
    SampleProcessorTimes();
    sched_setaffinity(0, sizeof before, &before);
    EXPECT_GE(GetProcessorUsage(mine), 80);
    EXPECT_EQ(GetProcessorUsage(GetProcessorCount()), 0);
}
