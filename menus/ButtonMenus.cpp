#include "menus/ButtonMenus.h"

#include "core/CommandNames.h"
#include "skin/controls/SkinButton.h"

#include <QMenu>
#include <QMouseEvent>

void TButtonMenus::Watch(QMenu& menu, QWidget* control)
{
    opener = control;
    menu.installEventFilter(this);
}

// An open menu gets all moves of the mouse, wherever it is.
bool TButtonMenus::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::MouseMove || !opener)
        return false;
    auto& menu = static_cast<QMenu&>(*watched);
    const QPoint mouse = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    const QWidget& window = *opener->window();
    auto* button = dynamic_cast<TSkinButton*>(window.childAt(window.mapFromGlobal(mouse)));
    if (menu.geometry().contains(mouse) || !button || button == opener || !button->isEnabled()
        || !IsSubMenuCommand(button->Tag))
        return false;
    opener = nullptr;
    menu.close();
    button->Click();
    return true;
}
