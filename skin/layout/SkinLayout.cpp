/*
 * Builds a window's panels and controls from a layout file, keeps them until the next one and
 * handles the mouse at the window's edges. Build clears the old set, lets TSkinLayoutBuilder work
 * through the sections, then shows, filters and arranges what was made. IsOpen of each panel is
 * the state that ChangePanel and HidePopups alter and ShowPanels turns into visibility; arranging
 * comes after that, as hidden docked panels get no room. The event filter watches Form, the area,
 * the panels and their direct children, and hands presses to Mover or the player.
 */
#include "skin/layout/SkinLayout.h"

#include "core/CommandNames.h"
#include "filterbase/PlugInModule.h"
#include "platform/window/SizeMove.h"
#include "skin/SkinActions.h"
#include "skin/SkinHost.h"
#include "skin/controls/FlashMovie.h"
#include "skin/controls/SkinAudioVisual.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPicLabel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinSplitter.h"
#include "skin/controls/SkinStatic.h"
#include "skin/controls/SkinTabControl.h"
#include "skin/controls/SkinWebControl.h"
#include "skin/layout/SkinLayoutBuilder.h"
#include "skin/package/SkinPackage.h"

#include <QMouseEvent>
#include <QScopedValueRollback>

TSkinLayout::TSkinLayout(QWidget& panelParent, TSkinPanel& area, TSkinHost& host)
    : Form(*panelParent.window())
    , Mover(*new SizeMove(*panelParent.window())) // the window's child
    , panelParent(panelParent)
    , area(area)
    , host(host)
{
    area.installEventFilter(this);
    Form.installEventFilter(this);
}

// OnClear is called from here too, so what it reaches must still exist.
TSkinLayout::~TSkinLayout() { Clear(); }

void TSkinLayout::Clear()
{
    if (OnClear)
        OnClear();
    const auto free = [](auto& controls) {
        for (auto* control : controls)
            delete control;
        controls.clear();
    };
    // Controls go before panels: a panel deletes the widgets that stand on it, and the lists would
    // then hold dead pointers to be deleted a second time.
    free(Sliders);
    free(TrackBars);
    free(Labels);
    free(PicLabels);
    free(Buttons);
    free(Statics);
    free(FlashControls);
    free(WebControls);
    free(Visuals);
    for (TSkinTabControl* control : TabControls)
        control->SetPage(nullptr);
    free(TabControls);
    for (auto panel = Panels.rbegin(); panel != Panels.rend(); ++panel) { // a panel may stand on an earlier one
        delete (*panel)->Splitter;
        (*panel)->hide(); // or the toolkit keeps it as the pressed one, when a window manager took the release
        delete *panel;
    }
    Panels.clear();
    Logos.clear();
    UserMenus.clear();
    // Recolour follows these bare pointers, so they must not outlast the pictures.
    pictures.clear();
    Info = {};
    infoSection.clear();
}

void TSkinLayout::Build(const TIniFile& newFile, bool isForSound, const std::function<void()>& knowsInfo)
{
    const auto trial = host.TrySkin();
    Clear();
    file = newFile;

    // The window's own section goes first, wherever it stands.
    QStringList sections = file.ReadSections();
    // Searched from the end, so the last INFO section is the one that goes first: Panel, Button,
    // Info becomes Info, Panel, Button. One that already stands first needs no move.
    for (qsizetype i = sections.size() - 1; i > 0; --i)
        if (file.ReadString(sections[i], u"Type").trimmed().compare(u"INFO", Qt::CaseInsensitive) == 0) {
            sections.move(i, 0);
            break;
        }
    TSkinLayoutBuilder builder(*this, isForSound);
    if (!sections.isEmpty())
        builder.Build(sections.takeFirst());
    // Called even when the file has no sections; Info then holds its defaults.
    if (knowsInfo)
        knowsInfo();
    for (const QString& section : std::as_const(sections))
        builder.Build(section);

    ShowPanels();
    for (TSkinPanel* panel : Panels) {
        panel->installEventFilter(this);
        for (auto* control : panel->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            control->installEventFilter(this);
        ArrangeChildren(*panel);
    }
    for (auto* control : area.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        control->installEventFilter(this);
    // Places the controls without a panel and, where panels stand on the area, those panels too.
    ArrangeChildren(area);
    if (OnBuilt)
        OnBuilt();
}

int TSkinLayout::InfoInteger(QStringView key, int standard) const
{
    return file.ReadInteger(infoSection, key, standard);
}

QString TSkinLayout::InfoText(QStringView key, const QString& standard) const
{
    return file.ReadString(infoSection, key, standard);
}

bool TSkinLayout::HasAnimation() const
{
    return std::ranges::any_of(Logos, [](const TSkinLogo& logo) { return logo.Ticks > 0; });
}

void TSkinLayout::SetWindowActive(bool active)
{
    for (TSkinPanel* panel : Panels)
        panel->SetWindowActive(active);
    for (TSkinStatic* image : Statics)
        image->SetWindowActive(active);
    // A button follows only if both the layout and the button itself ask for it.
    for (TSkinButton* button : Buttons)
        if (Info.UseInactiveMode && button->UseInactiveMode)
            button->SetWindowActive(active);
}

void TSkinLayout::Recolour()
{
    // Each picture is loaded into the object it already has, so pointers to it stay valid. This
    // comes before the backgrounds are refreshed.
    for (const auto& [fileName, picture] : pictures)
        host.Package().LoadDIB(fileName, *picture);
    for (TSkinPanel* panel : Panels) {
        panel->RefreshBackground();
        if (panel->Splitter)
            panel->Splitter->RefreshBackground();
    }
    area.update();
    if (OnRecolour)
        OnRecolour();
}

void TSkinLayout::ShowPanels()
{
    for (TSkinPanel* panel : Panels) {
        panel->setVisible(panel->IsOpen);
        if (panel->Splitter)
            panel->Splitter->setVisible(panel->IsOpen);
    }
}

void TSkinLayout::HidePopups()
{
    // Clearing IsOpen along with hiding keeps the next ShowPanels from bringing the popup back.
    for (TSkinPanel* panel : Panels)
        if (panel->IsPopup && std::exchange(panel->IsOpen, false))
            panel->hide();
}

void TSkinLayout::ChangePanel(TSkinPanel* panel)
{
    if (!panel)
        return;
    // Decided before the popups close, which may clear IsOpen of this very panel: an open toggled
    // popup would otherwise open again at once. A panel that isn't toggled opens every time.
    const bool opens = !panel->IsToggled || !panel->IsOpen;
    host.HidePopups();
    panel->IsOpen = opens;
    // A GroupID of 0 is no group. The others of a group close even when this panel is itself being
    // closed.
    for (TSkinPanel* other : Panels)
        if (other != panel && panel->GroupID > 0 && other->GroupID == panel->GroupID)
            other->IsOpen = false;
    ShowPanels();
    ArrangeAround(*panel);
}

void TSkinLayout::ArrangeAround(const TSkinPanel& panel)
{
    if (panel.parentWidget() == &Form)
        host.PanelsChanged(); // the main window docks them around its stage
    else
        ArrangeChildren(*panel.parentWidget());
}

// ---------------------------------------------------------------- the frameless window's frame

bool TSkinLayout::eventFilter(QObject* watched, QEvent* event)
{
    auto* widget = static_cast<QWidget*>(watched);
    const bool canChange = Form.isWindow() && !Form.isMaximized() && !Form.isFullScreen();
    // What no panel covers has a wider edge, so that the corners of a thin border can be hit.
    constexpr int bareEdge = 15;
    const bool isBare = widget == &Form;
    if (isBare && event->isSinglePointEvent()
        && Form.childAt(static_cast<QSinglePointEvent*>(event)->position().toPoint()))
        return false; // a child has passed it on
    const auto edgesUnder = [&](const QMouseEvent* mouse) {
        const bool isSlider = dynamic_cast<TSkinSlider*>(widget); // needs its ends
        // The wider edge holds for this one call; EdgeWidth is put back on return.
        const QScopedValueRollback width(Mover.EdgeWidth, isBare ? bareEdge : Mover.EdgeWidth);
        return canChange && !isSlider ? Mover.EdgesAt(Form.mapFromGlobal(mouse->globalPosition().toPoint()))
                                      : Qt::Edges();
    };
    switch (event->type()) {
    case QEvent::MouseMove:
        if (!static_cast<QMouseEvent*>(event)->buttons())
            ShowEdgeCursor(widget, edgesUnder(static_cast<QMouseEvent*>(event)));
        host.MouseMoved();
        return false;
    case QEvent::Leave:
        ShowEdgeCursor(widget, {});
        return false;
    case QEvent::MouseButtonPress: {
        const auto* mouse = static_cast<QMouseEvent*>(event);
        const bool isGround = dynamic_cast<TSkinPanel*>(widget);
        const Qt::Edges edges = edgesUnder(mouse);
        if (isGround)
            host.HidePopups();
        // Begin gets the edges under the mouse, or none on plain ground. A maximized window has no
        // edges here, yet a press on its ground still begins; in full screen the press goes on.
        // Returning true keeps the press from the widget.
        if (mouse->button() == Qt::LeftButton && (canChange || Form.isMaximized()) && (isGround || edges)) {
            Mover.Begin(edges, mouse->globalPosition().toPoint());
            return true;
        }
        // A left press on the ground gets this far only in full screen or when Form is no window
        // of its own.
        if (isGround && this == &host.Layout())
            host.Player().MouseClicked(mouse->button(), false);
        return false;
    }
    case QEvent::MouseButtonDblClick:
        if (const auto* panel = dynamic_cast<TSkinPanel*>(widget)) {
            const Qt::MouseButton button = static_cast<QMouseEvent*>(event)->button();
            const bool isTitle =
                this == &host.Layout() && panel->parentWidget() == &Form && panel->Align == TAlign::Top;
            if (isTitle && button == Qt::LeftButton)
                host.RunCommand(CommandNumberByName(u"ScreenZoomSize"), {});
            else
                host.Player().MouseClicked(button, true);
        }
        return false;
    default:
        return false;
    }
}

void TSkinLayout::ShowEdgeCursor(QWidget* under, Qt::Edges edges)
{
    // edgeWidget is a QPointer: once the widget has been deleted it is null, and no cursor is put
    // back.
    if (edgeWidget && (edgeWidget != under || !edges)) {
        ownCursor ? edgeWidget->setCursor(*ownCursor) : edgeWidget->unsetCursor();
        edgeWidget = nullptr;
    }
    if (!edges)
        return;
    // The widget's cursor is saved only on first contact; a second move along the edge would save
    // the sizing cursor instead. No value means it had none of its own, and unsetCursor lets it
    // take its parent's again.
    if (!edgeWidget)
        ownCursor = under->testAttribute(Qt::WA_SetCursor) ? std::optional(under->cursor()) : std::nullopt;
    edgeWidget = under;
    under->setCursor(host.Cursor(SizeMove::CursorFor(edges)));
}
