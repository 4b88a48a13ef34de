#include "widgets/DoubleTap.h"

#include <QApplication>
#include <QFontMetrics>
#include <QMouseEvent>
#include <QPointingDevice>

TDoubleTap::TDoubleTap() { qApp->installEventFilter(this); }

bool TDoubleTap::eventFilter(QObject* watched, QEvent* event)
{
    const bool isPress = event->type() == QEvent::MouseButtonPress, isMove = event->type() == QEvent::MouseMove;
    if ((!isPress && !isMove && event->type() != QEvent::MouseButtonDblClick) || !watched->isWidgetType())
        return false;
    const auto& tap = *static_cast<const QMouseEvent*>(event);
    if (tap.deviceType() != QInputDevice::DeviceType::TouchScreen)
        return false;
    const quint64 now = tap.timestamp(), interval = QApplication::doubleClickInterval();
    const int finger = QFontMetrics(QApplication::font()).height(); // as wide, about
    const bool isNear = (tap.globalPosition() - place).manhattanLength() < finger;
    if (isMove) {
        first = isNear ? first : 0; // a swipe is no tap
        return false;
    }
    const bool isSecond = isPress && first && now != first // else it goes on to the parent
        && now - first < interval && isNear;
    first = isPress && !isSecond ? now : 0;
    place = tap.globalPosition();
    if (!isSecond)
        return false;
    QMouseEvent second(QEvent::MouseButtonDblClick, tap.position(), tap.scenePosition(), tap.globalPosition(),
        tap.button(), tap.buttons(), tap.modifiers(), tap.pointingDevice());
    second.setTimestamp(now);
    QApplication::sendEvent(watched, &second);
    return true;
}
