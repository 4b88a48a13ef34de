// Where things stand in a skinned window: docked to an edge, or at a place that may count from the far edges.
#pragma once

#include <QRect>
#include <QStringView>

#include <vector>

class QWidget;

enum class TAlign { None, Left, Right, Top, Bottom, Client };

// What layouts write; another word is the standard.
TAlign ParseSkinAlign(QStringView word);
Qt::Alignment ParseSkinAlignment(QStringView word); // "LEFT"
Qt::Alignment ParseSkinLayout(QStringView word);    // "TOP"

// The place as a layout gives it. A negative left or top counts from the parent's far edge; a width or height below 1
// is what is left of the parent, less that much.
struct TSkinPlace {
    int Left = 0, Top = 0, Width = 0, Height = 0;
    bool HoriCenter = false, VertCenter = false;
    int HoriOffset = 0, VertOffset = 0;

    bool IsSet() const { return Left || Top || Width || Height; }
    QRect In(QSize parent) const;
};

// When a control may be seen, by its own place and its parent's size. 0 is no limit.
struct TSkinLimits {
    int Left = 0, Top = 0, Width = 0, Height = 0, ParentWidth = 0, ParentHeight = 0;

    bool IsReachedBy(const QRect& place, QSize parent) const;  // no value is below its limit
    bool IsExceededBy(const QRect& place, QSize parent) const; // one value is above its limit
};

struct TDocked {
    TAlign Align;
    QSize Size;
    QRect Place; // the answer
};

// Docks in the order top, bottom, left, right; of one side, the first stands next to the edge. The rest of the area is
// returned, and is the place of those that take what is left.
QRect Dock(std::vector<TDocked>& items, QRect area);

// A widget that stands where a layout says.
struct TAligned {
    virtual ~TAligned() = default;

    TAlign Align = TAlign::None;
    TSkinPlace Place;
    bool LockAlign = true; // docks in the order of the layout; else after those, by its own left or top

    virtual void Arranged() { } // it or its parent has changed its size
};

// Puts the widgets of this kind that stand on `parent` in their places; hidden ones aren't docked. Returns what
// the docked ones leave.
QRect ArrangeChildren(const QWidget& parent);
