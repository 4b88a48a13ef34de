// The native window that a picture is drawn into from another thread. It fills its panel, lies beneath the panel's
// other windows and lets the mouse through.
#pragma once

#include <QWindow>

#include <functional>

class PictureWindow : public QWindow {
public:
    struct Watcher {
        std::function<void(WId)> Came;            // may be drawn into from now on
        std::function<void()> Goes;               // returns when nobody draws into it any more
        std::function<void(QSize, double)> Sized; // in the panel's units, and pixels for each
        std::function<void(bool)> Exposed;        // its content is gone, or it is hidden
    };

    PictureWindow(QWindow* panel, Watcher watcher);
    ~PictureWindow() override;

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* panel, QEvent* event) override;

private:
    void Fit();

    Watcher watcher;
};
