#include "widgets/DoubleTap.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointingDevice>
#include <QWidget>
#include <gtest/gtest.h>

TEST(DoubleTap, IsSeenWhereTheFingerComesDownBesideItsFirstPlace)
{
    struct TTapped : QWidget {
        int Once = 0, Twice = 0;
        void mousePressEvent(QMouseEvent*) override { ++Once; }
        void mouseDoubleClickEvent(QMouseEvent*) override { ++Twice; }
    } window;
    QWidget label(&window); // leaves its clicks to the window
    const TDoubleTap doubleTap;
    const QPointingDevice finger("finger", 1, QInputDevice::DeviceType::TouchScreen,
        QPointingDevice::PointerType::Finger, QInputDevice::Capability::Position, 10, 0);
    const QPointingDevice& mouse = *QPointingDevice::primaryPointingDevice();

    quint64 now = 1000;
    const auto doubleClicks = [&](const QPointingDevice& device, QPoint apart, int after, QPoint swiped = {}) {
        window.Once = window.Twice = 0;
        now += 5000;
        const QPoint place(100, 100);
        for (const auto& [tapped, time] : { std::pair(place, now), { place + apart, now + after } }) {
            QMouseEvent press(QEvent::MouseButtonPress, tapped, tapped, Qt::LeftButton, Qt::LeftButton, {}, &device);
            press.setTimestamp(time);
            QApplication::sendEvent(&label, &press);
            const QPoint to = tapped + swiped;
            QMouseEvent move(QEvent::MouseMove, to, to, Qt::NoButton, Qt::LeftButton, {}, &device);
            QApplication::sendEvent(&label, &move);
        }
        EXPECT_EQ(window.Once + window.Twice, 2);
        return window.Twice;
    };
    EXPECT_EQ(doubleClicks(finger, { 7, -4 }, 200), 1);
    EXPECT_EQ(doubleClicks(finger, { 90, 0 }, 200), 0) << "on another control";
    EXPECT_EQ(doubleClicks(finger, { 7, -4 }, 2000), 0) << "too late";
    EXPECT_EQ(doubleClicks(finger, { 7, -4 }, 200, { 0, -90 }), 0) << "swipes over a long list";
    EXPECT_EQ(doubleClicks(mouse, { 7, -4 }, 200), 0) << "the toolkit counts those";
}
