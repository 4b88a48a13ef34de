#include "skin/window/PanelFrame.h"

#include "engine/Player.h"
#include "platform/window/WindowManager.h"
#include "playlist/FolderFiles.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinSplitter.h"
#include "skin/layout/SkinLayout.h"

#include <QApplication>
#include <QPainterPath>
#include <QScreen>

namespace {

enum { PanelsAlways, PanelsHide, PanelsNever, PanelsAndPicture }; // "ControlMenuType"

bool IsAcross(TAlign align) { return align == TAlign::Top || align == TAlign::Bottom; }

bool IsUpright(TAlign align) { return align == TAlign::Left || align == TAlign::Right; }

} // namespace

TPanelFrame::TPanelFrame(QWidget& window, TSkinPanel& stage, TSkinLayout& layout, const ISkinPlayer& player,
    const TSkinOptions& options, const TOption<int>& borderWidth)
    : window(window)
    , stage(stage)
    , layout(layout)
    , player(player)
    , options(options)
    , borderWidth(borderWidth)
{
}

bool TPanelFrame::HidesPanels() const
{
    return window.isFullScreen() || options.ControlMenuType == PanelsNever
        || (options.ControlMenuType == PanelsHide && player.Now().IsFilm);
}

void TPanelFrame::Arrange()
{
    const bool hides = HidesPanels();
    for (TSkinPanel* panel : layout.Panels) {
        if (panel->parentWidget() != &window)
            continue;
        const bool isShown = hides ? isOut && panel->IsOpen : panel->IsOpen;
        panel->setVisible(isShown);
        if (panel->Splitter)
            panel->Splitter->setVisible(isShown);
    }
    const bool hasStage = layout.Info.SkinSizeFixed <= 0 || hides;
    stage.setVisible(hasStage);
    stage.Align = hides ? TAlign::None : TAlign::Client;
    if (hides)
        stage.setGeometry(window.rect() - QMargins(1, 1, 1, 1) * Border());
    ArrangeChildren(window);
    UpdateRegion();
    window.setMinimumSize(MinimumSize());
}

QPoint TPanelFrame::Mouse() const { return window.mapFromGlobal(QCursor::pos()); }

// Whether the mouse is where a panel would be docked.
bool TPanelFrame::IsNearPanels(QPoint mouse) const
{
    constexpr int leastSize = 11;
    if (!window.rect().contains(mouse))
        return false;
    std::vector<TDocked> docked;
    for (const TSkinPanel* panel : layout.Panels) {
        const QSize size = panel->Place.In(window.size()).size();
        const bool canComeOut = IsAcross(panel->Align) ? panel->IsOpen : IsUpright(panel->Align) && panel->IsToggled;
        const int thickness = IsAcross(panel->Align) ? size.height() : size.width();
        if (panel->parentWidget() == &window && canComeOut && thickness >= leastSize)
            docked.push_back({ panel->Align, size, {} });
    }
    return !Dock(docked, window.rect()).contains(mouse);
}

void TPanelFrame::FollowMouse()
{
    // Qt misses a release that comes just while a double click closes a dialog, so the server is asked, too.
    if (!HidesPanels() || (QApplication::mouseButtons() != Qt::NoButton && IsMouseButtonDown()))
        return;
    const bool mayComeOut = options.ControlMenuType != PanelsNever || !player.HasPictureControls();
    const bool wantsOut = mayComeOut && IsNearPanels(Mouse());
    if (std::exchange(isOut, wantsOut) != wantsOut)
        Arrange();
}

QMargins TPanelFrame::Margins(bool visibleOnly) const
{
    const int border = Border();
    QMargins margins(border, border, border, border);
    const bool areHidden = options.ControlMenuType == PanelsHide && player.Now().IsFilm;
    if (options.ControlMenuType == PanelsNever || (visibleOnly && areHidden))
        return margins;
    return margins + OpenPanels();
}

QMargins TPanelFrame::OpenPanels() const
{
    QMargins margins;
    for (const TSkinPanel* panel : layout.Panels) {
        if (panel->parentWidget() != &window || !panel->IsOpen)
            continue;
        const QSize size = panel->Place.In(window.size()).size();
        if (panel->Align == TAlign::Top)
            margins += QMargins(0, size.height(), 0, 0);
        else if (panel->Align == TAlign::Bottom)
            margins += QMargins(0, 0, 0, size.height());
        else if (panel->Align == TAlign::Left)
            margins += QMargins(size.width(), 0, 0, 0);
        else if (panel->Align == TAlign::Right)
            margins += QMargins(0, 0, size.width(), 0);
    }
    return margins;
}

QSize TPanelFrame::Extent(bool visibleOnly) const { return QSize(0, 0).grownBy(Margins(visibleOnly)); }

int TPanelFrame::Border() const
{
    return options.ControlMenuType == PanelsNever && !window.isFullScreen() ? std::max(int(borderWidth), 0) : 0;
}

int TPanelFrame::Covered(TAlign side) const
{
    int covered = 0;
    for (const TSkinPanel* panel : layout.Panels) {
        if (HidesPanels() && panel->parentWidget() == &window && panel->Align == side && !panel->isHidden())
            covered += panel->height();
    }
    return covered;
}

// Panels are never cut: without its title nobody could close the window.
QSize TPanelFrame::MinimumSize() const
{
    constexpr QSize leastOfAll(50, 10);
    const QSize ofSkin = options.ControlMenuType == PanelsNever ? QSize(0, 0) : layout.Info.MinimumSize;
    return (Extent(true) + ofSkin).expandedTo(leastOfAll);
}

QSize TPanelFrame::SizeForStage(QSize size, const QRect& workArea) const
{
    const QSize panels = Extent(true);
    const int highest = workArea.height() - panels.height();
    constexpr int withControls = 640;                    // so wide has room for all that one needs
    const bool isPhoto = IsPhoto(player.Now().FileName); // the next one may lie, and the window would jump to and fro
    if (!isPhoto && size.height() > std::max(size.width(), highest)) // it would stand between wide black bars
        size.setWidth(std::min(size.width(), std::max(size.width() * highest / size.height(), withControls)));
    return (size + panels).boundedTo(workArea.size()).expandedTo(MinimumSize());
}

// Cuts the window to its panels, where they have a shape of their own, or rounds its corners.
void TPanelFrame::UpdateRegion()
{
    QRegion region;
    bool hasShape = false, hasPanels = false;
    if (stage.isVisible())
        region = stage.geometry();
    for (TSkinPanel* panel : layout.Panels) {
        if (panel->parentWidget() != &window || panel->isHidden() || panel->Align == TAlign::None)
            continue;
        hasPanels = true;
        const QRegion shape = panel->Shape();
        hasShape |= !shape.isEmpty();
        region += shape.isEmpty() ? QRegion(panel->geometry()) : shape.translated(panel->pos());
        if (panel->Splitter)
            region += panel->Splitter->geometry();
    }
    const bool isWhole = window.isFullScreen() || options.ControlMenuType == PanelsNever || !hasPanels;
    if (!isWhole && hasShape) {
        window.setMask(region);
    } else if (!isWhole && layout.Info.SkinRoundRect > 0 && !window.isMaximized()) {
        QPainterPath path;
        const double radius = layout.Info.SkinRoundRect / 2.0;
        path.addRoundedRect(window.rect(), radius, radius);
        window.setMask(QRegion(path.toFillPolygon().toPolygon()));
    } else if (!window.mask().isEmpty()) {
        window.clearMask();
    }
}
