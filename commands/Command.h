// What is known about a command, and about who sent it.
#pragma once

#include <QPointer>
#include <QString>

#include <optional>

class QWidget;

struct TCommandState {
    bool IsAvailable = true;
    std::optional<bool> IsOn; // what its menu item shows checked; none: nothing that could be on
};

// Who sent a command: a popup menu opens below it.
struct TCommandSender {
    QPointer<QWidget> Control; // none: the mouse
    QString Argument;          // an address, a layout, or the name of a user menu
};
