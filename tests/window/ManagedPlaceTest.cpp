/*
 * An event filter on the native window makes widget and window disagree, after which one call of
 * Check must change nothing and ten more must give the widget the window's geometry.
 */
#include "platform/window/ManagedPlace.h"

#include <QApplication>
#include <QResizeEvent>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

// Keeps from a widget what its window manager has made of it.
class TSilence : public QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        return event->type() == QEvent::Resize || event->type() == QEvent::Move;
    }
};

TEST(ManagedPlaceTest, AWidgetTakesTheSizeThatAWindowManagerForces)
{
    for (const bool isMaximised : { false, true }) {
        SCOPED_TRACE(isMaximised ? "maximised" : "normal");
        QWidget window;
        window.setGeometry(10, 20, 400, 300);
        window.show();
        QApplication::processEvents();
        TSilence silence;
        QWindow& handle = *window.windowHandle();
        handle.installEventFilter(&silence);
        if (isMaximised)
            window.setWindowState(Qt::WindowMaximized);
        else
            handle.resize(800, 500);
        QApplication::processEvents();
        ASSERT_NE(handle.size(), QSize(400, 300));
        ASSERT_EQ(window.size(), QSize(400, 300)) << "nobody has told it";
        // Left in place, the filter would go on swallowing the handle's resize and move events
        // while the checks run.
        handle.removeEventFilter(&silence);

        ManagedPlace place(window);
        place.Check();
        EXPECT_EQ(window.size(), QSize(400, 300)) << "the answer may be under way";
        // Ten calls are merely enough: the test doesn't say at which of them the widget follows.
        for (int check = 0; check < 10; check++)
            place.Check();
        EXPECT_EQ(window.geometry(), handle.geometry());
    }
}

} // namespace
