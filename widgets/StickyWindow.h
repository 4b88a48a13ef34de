// Makes a window snap to the edges of its monitor, of the work area and of other windows. A docker takes along the
// sticky windows that are glued to it. A tool window needs one line:
//
//     (new TStickyWindow(*dialog))->SetSlack(10);
#pragma once

#include <QPointer>
#include <QRect>
#include <QTimer>

#include <functional>
#include <optional>
#include <vector>

class QWidget;
class SizeMove;
struct SnapTargets;

class TStickyWindow : public QObject {
public:
    explicit TStickyWindow(QWidget& window); // which owns it
    ~TStickyWindow() override;

    static inline bool IsEnabled = true; // for all of them
    bool IsDocker = false;

    int Slack() const { return slack; }
    void SetSlack(int pixels); // at least 5

    // A window that drags itself snaps at every step. One that the window manager drags gives no steps: it snaps when
    // it comes to rest.
    void Follow(SizeMove& mover);

    void Alone(const std::function<void()>& move); // the glued windows stay behind

    // The corner of the docker that it is glued to, perhaps by others between them: it goes with this corner.
    std::optional<Qt::Corner> HeldCorner() const;
    Qt::Corner LastCorner = Qt::BottomLeftCorner; // with which it went since it was dragged

private:
    // A window, and where it stood when its docker began to change. Places are worked out from there, so that late
    // news of the window manager can't add up.
    struct TGlued {
        QPointer<TStickyWindow> Window;
        QRect Place;
        Qt::Corner Corner; // of the docker
    };

    bool eventFilter(QObject* watched, QEvent* event) override;
    bool IsFree() const; // seen, and neither minimised nor filling the screen
    void Moved();
    void Rests();
    QPoint RefusedToGlued() const; // from where they were sent to where they are
    std::vector<TGlued> GluedTo(const QRect& docker) const;
    void CollectGlued();
    void TakeStock();
    QList<QRect> Neighbours() const;
    SnapTargets TargetsAt(const QRect& place) const;
    void SnapStep(QRect& place, Qt::Edges dragged);

    QWidget& window;
    int slack = 15;
    SizeMove* mover = nullptr;
    QTimer resting;
    QRect rested;                             // where the window stood before the change that goes on
    std::optional<std::vector<TGlued>> glued; // during a change
    QList<QRect> neighbours;                  // during a drag
    bool isPlaced = false;                    // by the program, not by a hand
    bool wasDropped = false;                  // after a drag of its own
};
