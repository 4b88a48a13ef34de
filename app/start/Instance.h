// The one window that a person has on a screen. A second start gives it what it was asked to do, and ends.
//
// A window that doesn't answer within a second is left alone: the second start then plays for itself, and the first
// finds the request withdrawn when it wakes. One that isn't there yet is waited for: whoever clicks again because
// nothing happens wants one window.
//
// Other programs of the same user talk to the same socket, in lines: a command's name or a number, and what it is
// about. Each gets a line as its answer, and the next waits for that. docs/plug-ins.md lists the numbers, and has the
// form of older scripts.
//
//     echo "105 0" | socat - UNIX-CONNECT:$XDG_RUNTIME_DIR/vantorel-VTL2.0-0
#pragma once

#include "app/start/CommandLine.h"

#include <QSocketNotifier>
#include <QTimer>

#include <functional>
#include <memory>
#include <vector>

class TInstance {
public:
    // `identity` is that of the settings: copies of the program with one of their own run side by side.
    explicit TInstance(const QString& identity);
    ~TInstance();

    // Before there is a window. True: another one does it, and this start is over. Otherwise this start is the first
    // from now on, if there is none.
    bool SendCommandLineToInstance(const TCommandLine& line);
    bool BecomeFirst(); // without handing anything over; false: there is one
    bool IsFirst() const { return listener >= 0; }

    // What later starts ask for, as soon as the interface's event loop runs. Who isn't the first hears them when that
    // one has ended.
    void Listen(std::function<void(const TCommandLine&)> obey);
    using TReply = std::function<void(const QByteArray& answer)>;            // at once or later
    std::function<void(const QByteArray& line, const TReply& reply)> Answer; // to other programs
    void Resign(); // this one ends, and the next start is the first

private:
    class TCaller;

    bool IsOtherStarting() const;
    void AwaitCallers();
    void Accept();

    const QByteArray address;
    int listener = -1, lock = -1; // the first one's
    std::function<void(const TCommandLine&)> obey;
    std::unique_ptr<QSocketNotifier> arrivals;
    std::unique_ptr<QTimer> succession; // while another one is the first
    std::vector<std::unique_ptr<TCaller>> callers;
};
