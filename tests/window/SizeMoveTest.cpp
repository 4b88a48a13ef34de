/*
 * Sends made-up mouse and key events to a real widget and compares its geometry as a drag goes on.
 * Begin takes the edges held and the global point of the press; without edges the window moves. A
 * move event without the button, or Escape, ends the drag.
 */
#include "platform/window/SizeMove.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWidget>
#include <gtest/gtest.h>

namespace {

class SizeMoveTest : public testing::Test {
protected:
    SizeMoveTest()
        : mover(window)
    {
        window.setWindowFlag(Qt::FramelessWindowHint);
        window.setGeometry(start);
        window.setMinimumSize(100, 50);
        window.show();
    }

    void MoveMouse(QPoint to, Qt::MouseButtons buttons = Qt::LeftButton)
    {
        QMouseEvent event(QEvent::MouseMove, window.mapFromGlobal(QPointF(to)), QPointF(to), Qt::NoButton, buttons, {});
        QApplication::sendEvent(&window, &event);
    }

    const QRect start { 200, 100, 400, 300 };
    QWidget window;
    // Is built from the window, so it must stay declared after it.
    SizeMove mover;
};

TEST_F(SizeMoveTest, KnowsTheEdges)
{
    EXPECT_EQ(mover.EdgesAt({ 2, 150 }), Qt::LeftEdge);
    EXPECT_EQ(mover.EdgesAt({ 398, 298 }), Qt::RightEdge | Qt::BottomEdge);
    EXPECT_EQ(mover.EdgesAt({ 200, 150 }), Qt::Edges());
    mover.Sizable = Qt::LeftEdge | Qt::RightEdge;
    EXPECT_EQ(mover.EdgesAt({ 2, 2 }), Qt::LeftEdge);
}

TEST_F(SizeMoveTest, SizesAndMoves)
{
    mover.Begin(Qt::LeftEdge | Qt::TopEdge, { 200, 100 });
    MoveMouse({ 150, 110 });
    // The left edge goes from 200 to 150 and the top from 100 to 110, while right and bottom stay
    // at 600 and 400.
    EXPECT_EQ(window.geometry(), QRect(150, 110, 450, 290));
    MoveMouse({ 900, 110 });
    EXPECT_EQ(window.geometry(), QRect(500, 110, 100, 290)) << "it stops at its least size";
    MoveMouse({ 900, 110 }, Qt::NoButton);
    EXPECT_FALSE(mover.IsActive()) << "the release was lost";

    window.setGeometry(start);
    mover.Begin({}, { 300, 120 });
    MoveMouse({ 310, 100 });
    EXPECT_EQ(window.geometry(), start.translated(10, -20));
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QApplication::sendEvent(&window, &escape);
    EXPECT_EQ(window.geometry(), start);
    EXPECT_FALSE(mover.IsActive());
}

TEST_F(SizeMoveTest, KeepsTheOtherEdgesWhenARatioIsKept)
{
    mover.OnPlace = [](QRect& place, Qt::Edges) { place.setHeight(place.width() * 3 / 4); };
    mover.Begin(Qt::TopEdge | Qt::LeftEdge, { 200, 100 });
    MoveMouse({ 120, 100 });
    // The width grows by 80 to 480, which makes the height 360; the bottom stays at 400, so the
    // top goes to 40.
    EXPECT_EQ(window.geometry(), QRect(120, 40, 480, 360));
}

} // namespace
