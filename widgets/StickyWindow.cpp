#include "widgets/StickyWindow.h"

#include "platform/window/SizeMove.h"
#include "platform/window/Snapping.h"
#include "platform/window/WindowManager.h"

#include <QApplication>
#include <QScreen>
#include <QWidget>

constexpr int restsAfter = 150; // ms without a move

static std::vector<TStickyWindow*> StickyWindowList;

TStickyWindow::TStickyWindow(QWidget& window)
    : QObject(&window)
    , window(window)
{
    StickyWindowList.push_back(this);
    window.installEventFilter(this);
    resting.setSingleShot(true);
    resting.setInterval(restsAfter);
    connect(&resting, &QTimer::timeout, this, &TStickyWindow::Rests);
}

TStickyWindow::~TStickyWindow() { std::erase(StickyWindowList, this); }

void TStickyWindow::SetSlack(int pixels) { slack = std::max(pixels, 5); }

void TStickyWindow::Follow(SizeMove& ownMover)
{
    mover = &ownMover;
    mover->OnBegin = [this] {
        rested = FrameOf(window);
        glued.reset();
        LastCorner = Qt::BottomLeftCorner;
    };
    mover->Snaps = [] { return IsEnabled; };
    mover->OnSnap = [this](QRect& place, Qt::Edges dragged) { SnapStep(place, dragged); };
    mover->OnEnd = [this] {
        neighbours.clear();
        wasDropped = true;
        resting.start();
    };
}

void TStickyWindow::Alone(const std::function<void()>& move)
{
    glued.emplace();
    move();
    TakeStock();
}

// The size of a full screen may be known before the state is.
bool TStickyWindow::IsFree() const
{
    const QRect place = FrameOf(window);
    return window.isVisible() && !(window.windowState() & ~Qt::WindowActive) && place != window.screen()->geometry()
        && place != window.screen()->availableGeometry();
}

std::vector<TStickyWindow::TGlued> TStickyWindow::GluedTo(const QRect& docker) const
{
    std::vector<TGlued> found;
    const auto collectAround = [&](QRect place, std::optional<Qt::Corner> corner) {
        for (TStickyWindow* other : StickyWindowList) {
            const QRect there = FrameOf(other->window);
            const auto isIt = [other](const TGlued& each) { return each.Window == other; };
            const bool isKnown = other == this || std::ranges::any_of(found, isIt);
            if (!isKnown && other->IsFree() && IsGlued(there, place))
                found.push_back({ other, there, corner.value_or(::HeldCorner(there, docker, other->LastCorner)) });
        }
    };
    if (IsDocker && IsEnabled && docker.isValid())
        collectAround(docker, {});
    for (size_t i = 0; i < found.size(); i++) // it grows meanwhile
        collectAround(found[i].Place, found[i].Corner);
    return found;
}

void TStickyWindow::CollectGlued()
{
    if (!glued)
        glued = GluedTo(rested);
}

std::optional<Qt::Corner> TStickyWindow::HeldCorner() const
{
    for (const TStickyWindow* docker : StickyWindowList) {
        if (!docker->IsDocker || !docker->IsFree())
            continue;
        for (const TGlued& each : docker->GluedTo(FrameOf(docker->window))) {
            if (each.Window == this)
                return each.Corner;
        }
    }
    return {};
}

// What changes from here on begins with the windows as they stand now.
void TStickyWindow::TakeStock()
{
    if (IsFree())
        rested = FrameOf(window);
    glued.reset();
    neighbours.clear();
}

QList<QRect> TStickyWindow::Neighbours() const
{
    QList<QRect> places = WindowsOfOthers();
    for (const QWidget* other : QApplication::topLevelWidgets()) {
        const auto isIt = [other](const TGlued& each) { return each.Window && &each.Window->window == other; };
        const bool isPassing = other->windowType() == Qt::Popup || other->windowType() == Qt::ToolTip;
        if (other != &window && other->isVisible() && !other->isMinimized() && !other->isMaximized() && !isPassing
            && std::ranges::none_of(*glued, isIt))
            places += FrameOf(*other);
    }
    return places;
}

SnapTargets TStickyWindow::TargetsAt(const QRect& place) const
{
    const QScreen* monitor = QGuiApplication::screenAt(place.center());
    if (!monitor)
        monitor = window.screen();
    return { { monitor->availableGeometry(), monitor->geometry() }, neighbours, slack };
}

void TStickyWindow::SnapStep(QRect& place, Qt::Edges dragged)
{
    if (!IsEnabled)
        return;
    if (!glued) {
        CollectGlued();
        neighbours = Neighbours();
    }
    if (dragged) {
        place = SnapEdges(place, dragged, TargetsAt(place));
        return;
    }
    QList<QRect> group { place };
    for (const TGlued& each : *glued)
        group += each.Place.translated(place.topLeft() - rested.topLeft());
    place.translate(SnapOffset(group, TargetsAt(place)));
}

void TStickyWindow::Moved()
{
    resting.start();
    if (!IsDocker || !IsFree() || (!glued && FrameOf(window) == rested))
        return;
    CollectGlued();
    for (const TGlued& each : *glued) {
        if (!each.Window)
            continue;
        each.Window->isPlaced = true;
        each.Window->LastCorner = each.Corner;
        const QPoint shift = PointAt(FrameOf(window), each.Corner) - PointAt(rested, each.Corner);
        each.Window->window.move(each.Place.topLeft() + shift);
    }
}

void TStickyWindow::Rests()
{
    if (mover && mover->IsActive())
        return;
    if (!mover && !isPlaced && IsMouseButtonDown()) { // the hand still holds it
        resting.start();
        return;
    }
    CorrectPlace(window);
    const QRect place = FrameOf(window);
    const bool wasDragged =
        !mover && !std::exchange(isPlaced, false) && place.size() == rested.size() && place != rested;
    if (wasDragged && IsEnabled && IsFree()) {
        CollectGlued();
        neighbours = Neighbours();
        if (const QPoint offset = SnapOffset({ place }, TargetsAt(place)); !offset.isNull())
            window.move(place.topLeft() + offset);
    }
    if (const QPoint back = std::exchange(wasDropped, false) ? RefusedToGlued() : QPoint(); !back.isNull())
        window.move(window.pos() + back); // they come along, and it rests again
    else
        TakeStock();
}

// Some window managers keep every window within the work area. What is glued would cover its docker there.
QPoint TStickyWindow::RefusedToGlued() const
{
    QPoint most;
    const QRect place = FrameOf(window), area = RoomBetweenPanels(*window.screen());
    if (!glued || !IsFree() || place.size() != rested.size())
        return most;
    const auto add = [](int& farthest, int refused, int before, int behind) { // as far as it would hang out
        refused = std::clamp(refused, std::min(-behind, 0), std::max(before, 0));
        if (std::abs(refused) > std::abs(farthest))
            farthest = refused;
    };
    for (const TGlued& each : *glued) {
        const auto given = each.Window ? PlaceOnServer(each.Window->window) : std::nullopt;
        if (!given) // the toolkit believes that a window is where it was sent
            continue;
        const QWidget& other = each.Window->window;
        const QRect asked = each.Place.translated(place.topLeft() - rested.topLeft());
        const QPoint refused = *given - (other.geometry().topLeft() - other.pos()) - asked.topLeft();
        add(most.rx(), refused.x(), area.left() - asked.left(), asked.right() - area.right());
        add(most.ry(), refused.y(), area.top() - asked.top(), asked.bottom() - area.bottom());
    }
    return most;
}

bool TStickyWindow::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize) {
        Moved();
    } else if (event->type() == QEvent::Show) {
        resting.start();
        for (TStickyWindow* each : StickyWindowList) { // it may be glued to it
            if (each->IsDocker)
                each->TakeStock();
        }
    }
    return false;
}
