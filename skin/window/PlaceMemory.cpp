#include "skin/window/PlaceMemory.h"

#include "platform/window/Monitors.h"

#include <QScreen>
#include <QWidget>

static bool FillsScreen(const QWidget& window) { return window.isMaximized() || window.isFullScreen(); }

QRect TPlaceMemory::Place() const
{
    const bool isElsewhere = IsSent() || window.isHidden(); // in the tray a full screen seems to be normal
    return isElsewhere && normal ? normal->Place : window.geometry();
}

QRect TPlaceMemory::NormalPlace() const
{
    const QRect place = Place();
    const bool isLarge = FillsScreen(window) && place == window.geometry(); // else it is sent to that place
    return !isLarge ? place : normal ? normal->Place : window.normalGeometry();
}

void TPlaceMemory::PersonPlaces()
{
    normal.reset();
    aside.reset();
}

// ---- full screen and maximised --------------------------------------------------------------------

void TPlaceMemory::KeepNormalPlace(const QRect& place) { normal = { place, false }; }

void TPlaceMemory::SendTo(const QRect& place) { normal = { place, true }; }

void TPlaceMemory::ChangeNormalPlace(const QRect& place)
{
    if (normal)
        normal->Place = place;
}

void TPlaceMemory::MonitorWent()
{
    if (normal) // perhaps on the one that a full screen will leave
        normal->Place = IntoWorkArea(normal->Place);
}

// ---- large films ----------------------------------------------------------------------------------

QRect TPlaceMemory::HomeOf(const QRect& place) const
{
    return aside && place.topLeft() == aside->Corner ? aside->Home : place;
}

void TPlaceMemory::StandsAside(QPoint home, QPoint corner, QSize sizeAtHome)
{
    aside = home == corner ? std::nullopt : std::optional(TAside { { home, sizeAtHome }, corner });
}

QRect TPlaceMemory::MakeRoom(QSize size, const QRect& before, const QRect& workArea, bool keepPosition)
{
    const QRect home = HomeOf(before);
    QRect place = keepPosition ? before : home;
    const bool staysInside = !keepPosition || workArea.contains(before);
    const bool isAtRight = place.right() == workArea.right() && place.left() != workArea.left();
    const bool isAtBottom = place.bottom() == workArea.bottom() && place.top() != workArea.top();
    place.setSize(size);
    if (isAtRight || (staysInside && place.right() > workArea.right()))
        place.moveRight(workArea.right());
    if (isAtBottom || (staysInside && place.bottom() > workArea.bottom()))
        place.moveBottom(workArea.bottom());
    if (!keepPosition && place != before) // a film may hide its title, but a song would be gone with it
        place.moveTopLeft(IntoWorkArea(place).topLeft());
    StandsAside(home.topLeft(), place.topLeft(), home.size());
    return place;
}

// ---- monitors -------------------------------------------------------------------------------------

void TPlaceMemory::StandsInFor(QPoint home, QPoint corner)
{
    lastHome = home;
    standIn = corner == home ? std::nullopt : std::optional(corner);
    StandsAside(home, corner);
}

bool TPlaceMemory::IsStandIn() const { return window.pos() == standIn; }

void TPlaceMemory::RestsAtHome()
{
    lastHome = HomeOf(window.geometry()).topLeft();
    standIn.reset();
}

// ---- songs and films ------------------------------------------------------------------------------

TModePosition TPlaceMemory::OfItem(const std::optional<TModePosition>& stored) const
{
    TModePosition position;
    position.IsMaximised = window.isMaximized();
    position.IsFullScreen = window.isFullScreen() && !isFullForNext;
    position.Place = NormalPlace();
    // The toolkit loses it in the tray, or to the window manager.
    if (FillsScreen(window) && position.Place == window.geometry()) {
        position.Place = stored.value_or(position).Place;
        if (const QRect filled = window.screen()->geometry(); !filled.contains(position.Place.center()))
            position.Place.moveCenter(filled.center()); // the next film fills that monitor again
    }
    position.Home = HomeOf(position.Place).topLeft();
    return position;
}
