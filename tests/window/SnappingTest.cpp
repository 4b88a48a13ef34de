#include "platform/window/Snapping.h"

#include <gtest/gtest.h>

// A task bar of 30 pixels at the bottom, and one other window.
static const SnapTargets desk { { { 0, 0, 1280, 690 }, { 0, 0, 1280, 720 } }, { { 100, 100, 200, 200 } }, 15 };

TEST(Snapping, AMovedWindowGoesToTheNearestEdge)
{
    const struct {
        QPoint Corner, Offset;
    } rows[] = {
        { { 310, 150 }, { -10, 0 } },                                                         // beside the other window
        { { 315, 150 }, { -15, 0 } }, { { 316, 150 }, { 0, 0 } }, { { 310, 400 }, { 0, 0 } }, // far below it
        { { 600, 580 }, { 0, 10 } },                                                          // the task bar
        { { 600, 612 }, { 0, 8 } },  // the monitor's edge is nearer
        { { 1290, 400 }, { 0, 0 } }, // a monitor draws nothing from outside
    };
    for (const auto& row : rows)
        EXPECT_EQ(SnapOffset({ { row.Corner, QSize(100, 100) } }, desk), row.Offset) << row.Corner.x();

    EXPECT_EQ(SnapOffset({ { 600, 400, 100, 100 }, { 700, 400, 575, 100 } }, desk), QPoint(5, 0)); // as a whole
}

TEST(Snapping, OnlyDraggedEdgesSnap)
{
    const QRect place(305, 105, 400, 580);
    EXPECT_EQ(SnapEdges(place, Qt::LeftEdge, desk), QRect(300, 105, 405, 580));
    EXPECT_EQ(SnapEdges(place, Qt::RightEdge | Qt::BottomEdge, desk), QRect(305, 105, 400, 585));
}
