/*
 * Turns a layout's words and numbers into rectangles and puts widgets there. ArrangeChildren
 * collects the TAligned children of a parent, sorts them by DockingOrder, has TSkinPlace::In work
 * out their sizes and lets Dock share out the parent's area. Docked widgets take the rectangle
 * Dock found, the others the one from In. Nothing is kept between calls, so it can run again after
 * any change.
 */
#include "skin/layout/Align.h"

#include <QWidget>

#include <array>
#include <utility>

namespace {

// Spaces around the word and its case don't matter; an empty or unknown word gives `standard`.
template <class Value, size_t count>
Value FindWord(QStringView word, const std::pair<const char*, Value> (&words)[count], Value standard)
{
    for (const auto& [name, value] : words)
        if (word.trimmed().compare(QLatin1String(name), Qt::CaseInsensitive) == 0)
            return value;
    return standard;
}

std::array<int, 6> Values(const TSkinLimits& limits)
{
    return { limits.Left, limits.Top, limits.Width, limits.Height, limits.ParentWidth, limits.ParentHeight };
}

std::array<int, 6> Values(const QRect& place, QSize parent)
{
    return { place.left(), place.top(), place.width(), place.height(), parent.width(), parent.height() };
}

} // namespace

TAlign ParseSkinAlign(QStringView word)
{
    return FindWord<TAlign>(word,
        { { "LEFT", TAlign::Left }, { "RIGHT", TAlign::Right }, { "TOP", TAlign::Top }, { "BOTTOM", TAlign::Bottom },
            { "CLIENT", TAlign::Client } },
        TAlign::None);
}

Qt::Alignment ParseSkinAlignment(QStringView word)
{
    return FindWord<Qt::AlignmentFlag>(
        word, { { "RIGHT", Qt::AlignRight }, { "CENTER", Qt::AlignHCenter } }, Qt::AlignLeft);
}

Qt::Alignment ParseSkinLayout(QStringView word)
{
    return FindWord<Qt::AlignmentFlag>(
        word, { { "CENTER", Qt::AlignVCenter }, { "BOTTOM", Qt::AlignBottom } }, Qt::AlignTop);
}

QRect TSkinPlace::In(QSize parent) const
{
    // Centring wins over Left and Top. Both are settled first, because an open width or height is
    // measured from them: in a parent 400 wide, Left -100 gives 300, and Width -10 then gives -10
    // + 400 - 300 = 90.
    const int left = HoriCenter ? (parent.width() - Width) / 2 + HoriOffset : Left < 0 ? Left + parent.width() : Left;
    const int top = VertCenter ? (parent.height() - Height) / 2 + VertOffset : Top < 0 ? Top + parent.height() : Top;
    return { left, top, Width < 1 ? Width + parent.width() - left : Width,
        Height < 1 ? Height + parent.height() - top : Height };
}

bool TSkinLimits::IsReachedBy(const QRect& place, QSize parent) const
{
    const auto limits = Values(*this), values = Values(place, parent);
    for (size_t i = 0; i < limits.size(); ++i)
        if (limits[i] > 0 && values[i] < limits[i])
            return false;
    return true;
}

bool TSkinLimits::IsExceededBy(const QRect& place, QSize parent) const
{
    const auto limits = Values(*this), values = Values(place, parent);
    for (size_t i = 0; i < limits.size(); ++i)
        if (limits[i] > 0 && values[i] > limits[i])
            return true;
    return false;
}

QRect Dock(std::vector<TDocked>& items, QRect area)
{
    // Each item cuts its strip off `area`, so the sides get only the height between tops and
    // bottoms. QRect's bottom and right are the last pixels inside, hence the ones: of rows 0 to
    // 99 a top item 20 high takes 0 to 19, and a bottom one 10 high starts at 99 + 1 - 10 = 90.
    for (const TAlign side : { TAlign::Top, TAlign::Bottom, TAlign::Left, TAlign::Right, TAlign::Client }) {
        for (TDocked& item : items) {
            if (item.Align != side)
                continue;
            item.Place = area;
            switch (side) {
            case TAlign::Top:
                item.Place.setHeight(item.Size.height());
                area.setTop(item.Place.bottom() + 1);
                break;
            case TAlign::Bottom:
                item.Place.setTop(area.bottom() + 1 - item.Size.height());
                area.setBottom(item.Place.top() - 1);
                break;
            case TAlign::Left:
                item.Place.setWidth(item.Size.width());
                area.setLeft(item.Place.right() + 1);
                break;
            case TAlign::Right:
                item.Place.setLeft(area.right() + 1 - item.Size.width());
                area.setRight(item.Place.left() - 1);
                break;
            // Client items cut nothing off, so several of them share one rectangle.
            default:
                break;
            }
        }
    }
    return area;
}

// Locked items share the smallest key, and the stable sort keeps them first and in their order.
// For bottom and right the key is negated, as the farthest item stands next to the edge: Left 300
// and 350 give -300 and -350, so 350 docks first.
static int DockingOrder(const TAligned& item)
{
    if (item.LockAlign)
        return INT_MIN;
    const int place = item.Align == TAlign::Top || item.Align == TAlign::Bottom ? item.Place.Top : item.Place.Left;
    return item.Align == TAlign::Bottom || item.Align == TAlign::Right ? -place : place;
}

QRect ArrangeChildren(const QWidget& parent)
{
    std::vector<std::pair<QWidget*, TAligned*>> children;
    std::vector<TDocked> docked;
    for (QObject* child : parent.children()) {
        auto* aligned = dynamic_cast<TAligned*>(child);
        auto* widget = aligned ? static_cast<QWidget*>(child) : nullptr;
        // A hidden one takes no room at an edge, but stands in its place by the time it is shown.
        if (!widget || (widget->isHidden() && aligned->Align != TAlign::None))
            continue;
        children.emplace_back(widget, aligned);
    }
    std::ranges::stable_sort(children, {}, [](const auto& child) { return DockingOrder(*child.second); });
    // `docked` runs parallel to `children`, so one index serves both below. Sizes are reckoned
    // from the whole parent, not from what earlier items leave.
    for (const auto& [widget, aligned] : children)
        docked.push_back({ aligned->Align, aligned->Place.In(parent.size()).size(), {} });
    const QRect rest = Dock(docked, parent.rect());
    for (size_t i = 0; i < children.size(); ++i) {
        const auto& [widget, aligned] = children[i];
        // An undocked widget without a place keeps its geometry, but Arranged is called for it as
        // well.
        if (aligned->Align != TAlign::None)
            widget->setGeometry(docked[i].Place);
        else if (aligned->Place.IsSet())
            widget->setGeometry(aligned->Place.In(parent.size()));
        aligned->Arranged();
    }
    return rest;
}
