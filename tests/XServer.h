// A screen of a test's own, and what its mouse and keyboard do. DISPLAY names it for as long as it lives.
#pragma once

#include <QPoint>
#include <QProcess>

#include <gtest/gtest.h>

// The player has types of these names too.
#define Time XTime
#define Screen XScreen
#include <X11/Xlib.h>
#undef Time
#undef Screen

class XServer {
public:
    XServer()
    {
        server.start("Xvfb", { "-displayfd", "1", "-screen", "0", "320x240x24", "-nolisten", "tcp" });
        while (!server.canReadLine() && server.waitForReadyRead()) { }
        qputenv("DISPLAY", ':' + server.readLine().trimmed());
        display = XOpenDisplay(nullptr);
        if (!display)
            throw std::runtime_error("Xvfb doesn't start");
        XSelectInput(display, XDefaultRootWindow(display),
            KeyPressMask | KeyReleaseMask | ButtonPressMask | ButtonReleaseMask | PointerMotionMask);
        XSync(display, False);
    }
    ~XServer()
    {
        XCloseDisplay(display);
        server.terminate();
        server.waitForFinished();
        before.isNull() ? qunsetenv("DISPLAY") : qputenv("DISPLAY", before);
    }

    // Since it started: "+Return -Return +1 -1 12,0". A place counts from the middle, where the mouse starts.
    QString Input()
    {
        for (XEvent event; XPending(display);) {
            XNextEvent(display, &event);
            const char sign = event.type == KeyPress || event.type == ButtonPress ? '+' : '-';
            if (event.type == KeyPress || event.type == KeyRelease)
                input += sign + QString(XKeysymToString(XLookupKeysym(&event.xkey, 0)));
            else if (event.type == ButtonPress || event.type == ButtonRelease)
                input += sign + QString::number(event.xbutton.button);
            else if (event.type == MotionNotify)
                input += QStringLiteral("%1,%2").arg(event.xmotion.x - 160).arg(event.xmotion.y - 120);
        }
        return input.join(' ');
    }

private:
    const QByteArray before = qgetenv("DISPLAY");
    QProcess server;
    Display* display = nullptr;
    QStringList input;
};
