// What somebody else's code puts into a window of ours, over a connection of its own to the server, and when. A single
// window whose number it has told is a matter of ForeignWindow.h.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QRect>
#include <QString>

#include <functional>
#include <vector>

class QWidget;

class HostedWindows : QAbstractNativeEventFilter {
public:
    explicit HostedWindows(QWidget& holder); // which keeps its own window for as long as this lives
    ~HostedWindows() override;

    std::function<void()> Changed;              // one came or went, was shown or hidden
    std::function<void(const QString&)> Titled; // somebody else has named the holder

    bool HasAny() const { return !All().empty(); }
    bool IsAnyShown() const;
    void Place(const QRect& place) const; // all of them, in the holder
    void AskToClose() const;              // as a window manager would

private:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;
    std::vector<unsigned long> All() const;

    const unsigned long window;
};
