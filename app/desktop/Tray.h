// The window's icon in the notification area. A minimised window goes there, where there is such an area.
#pragma once

#include "commands/MenuNode.h"

#include <QObject>
#include <QTimer>

#include <functional>

class QMenu;
class QSystemTrayIcon;
class QWidget;
struct TWindowOptions;

class TTray : public QObject {
public:
    TTray(QWidget& window, const TWindowOptions& options);

    void ApplyState(); // after an option has changed
    void SetTitle(const QString& title);
    void SetOnDesktop(bool on);                 // the window is hidden then, so the icon is there
    bool HasWindow() const { return isInTray; } // some window managers no longer call it minimised
    void Restore();
    TMenuNode RestoreRow(); // is seen while the icon stands for the window

    std::function<std::unique_ptr<QMenu>()> MakeMenu;
    std::function<void()> Reappears;      // is called before a window that isn't large comes back
    std::function<void(QMenu&)> FillMenu; // before a desktop shows it, which may not wait for its rows

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool IsIconDue() const;
    void ShowIcon(bool on);
    void Minimise();

    QWidget& window;
    const TWindowOptions& options;
    QSystemTrayIcon* icon = nullptr; // made when it is first needed
    std::shared_ptr<QMenu> menu;
    QTimer filling; // its rows may have changed
    bool isInTray = false;
    Qt::WindowStates largeState; // of the window that is in the tray
    bool isOnDesktop = false;
};
