/*
 * Works out where side windows stand now from the place a person gave them, the monitors and the
 * main window. PlacesNow only reads that chosen value, so a window that steps aside keeps its home
 * and returns once it is seen enough there and nothing forbids it. It tries the windows in
 * different orders, puts them home or aside one after another, and keeps the arrangement of least
 * cost. What counts as seen is the share of a window's pixels inside the monitors' work areas.
 */
#include "skin/window/ChosenPlace.h"

#include "platform/window/Monitors.h"
#include "platform/window/Snapping.h"
#include "skin/window/FreePlace.h"

#include <algorithm>
#include <array>
#include <numeric>

static int Pixels(const QRect& place) { return place.isEmpty() ? 0 : place.width() * place.height(); }

// ---- what a person chose --------------------------------------------------------------------------

void TChosenPlace::GlueTo(const QRect& main, Qt::Corner before)
{
    const QRect place(Place.value_or(QPoint()), There);
    if (!Place || !IsGlued(place, main))
        return;
    Corner = HeldCorner(place, main, before);
    // Stored together with Corner, since Home shifts the window by the way this corner has gone
    // since.
    CornerPlace = PointAt(main, *Corner);
}

// A glued window goes with its corner, and in another size it grows away from the main window.
QRect TChosenPlace::Home(const QRect& main, QSize size) const
{
    // Place must be set; the callers here test it first.
    const QRect before(*Place, There);
    QRect place(*Place, size);
    if (!Corner)
        return place;
    // With CornerPlace.x() at 500 and a window from 300 to 499, a new width of 250 keeps the right
    // edge at 499 and moves the left one to 250.
    if (*Corner != Qt::TopRightCorner && *Corner != Qt::BottomRightCorner && before.right() < CornerPlace.x())
        place.moveRight(before.right());
    if (*Corner != Qt::BottomLeftCorner && *Corner != Qt::BottomRightCorner && before.bottom() < CornerPlace.y())
        place.moveBottom(before.bottom());
    // CornerPlace belongs to the old position, so the shift has to follow the comparisons above.
    return place.translated(PointAt(main, *Corner) - CornerPlace);
}

void TChosenPlace::Take(const QRect& whole, const TSurroundings& around)
{
    Place = whole.topLeft();
    There = whole.size();
    // True if a share of the window lies on a monitor that Rooms(false) leaves out.
    IsOnFilm = around.PercentSeen(whole, false) < around.PercentSeen(whole, true);
    LeaveInSight(whole, around);
}

void TChosenPlace::LeaveInSight(const QRect& whole, const TSurroundings& around)
{
    constexpr int leastToHold = 10; // per cent
    InSight = around.PercentSeen(whole, true);
    // A window left with 25 per cent in sight is at home wherever 25 are seen. One left with 7
    // gets 100, so it steps aside until its home is seen whole.
    if (InSight < leastToHold)
        InSight = 100;
}

TChosenPlace TChosenPlace::Read(
    const TSettingsKey& key, const QString& prefix, const TStoredPlace::TNames& names, QSize standard)
{
    const QString glued = prefix + "Corner";
    const TStoredPlace stored(key, prefix, names), corner(key, glued);
    TChosenPlace place;
    place.Size = stored.Size(standard);
    if (stored.HasCorner())
        place.Place = stored.Corner();
    place.There = corner.Size(place.Size);
    // Write stores -1 for no corner. The range is tested before the cast, so a number that names
    // no corner leaves Corner empty.
    if (const int number = key.ReadOptionInteger(glued, -1);
        number >= Qt::TopLeftCorner && number <= Qt::BottomRightCorner)
        place.Corner = Qt::Corner(number);
    place.CornerPlace = corner.Corner();
    // With 0 the test in Arranged holds wherever the home lies, even out of sight.
    place.InSight = key.ReadOptionInteger(prefix + "InSight", 0); // version 1.1 didn't store it
    place.Overlaps = key.ReadOptionBool(prefix + "Overlaps", place.Overlaps);
    place.IsOnFilm = key.ReadOptionBool(prefix + "OnFilm", place.IsOnFilm);
    return place;
}

void TChosenPlace::Write(const TSettingsKey& key, const QString& prefix, const TStoredPlace::TNames& names) const
{
    if (!Place)
        return;
    const QString glued = prefix + "Corner";
    const TStoredPlace stored(key, prefix, names), corner(key, glued);
    stored.StoreCorner(*Place);
    stored.StoreSize(Size);
    key.WriteInteger(glued, Corner ? int(*Corner) : -1);
    corner.StoreCorner(CornerPlace);
    corner.StoreSize(There);
    key.WriteInteger(prefix + "InSight", InSight);
    key.WriteBool(prefix + "Overlaps", Overlaps);
    key.WriteBool(prefix + "OnFilm", IsOnFilm);
}

// ---- where they stand now -------------------------------------------------------------------------

QList<QRect> TSurroundings::Rooms(bool alsoOnFilm) const
{
    QList<QRect> all, free;
    for (const TMonitor& each : Monitors) {
        all += each.WorkArea;
        if (!IsFullScreen || !each.Whole.intersects(MainNow))
            free += each.WorkArea;
    }
    // If the film fills the only monitor, free is empty and that monitor has to do after all.
    return alsoOnFilm || free.isEmpty() ? all : free;
}

int TSurroundings::PercentSeen(const QRect& place, bool alsoOnFilm) const
{
    qint64 seen = 0;
    for (const QRect& room : Rooms(alsoOnFilm))
        seen += Pixels(room & place);
    // Rounds down, so 100 means wholly in sight: 30000 of 120000 pixels give 25, and 119999 give
    // 99. An empty place gives 0 instead of a division by zero.
    return int(seen * 100 / std::max(Pixels(place), 1));
}

static bool IsFree(const QRect& place, const std::vector<QRect>& taken)
{
    // A window not placed yet has a null rectangle, which intersects nothing.
    return std::ranges::none_of(taken, [&place](const QRect& each) { return each.intersects(place); });
}

// Along the main window's edge, if that is enough.
static QRect PlaceAside(const TSideWindowNow& window, const TSurroundings& around, const std::vector<QRect>& taken)
{
    const QList<QRect> rooms = around.Rooms(false);
    const auto pushedInto = [&](const QRect& room) {
        const int height = std::max(std::min(window.Size.height(), room.height()), window.LeastHeight);
        const QRect home = window.Chosen.Home(around.Main, { window.Size.width(), height });
        return room.intersects(home) ? PushedInto(room, home) : QRect();
    };
    // Home needs a Place, so a window without one goes straight to FreePlace. A room that the home
    // doesn't touch yields a null rectangle, which contains() refuses.
    for (const QRect& room : window.Chosen.Place ? rooms : QList<QRect>()) {
        if (const QRect place = pushedInto(room);
            room.contains(place) && !place.intersects(around.Main) && IsFree(place, taken))
            return place;
    }
    const QRect& main = window.Chosen.Place ? around.Main : around.MainNow;
    return { FreePlace(window.Size, main, main - around.Panels, { taken.begin(), taken.end() }, rooms), window.Size };
}

// Its buttons lie at the bottom.
static void FitHeight(QRect& place, int least, const QList<QRect>& rooms)
{
    const auto seenIn = [&place](const QRect& room) { return Pixels(room & place); };
    // There must be at least one room, or this reads past the end.
    const QRect room = *std::ranges::max_element(rooms, {}, seenIn);
    if (room.intersects(place))
        place.setHeight(
            std::max(std::min(place.height(), room.bottom() + 1 - std::max(place.top(), room.top())), least));
}

namespace {

// Costs are compared from the first number on: { 0, 2, 9000 } beats { 300, 1, 0 }.
struct TArrangement {
    std::vector<QRect> Places;
    std::array<int, 3> Cost {}; // pixels on another one, windows away from home, pixels on the film
};

} // namespace

// Who comes first in the order has the first choice.
static TArrangement Arranged(
    const std::vector<TSideWindowNow>& windows, const TSurroundings& around, const std::vector<size_t>& order)
{
    TArrangement made { std::vector<QRect>(windows.size()) };
    std::vector<QRect>& places = made.Places;
    std::vector<bool> isAtHome(windows.size());
    for (int round = 0; round < 2; round++) { // who steps aside does so anew once the others stand
        // Only the last round counts. Windows at home add nothing, even where they overlap.
        made.Cost = {};
        for (const size_t i : order) {
            if (isAtHome[i])
                continue;
            const TChosenPlace& chosen = windows[i].Chosen;
            const QRect home = chosen.Place ? chosen.Home(around.Main, windows[i].Size) : QRect();
            const bool isSeen = chosen.Place && around.PercentSeen(home, chosen.IsOnFilm) >= chosen.InSight;
            // Its own place from the first round must not count as taken.
            places[i] = {};
            isAtHome[i] = isSeen && (chosen.Overlaps || IsFree(home, places));
            const QRect place = isAtHome[i] ? home : PlaceAside(windows[i], around, places);
            if (!isAtHome[i]) {
                for (const QRect& other : places)
                    made.Cost[0] += Pixels(place & other);
                made.Cost[1]++;
                made.Cost[2] += Pixels(place & around.Main);
            }
            places[i] = place;
            // The height is cut only after the costs are summed, and the next window sees the cut
            // place.
            FitHeight(places[i], windows[i].LeastHeight, around.Rooms(true));
        }
    }
    return made;
}

std::vector<QRect> PlacesNow(const std::vector<TSideWindowNow>& windows, const TSurroundings& around)
{
    std::vector<size_t> order(windows.size());
    // next_permutation reaches all orders only from the sorted one, and reports false when it is
    // back there. With n windows that makes n! arrangements.
    std::iota(order.begin(), order.end(), 0);
    TArrangement best = Arranged(windows, around, order);
    const auto isChosen = [](const TSideWindowNow& each) { return each.Chosen.Place.has_value(); };
    while (std::ranges::any_of(windows, isChosen) && std::ranges::next_permutation(order).found) {
        // On equal costs the earlier order stays, so the result doesn't jump between equals.
        if (TArrangement other = Arranged(windows, around, order); other.Cost < best.Cost)
            best = std::move(other);
    }
    return best.Places;
}
