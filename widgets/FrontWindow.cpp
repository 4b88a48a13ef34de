#include "widgets/FrontWindow.h"

#include <QApplication>

#include <algorithm>

QWidget* FrontWindow()
{
    QWidget* active = QApplication::activeWindow();
    while (active && !active->isVisible()) // it has just closed, and goes back to its owner
        active = active->parentWidget() ? active->parentWidget()->window() : nullptr;
    if (active)
        return active;
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto shown = std::find_if(windows.begin(), windows.end(),
        [](const QWidget* each) { return each->isVisible() && each->windowType() == Qt::Window; });
    return shown == windows.end() ? nullptr : *shown;
}
