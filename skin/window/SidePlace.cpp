#include "skin/window/SidePlace.h"

#include "engine/Player.h"
#include "platform/window/Monitors.h"
#include "platform/window/SizeMove.h"
#include "platform/window/Snapping.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinScale.h"
#include "skin/window/PlaceMemory.h"
#include "skin/window/SideWindow.h"
#include "widgets/StickyWindow.h"

#include <QEvent>
#include <QScreen>

constexpr int restsAfter = 300; // ms without a move

TSidePlace::TSidePlace(
    QWidget& window, SizeMove& mover, TPlayer& player, const QString& prefix, QSize usual, const TSkinScale& scale)
    : window(window)
    , mover(mover)
    , player(player)
    , prefix(prefix)
    , usual(usual)
    , scale(scale)
    , sticky(new TStickyWindow(window))
{
    const TSettingsKey area = player.Settings->OpenArea();
    chosen = TChosenPlace::Read(area, prefix, TStoredPlace::ofTheSkin, usual);
    if (!area.ValueExists(prefix + "Overlaps")) { // version 1.0 stored what the skin had made of the size
        if (TSkinScale::IsOfAny(chosen.Size.width(), usual.width()))
            chosen.Size.setWidth(usual.width());
        if (TSkinScale::IsOfAny(chosen.Size.height(), usual.height()))
            chosen.Size.setHeight(usual.height());
    }
    sticky->SetSlack(10);
    sticky->Follow(mover);
    if (chosen.Corner)
        sticky->LastCorner = *chosen.Corner;
    Complete();
    inSightByHand = chosen.InSight;
    window.resize(OwnSize());
    window.installEventFilter(this);
    player.Window->installEventFilter(this);
    resting.setSingleShot(true);
    connect(&resting, &QTimer::timeout, this, &TSidePlace::Rests);
    WatchMonitors(this, [this] {
        if (moved == InHand && !isDragged) // a window manager may do that before the monitor is known to be gone
            moved = Nothing;
        AroundChanges();
    });
}

TSidePlace::~TSidePlace()
{
    mover.OnBegin = mover.OnEnd = nullptr;
    mover.OnSnap = nullptr;
    delete sticky;
}

// ---- where it belongs -----------------------------------------------------------------------------

// The playlist comes first. One that isn't seen takes nobody's place.
std::vector<TSidePlace*> TSidePlace::Neighbours() const
{
    std::vector<TSidePlace*> places;
    for (QWidget* each : { player.Skin->PlayListWindow.data(), player.Skin->ControlBoxWindow.data() }) {
        const auto* side = dynamic_cast<TSideWindow*>(each);
        if (TSidePlace* place = side ? side->Place() : nullptr; place && (each == &window || each->isVisible()))
            places.push_back(place);
    }
    return places;
}

TSurroundings TSidePlace::Around() const
{
    const QWidget& main = *player.Window;
    TSurroundings around;
    for (const QScreen* monitor : QGuiApplication::screens())
        around.Monitors.push_back({ monitor->geometry(), monitor->availableGeometry() });
    around.Main = player.Skin->Memory().NormalPlace();
    around.MainNow = main.geometry();
    around.Panels = player.Skin->PanelMargins();
    around.IsFullScreen = main.isFullScreen();
    return around;
}

// A side that nobody has chosen, and so is the usual one, follows the skin.
QSize TSidePlace::OwnSize() const
{
    const auto here = [this](int length, int usual) { return length == usual ? scale(usual) : length; };
    return QSize(here(chosen.Size.width(), usual.width()), here(chosen.Size.height(), usual.height()))
        .boundedTo(player.Window->screen()->virtualSize())
        .boundedTo(window.maximumSize())
        .expandedTo(window.minimumSize());
}

TSideWindowNow TSidePlace::Now() const
{
    TSideWindowNow now { chosen, OwnSize(), window.minimumHeight() };
    if (const QWidget& main = *player.Window;
        !chosen.Place && window.isVisible() && (main.isMaximized() || main.isFullScreen())) {
        now.Chosen.Place = window.pos(); // over a film that fills the screen it stays where it is, if there is room
        now.Chosen.InSight = 100;
        now.Chosen.Overlaps = false;
        return now;
    }
    if (const QRect home = chosen.Place ? chosen.Home(Around().Main, now.Size) : QRect();
        !isLeftSo && IntoWorkArea(home) != home)
        now.Chosen.InSight = 100;
    return now;
}

QRect TSidePlace::PlaceNow() const
{
    std::vector<TSideWindowNow> windows;
    size_t own = 0;
    for (const TSidePlace* each : Neighbours()) {
        if (each == this)
            own = windows.size();
        windows.push_back(each->Now());
    }
    return PlacesNow(windows, Around())[own];
}

void TSidePlace::Stand()
{
    constexpr int answersWithin = 1000; // ms
    const QRect place = PlaceNow();
    if (window.isMinimized() || place == window.geometry()) // the toolkit would bring it back, without the main window
        return;
    window.setGeometry(place);
    resting.start(answersWithin); // a window manager that wants it elsewhere is no hand
}

void TSidePlace::Open()
{
    isLeftSo = false;
    isNew = true;
    Stand();
}

// ---- hands ----------------------------------------------------------------------------------------

void TSidePlace::AroundChanges()
{
    if (moved != InHand) // that is yet to be stored
        moved = Surroundings;
    resting.start(restsAfter);
}

void TSidePlace::MainMoves(bool isSpontaneous)
{
    const QWidget& main = *player.Window;
    const bool fillsScreen = main.isMaximized() || main.isFullScreen(); // perhaps by a double click
    if (player.Skin->Layout().Mover.IsActive() || (isSpontaneous && !fillsScreen && IsMouseButtonDown()))
        moved = MainInHand;
    else if (moved != MainInHand && moved != MainLetGo)
        moved = Surroundings;
    resting.start(restsAfter);
}

bool TSidePlace::eventFilter(QObject* watched, QEvent* event)
{
    const bool isOwn = watched == &window;
    switch (event->type()) {
    case QEvent::Move:
    case QEvent::Resize:
        if (!isOwn) {
            MainMoves(event->spontaneous());
            break;
        }
        // What nothing explains was a hand, perhaps with the window manager's keys.
        if (mover.IsActive() || (event->spontaneous() && !resting.isActive())) {
            moved = InHand;
            isDragged = mover.IsActive();
        }
        resting.start();
        break;
    case QEvent::WindowStateChange: // a maximised window may fill its screen with the size that it has
        isOwn ? Stand() : AroundChanges();
        break;
    case QEvent::Hide:
        Chosen();
        [[fallthrough]];
    case QEvent::Show:
        for (TSidePlace* each : Neighbours())
            each->AroundChanges();
        break;
    default:
        break;
    }
    return false;
}

void TSidePlace::Rests()
{
    resting.setInterval(restsAfter);
    QWidget& main = *player.Window;
    const bool isHeld = IsMouseButtonDown() || player.Skin->Layout().Mover.IsActive();
    if (isHeld || moved == MainInHand) { // when that is let go, a glued window may yet be put back beside it
        if (!isHeld)
            moved = MainLetGo;
        return resting.start();
    }
    if (!window.isVisible() || (!main.isVisible() && moved != InHand))
        return;
    CorrectPlace(main);
    CorrectPlace(window);
    const QRect here = window.geometry(), film = Around().Main;
    // Who opens it where there is room wants it there. What it only steps aside to is no choice, unless nobody has
    // placed any yet: a large film has left no room for the playlist, which comes first.
    const bool isFirst =
        isNew && !chosen.Place && film == main.geometry() && IsGlued(here, film) && !here.intersects(film);
    const auto isPlaced = [](const TSidePlace* each) { return each->chosen.Place.has_value(); };
    isNew = isNew && &window == player.Skin->PlayListWindow && std::ranges::none_of(Neighbours(), isPlaced);
    const auto last = std::exchange(moved, Nothing);
    if (last == InHand || isFirst)
        TakePlace(last == InHand);
    for (TSidePlace* each : Neighbours()) {
        if (last == MainLetGo)
            each->GoAlong();
        else if (last == InHand && each != this) // it may have made room
            each->AroundChanges();
    }
    if (last != Nothing)
        Stand();
}

// With the main window in a hand: perhaps a little beyond the screen, but not out of sight.
void TSidePlace::GoAlong()
{
    constexpr int leastInSight = 50; // per cent
    if (!chosen.Place || !chosen.Corner)
        return;
    CorrectPlace(window);
    const TSurroundings around = Around();
    const QRect here = window.geometry(), home = chosen.Home(around.Main, OwnSize());
    isLeftSo = here.topLeft() == home.topLeft() && around.PercentSeen(here, true) >= leastInSight;
    chosen.LeaveInSight(isLeftSo ? home : QRect(*chosen.Place, OwnSize()), around);
    if (!isLeftSo) // there may have been more room for it
        chosen.InSight = std::max(chosen.InSight, inSightByHand);
    Store();
}

void TSidePlace::TakePlace(bool isByHand)
{
    const TSurroundings around = Around();
    const QRect here = window.geometry();
    const QSize given = isByHand ? PlaceNow().size() : here.size(); // the skin may be larger, or the room small
    if (here.width() != given.width())
        chosen.Size.setWidth(here.width());
    if (here.height() != given.height())
        chosen.Size.setHeight(here.height());
    const auto overlaps = [&](const TSidePlace* each) {
        return each != this && each->window.geometry().intersects(here);
    };
    chosen.Overlaps = isByHand && std::ranges::any_of(Neighbours(), overlaps);
    chosen.Take({ here.topLeft(), OwnSize() }, around);
    chosen.Corner = sticky->HeldCorner();
    if (chosen.Corner) // perhaps by way of the other one
        chosen.CornerPlace = PointAt(around.Main, *chosen.Corner);
    else if (TStickyWindow::IsEnabled)
        chosen.GlueTo(around.Main, sticky->LastCorner);
    inSightByHand = chosen.InSight;
    isLeftSo = isByHand;
    Store();
}

// Version 1.1 stored only where it was.
void TSidePlace::Complete()
{
    if (!chosen.Place || chosen.InSight > 0)
        return;
    const TSurroundings around = Around();
    if (chosen.There.isEmpty()) {
        chosen.There = OwnSize();
        chosen.GlueTo(around.Main);
    }
    chosen.LeaveInSight({ *chosen.Place, OwnSize() }, around);
}

void TSidePlace::Store()
{
    chosen.Write(player.Settings->OpenArea(), prefix, TStoredPlace::ofTheSkin);
    if (chosen.Corner)
        sticky->LastCorner = *chosen.Corner;
}

const TChosenPlace& TSidePlace::Chosen()
{
    if (std::exchange(moved, moved == InHand ? Surroundings : moved) == InHand)
        TakePlace(true);
    return chosen;
}

void TSidePlace::GoTo(const TChosenPlace& place)
{
    if (place.Place) {
        chosen = place;
        Complete();
        inSightByHand = chosen.InSight;
        Store();
    }
    Stand();
}
