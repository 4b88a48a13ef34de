/*
 * Sends mouse and key events to the X server through XTest, over a connection of its own, so that
 * they reach the program as ordinary input. The calls only queue requests in Xlib; each public
 * method ends with XFlush, without which they could stay in the buffer.
 */
#include "tests/storm/Hands.h"

#include <X11/Xlib.h>
#include <X11/extensions/XTest.h>

struct THands::TConnection {
    Display* const Server = XOpenDisplay(nullptr);

    ~TConnection() { XCloseDisplay(Server); }
    // Screen -1 means the one that the pointer is on.
    void MoveTo(QPoint place) const { XTestFakeMotionEvent(Server, -1, place.x(), place.y(), CurrentTime); }
    void Button(int button, bool isDown) const { XTestFakeButtonEvent(Server, unsigned(button), isDown, CurrentTime); }
    void Key(int key, bool isDown) const { XTestFakeKeyEvent(Server, unsigned(key), isDown, CurrentTime); }
};

THands::THands()
    : connection(std::make_unique<TConnection>())
{
}

THands::~THands() = default;

void THands::Click(QPoint at, TButton button, int times)
{
    connection->MoveTo(at);
    for (int i = 0; i < times; i++) {
        connection->Button(button, true);
        connection->Button(button, false);
    }
    XFlush(connection->Server);
}

void THands::Drag(QPoint from, QPoint to, TButton button)
{
    constexpr int steps = 5;
    connection->MoveTo(from);
    connection->Button(button, true);
    // The pointer is at `from` already, so i starts at 1: over 10 pixels it stops at 2, 4, 6, 8
    // and 10.
    for (int i = 1; i <= steps; i++)
        connection->MoveTo(from + (to - from) * i / steps);
    connection->Button(button, false);
    XFlush(connection->Server);
}

void THands::Press(int key, const std::vector<int>& held)
{
    for (const int each : held)
        connection->Key(each, true);
    connection->Key(key, true);
    connection->Key(key, false);
    for (const int each : held)
        connection->Key(each, false);
    XFlush(connection->Server);
}
