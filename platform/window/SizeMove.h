// Moves and sizes a frameless window with the mouse, as its frame would. The window manager moves one that needn't
// snap, and goes on with one that it puts back, since some place all windows themselves.
#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QRect>

#include <functional>
#include <optional>
#include <vector>

class QWidget;

class SizeMove : public QObject {
public:
    explicit SizeMove(QWidget& window);

    Qt::Edges Sizable = Qt::TopEdge | Qt::BottomEdge | Qt::LeftEdge | Qt::RightEdge;
    int EdgeWidth = 5; // pixels at 100 %

    // The edges under a point of the window. A corner counts only when both of its edges may be dragged.
    Qt::Edges EdgesAt(QPoint inWindow) const;
    static Qt::CursorShape CursorFor(Qt::Edges edges);

    // From a press until the button is released or Escape puts the window back. Without edges the window moves.
    void Begin(Qt::Edges edges, QPoint globalPosition);
    void BeginWithKeys(Qt::Edges edges); // the arrow keys or the bare mouse lead it, until Enter or a click
    bool IsActive() const { return isActive; }
    bool IsSizing() const { return isActive && dragged; }

    // May change the place that the window is about to get: first to snap, then to keep a ratio. When sizing, the
    // edges that aren't dragged stay where they were, whatever size comes back.
    std::function<void(QRect&place, Qt::Edges edges)> OnSnap, OnPlace;
    std::function<bool()> Snaps; // unset: no
    std::function<void()> OnBegin;
    std::function<void()> OnEnd;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool Press(int key);
    void Follow(QPoint globalPosition);
    bool IsPutBack();
    void End();

    QWidget& window;
    bool isActive = false;
    Qt::Edges dragged;
    bool byKeys = false;
    QPoint pressed, pointed;
    QRect start;
    std::optional<QPoint> found; // where the server had the window's corner
    std::vector<QPoint> asked;   // where it was sent since then
    QElapsedTimer sinceAsked;
    bool isObeyed = false, isHandedOver = false; // by the window manager, to it
    bool fillsHalf = false;                      // of the screen, as the drag begins
};
