#include "platform/window/SizeMove.h"

#include "platform/window/WindowManager.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWidget>

#include <algorithm>

static bool managerPlacesWindows = false; // as a drag has found

SizeMove::SizeMove(QWidget& window)
    : QObject(&window)
    , window(window)
{
}

Qt::Edges SizeMove::EdgesAt(QPoint inWindow) const
{
    constexpr int usualDpi = 96;
    const int width = std::max(EdgeWidth, EdgeWidth * window.logicalDpiX() / usualDpi);
    Qt::Edges near;
    near.setFlag(Qt::LeftEdge, inWindow.x() < width);
    near.setFlag(Qt::RightEdge, inWindow.x() >= window.width() - width);
    near.setFlag(Qt::TopEdge, inWindow.y() < width);
    near.setFlag(Qt::BottomEdge, inWindow.y() >= window.height() - width);
    return near & Sizable;
}

Qt::CursorShape SizeMove::CursorFor(Qt::Edges edges)
{
    const bool across = edges & (Qt::LeftEdge | Qt::RightEdge);
    const bool upright = edges & (Qt::TopEdge | Qt::BottomEdge);
    if (across && upright)
        return edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
    return across ? Qt::SizeHorCursor : upright ? Qt::SizeVerCursor : Qt::ArrowCursor;
}

void SizeMove::Begin(Qt::Edges edges, QPoint globalPosition)
{
    if (isActive)
        return;
    isActive = true;
    dragged = edges;
    pressed = pointed = globalPosition;
    start = window.geometry();
    found = PlaceOnServer(window);
    asked.clear();
    isObeyed = isHandedOver = false;
    fillsHalf = !edges && FillsHalfOfScreen(window);
    qApp->installEventFilter(this);
    if (OnBegin)
        OnBegin();
}

void SizeMove::BeginWithKeys(Qt::Edges edges)
{
    if (isActive)
        return;
    Begin(edges, QCursor::pos());
    byKeys = true;
    window.grabMouse(edges ? CursorFor(edges) : Qt::SizeAllCursor);
}

bool SizeMove::Press(int key)
{
    constexpr int step = 10;
    if (key == Qt::Key_Escape)
        window.setGeometry(start);
    if (key == Qt::Key_Escape || (byKeys && (key == Qt::Key_Return || key == Qt::Key_Enter))) {
        End();
        return true;
    }
    if (byKeys) {
        pressed -=
            step * QPoint((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
        Follow(pointed);
    }
    return byKeys;
}

bool SizeMove::eventFilter(QObject* watched, QEvent* event)
{
    if (!watched->isWidgetType())
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
        if (byKeys || static_cast<QMouseEvent*>(event)->buttons() & Qt::LeftButton)
            Follow(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
        else
            End(); // the release went elsewhere
        return true;
    case QEvent::MouseButtonPress:
        return byKeys; // its release ends it
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
            End();
        return false; // the pressed widget hears of its release
    case QEvent::KeyPress:
        return Press(static_cast<QKeyEvent*>(event)->key());
    default:
        return false;
    }
}

// The toolkit believes that a window is where it was sent, so the server is asked.
bool SizeMove::IsPutBack()
{
    constexpr int answersWithin = 200; // ms
    const auto given = PlaceOnServer(window);
    if (!given || asked.empty())
        return false;
    const bool hasMoved = given != found;
    if (dragged)
        return hasMoved && !std::ranges::count(asked, *given);
    isObeyed = hasMoved;
    return !hasMoved && sinceAsked.hasExpired(answersWithin);
}

void SizeMove::Follow(QPoint globalPosition)
{
    if (window.isMaximized() || (fillsHalf && !byKeys)) { // only the window manager knows what it was before
        if (!isHandedOver && (globalPosition - pressed).manhattanLength() >= QApplication::startDragDistance()) {
            isHandedOver = LetManagerDrag(window, dragged, pressed);
            fillsHalf &= isHandedOver; // some managers drag nothing
        }
        return;
    }
    if (!byKeys && !isHandedOver) {
        const bool isPutBack = !isObeyed && IsPutBack(), snaps = dragged || (Snaps && Snaps());
        managerPlacesWindows |= isPutBack && !dragged;
        isHandedOver = (managerPlacesWindows || isPutBack || !snaps) && LetManagerDrag(window, dragged, pressed);
    }
    if (isHandedOver)
        return;
    pointed = globalPosition;
    const QPoint by = globalPosition - pressed;
    QRect place = start;
    if (!dragged)
        place.translate(by);
    if (dragged & Qt::LeftEdge)
        place.setLeft(place.left() + by.x());
    if (dragged & Qt::RightEdge)
        place.setRight(place.right() + by.x());
    if (dragged & Qt::TopEdge)
        place.setTop(place.top() + by.y());
    if (dragged & Qt::BottomEdge)
        place.setBottom(place.bottom() + by.y());
    if (OnSnap)
        OnSnap(place, dragged);
    if (OnPlace)
        OnPlace(place, dragged);
    if (dragged) {
        const QSize size = place.size().expandedTo(window.minimumSize()).boundedTo(window.maximumSize());
        const bool fromLeft = dragged & Qt::LeftEdge, fromTop = dragged & Qt::TopEdge;
        place = QRect(fromLeft ? start.right() + 1 - size.width() : start.left(),
            fromTop ? start.bottom() + 1 - size.height() : start.top(), size.width(), size.height());
    }
    if (place != window.geometry()) {
        window.setGeometry(place);
        if (asked.empty())
            sinceAsked.start();
        asked.push_back(place.topLeft());
    }
}

void SizeMove::End()
{
    isActive = false;
    if (std::exchange(byKeys, false))
        window.releaseMouse();
    qApp->removeEventFilter(this);
    if (OnEnd)
        OnEnd();
}
