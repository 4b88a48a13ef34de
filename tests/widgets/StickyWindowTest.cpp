#include "widgets/StickyWindow.h"
#include "tests/FreshMachine.h"

#include <QWidget>

namespace {

struct TWindow : QWidget {
    explicit TWindow(const QRect& place)
        : QWidget(nullptr, Qt::FramelessWindowHint)
    {
        setGeometry(place);
        show();
    }
    TStickyWindow* Sticky = new TStickyWindow(*this);
};

void Rest()
{
    Until([] { return false; }, 400);
}

} // namespace

TEST(StickyWindow, GluedWindowsFollowTheEdgeThatTheyHangOn)
{
    TWindow docker({ 100, 100, 200, 200 }), below({ 100, 300, 100, 50 }), next({ 200, 320, 50, 100 });
    TWindow right({ 300, 120, 50, 50 }), over({ 150, 150, 50, 50 });
    docker.Sticky->IsDocker = true;
    Rest();

    docker.setGeometry(130, 140, 260, 220);
    EXPECT_EQ(below.pos(), QPoint(130, 360));
    EXPECT_EQ(next.pos(), QPoint(230, 380)); // it hangs on the one below
    EXPECT_EQ(right.pos(), QPoint(390, 160));
    EXPECT_EQ(over.pos(), QPoint(150, 150));

    Rest();
    docker.showFullScreen();
    Rest();
    docker.showNormal();
    Rest();
    docker.Sticky->Alone([&] { docker.move(400, 400); });
    EXPECT_EQ(below.pos(), QPoint(130, 360));

    below.move(400, 620); // each has its new place, and they go on together at once
    docker.resize(260, 240);
    EXPECT_EQ(below.pos(), QPoint(400, 640));
}

TEST(StickyWindow, AWindowAsWideAsItsDockerStaysWithItsCorner)
{
    TWindow docker({ 100, 100, 200, 200 }), below({ 100, 300, 200, 50 });
    docker.Sticky->IsDocker = true;
    Rest();
    docker.resize(300, 200);
    EXPECT_EQ(below.x(), 100);

    below.move(200, 300);
    Rest();
    for (const int width : { 200, 300 }) {
        docker.resize(width, 200);
        Rest();
        EXPECT_EQ(below.x() + below.width(), 100 + width) << "it was moved to the right";
    }
}

TEST(StickyWindow, AWindowThatOthersMoveSnapsWhenItRests)
{
    TWindow other({ 100, 100, 200, 200 }), moved({ 500, 500, 100, 100 });
    Rest();
    moved.move(310, 150);
    EXPECT_TRUE(Until([&] { return moved.pos() == QPoint(300, 150); }));
}
