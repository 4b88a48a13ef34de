// Every turn of the wheel counts, also the first after the mouse has moved. XWayland has one device for moves and one
// for the wheel. When they take turns, the toolkit asks the server how far the wheel is; that has the new turn in it,
// which then seems to be no turn at all.
#pragma once

#include <QAbstractNativeEventFilter>

// One of these, for as long as there are windows.
class WheelTurns : QAbstractNativeEventFilter {
public:
    WheelTurns();
    ~WheelTurns() override;

private:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;

    int extension = 0; // the server's number for input devices
};
