// What a person does to the playlist or the control box.
#pragma once

#include "platform/window/SizeMove.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/SideWindow.h"
#include "tests/FreshMachine.h"

#include <QApplication>
#include <QMouseEvent>

inline void PutByHand(QWidget* window, const QRect& place)
{
    auto& side = dynamic_cast<TSideWindow&>(*window);
    Until([] { return false; }, 1000); // the window manager has answered by then
    side.Layout().Mover.Begin({}, {});
    side.setGeometry(place);
    QMouseEvent letsGo(QEvent::MouseButtonRelease, QPointF(), QPointF(), Qt::LeftButton, {}, {});
    QApplication::sendEvent(&side, &letsGo);
}

inline void PutByHand(QWidget* window, QPoint place) { PutByHand(window, { place, window->size() }); }
