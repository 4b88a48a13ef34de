#include "platform/window/WindowManager.h"

#include "platform/window/ManagerHabits.h"
#include "platform/window/ManagerRequests.h"
#include "platform/window/WindowProperty.h"

#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <vector>

#include "platform/window/X11.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>

namespace {

// Names are read when the window appears.
void Describe(QWidget& window, const char* property, std::initializer_list<const char*> names)
{
    const WId id = window.winId();
    Display* display = ServerConnection();
    if (!display)
        return;
    std::vector<Atom> atoms;
    for (const char* name : names)
        atoms.push_back(XInternAtom(display, name, False));
    XChangeProperty(display, id, XInternAtom(display, property, False), XA_ATOM, 32, PropModeReplace,
        reinterpret_cast<const unsigned char*>(atoms.data()), int(atoms.size()));
    XFlush(display);
}

bool IsNeighbour(Display* display, Window window, const std::vector<unsigned long>& workspace)
{
    constexpr uint32_t everyWorkspace = 0xFFFFFFFF;
    const auto has = [display](const std::vector<unsigned long>& atoms, const char* name) {
        return std::ranges::count(atoms, XInternAtom(display, name, False)) > 0;
    };
    const auto own = WindowProperty(display, window, "_NET_WM_DESKTOP"),
               state = WindowProperty(display, window, "_NET_WM_STATE");
    const bool isMaximised = has(state, "_NET_WM_STATE_MAXIMIZED_HORZ") && has(state, "_NET_WM_STATE_MAXIMIZED_VERT");
    return (own.empty() || own == workspace || uint32_t(own[0]) == everyWorkspace) && !isMaximised
        && !has(state, "_NET_WM_STATE_HIDDEN")
        && !has(WindowProperty(display, window, "_NET_WM_WINDOW_TYPE"), "_NET_WM_WINDOW_TYPE_DESKTOP");
}

// In the server's pixels. Empty: it isn't seen.
QRect FrameOf(Display* display, Window window)
{
    XWindowAttributes facts {};
    if (!XGetWindowAttributes(display, window, &facts) || facts.map_state != IsViewable)
        return {};
    int x = 0, y = 0;
    Window child = 0;
    XTranslateCoordinates(display, window, facts.root, 0, 0, &x, &y, &child);
    auto frame = WindowProperty(display, window, "_NET_FRAME_EXTENTS"); // left, right, top, bottom
    frame.resize(4);
    return QRect(x, y, facts.width, facts.height)
        + QMargins(int(frame[0]), int(frame[2]), int(frame[1]), int(frame[3]));
}

// Panels say how far they reach in from the edges of all monitors together, and along which stretch.
QRect WithoutPanels(Display* display, const QRect& monitor)
{
    enum { Left, Right, Top, Bottom, Stretches, Count = 12 };
    const Window root = DefaultRootWindow(display);
    XWindowAttributes all {};
    XGetWindowAttributes(display, root, &all);
    QRect room = WithoutShellPanel(monitor);
    for (const Window id : WindowProperty(display, root, "_NET_CLIENT_LIST")) {
        const auto strut = WindowProperty(display, id, "_NET_WM_STRUT_PARTIAL");
        if (strut.size() < Count)
            continue;
        const auto takes = [&](size_t side, int edge, int first, int last, int from, int to) {
            const int start = int(strut[Stretches + 2 * side]), end = int(strut[Stretches + 2 * side + 1]);
            return strut[side] > 0 && edge > first && edge <= last && start <= to && end >= from;
        };
        const int left = int(strut[Left]), right = all.width - int(strut[Right]);
        const int top = int(strut[Top]), bottom = all.height - int(strut[Bottom]);
        if (takes(Left, left, monitor.left(), monitor.right(), monitor.top(), monitor.bottom()))
            room.setLeft(std::max(room.left(), left));
        if (takes(Right, right, monitor.left(), monitor.right(), monitor.top(), monitor.bottom()))
            room.setRight(std::min(room.right(), right - 1));
        if (takes(Top, top, monitor.top(), monitor.bottom(), monitor.left(), monitor.right()))
            room.setTop(std::max(room.top(), top));
        if (takes(Bottom, bottom, monitor.top(), monitor.bottom(), monitor.left(), monitor.right()))
            room.setBottom(std::min(room.bottom(), bottom - 1));
    }
    return room;
}

// An owner that was hidden appears on the workspace that is seen. Some window managers leave its tools on the old one.
void TellToolsOf(const QWidget& owner, bool isThere)
{
    Display* display = ServerConnection();
    if (!display)
        return;
    const auto workspace = WindowProperty(display, DefaultRootWindow(display), "_NET_CURRENT_DESKTOP");
    for (QWindow* tool : QGuiApplication::topLevelWindows()) {
        if (!tool->isVisible() || tool->transientParent() != owner.windowHandle())
            continue;
        if (!isThere) {
            XDeleteProperty(display, tool->winId(), XA_WM_TRANSIENT_FOR);
            continue;
        }
        XSetTransientForHint(display, tool->winId(), owner.winId());
        if (QWidget* window = QWidget::find(tool->winId()); window && !workspace.empty())
            AskManager(*window, "_NET_WM_DESKTOP", long(workspace[0]));
    }
}

} // namespace

void KeepAbove(QWidget& window, bool on) { AskManager(window, "_NET_WM_STATE", on, "_NET_WM_STATE_ABOVE"); }

void BringToFront(QWidget& window)
{
    const bool wasHidden = window.isHidden();
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    if (wasHidden)
        TellToolsOf(window, true);
    window.raise();
    AskManager(window, "_NET_ACTIVE_WINDOW", asPager);
}

// Where the window is to be seen. Nothing: it is there.
static std::optional<long> WorkspaceToReach(const QWidget& window)
{
    Display* display = ServerConnection();
    if (!display)
        return {};
    const auto seen = WindowProperty(display, DefaultRootWindow(display), "_NET_CURRENT_DESKTOP"),
               own = WindowProperty(display, window.winId(), "_NET_WM_DESKTOP");
    constexpr uint32_t everyWorkspace = 0xFFFFFFFF;
    if (seen.empty() || own.empty() || own == seen || uint32_t(own[0]) == everyWorkspace)
        return {};
    return long(seen[0]);
}

bool IsOnOtherWorkspace(const QWidget& window) { return WorkspaceToReach(window).has_value(); }

bool BringToWorkspace(QWidget& window)
{
    const auto seen = WorkspaceToReach(window);
    if (!seen)
        return false;
    AskManager(window, "_NET_WM_DESKTOP", *seen);
    TellToolsOf(window, true);
    return true;
}

// They belong to it again as soon as it comes to the front. Some window managers forget that when it is hidden, and
// only listen to what is new.
void ReleaseToolsOf(const QWidget& owner) { TellToolsOf(owner, false); }

void PlaceHidden(QWidget& window, const QRect& place)
{
    Display* display = ServerConnection();
    if (!display || !window.internalWinId() || place.isEmpty())
        return;
    const QRect pixels(place.topLeft() * window.devicePixelRatio(), place.size() * window.devicePixelRatio());
    XMoveResizeWindow(
        display, window.winId(), pixels.x(), pixels.y(), unsigned(pixels.width()), unsigned(pixels.height()));
    XFlush(display);
}

bool HasKeyboard(const QWidget& window)
{
    Display* display = ServerConnection();
    Window focused = None;
    int ignored = 0;
    return display && XGetInputFocus(display, &focused, &ignored) && focused == window.winId();
}

// The toolkit's own attribute loses against the types that it gives a frameless window.
void MakePartOfDesktop(QWidget& window)
{
    window.setAttribute(Qt::WA_X11NetWmWindowTypeDesktop);
    Describe(window, "_NET_WM_WINDOW_TYPE", { "_NET_WM_WINDOW_TYPE_DESKTOP" });
}

// Some window managers hide a tool, as the toolkit calls it, while another program has the keyboard.
void StayBesideOwner(QWidget& window)
{
    Describe(window, "_NET_WM_WINDOW_TYPE", { "_NET_WM_WINDOW_TYPE_DIALOG" });
    Describe(window, "_NET_WM_STATE", { "_NET_WM_STATE_SKIP_TASKBAR", "_KDE_NET_WM_STATE_SKIP_SWITCHER" });
    KeepOpacityAsItAppears(window);
}

void ShowWindow(QWidget& window, bool takesKeyboard)
{
    window.setAttribute(Qt::WA_ShowWithoutActivating, !takesKeyboard);
    if (QWindow* handle = window.windowHandle()) // which has looked at the attribute when it was made
        handle->setProperty("_q_showWithoutActivating", !takesKeyboard);
    // The manager gives it the keys by itself. When asked for them, i3 ends full screen.
    const QWidget* owner = window.parentWidget();
    const bool isGivenThem =
        window.isHidden() && owner && owner->window()->isFullScreen() && ManagerKnows("_NET_ACTIVE_WINDOW");
    window.show();
    if (!takesKeyboard) // some take it for a window that was refused the keyboard
        AskManager(window, "_NET_WM_STATE", false, "_NET_WM_STATE_DEMANDS_ATTENTION");
    else if (!isGivenThem)
        window.activateWindow();
}

void RaiseInLayer(QWidget& window) { AskManager(window, "_NET_RESTACK_WINDOW", asPager); }

bool IsAnotherProgramActive()
{
    const auto active = ActiveWindow();
    return !active.empty() && !QWidget::find(active[0]);
}

void RaiseActiveWindow()
{
    if (const auto active = ActiveWindow(); !active.empty() && active[0] != None) {
        XRaiseWindow(ServerConnection(), active[0]);
        XFlush(ServerConnection());
    }
}

QList<QRect> WindowsOfOthers()
{
    constexpr int leastSide = 5;
    Display* display = ServerConnection();
    if (!display)
        return {};
    const Window root = DefaultRootWindow(display);
    const auto workspace = WindowProperty(display, root, "_NET_CURRENT_DESKTOP");
    const double pixels = qApp->devicePixelRatio();
    QList<QRect> places;
    for (const Window id : WindowProperty(display, root, "_NET_CLIENT_LIST")) {
        if (QWidget::find(WId(id)) || !IsNeighbour(display, id, workspace))
            continue;
        if (const QRect frame = FrameOf(display, id); std::min(frame.width(), frame.height()) >= leastSide)
            places += QRect(frame.topLeft() / pixels, frame.size() / pixels);
    }
    return places;
}

QRect WorkAreaOf(const QScreen& monitor)
{
    const QRect available = monitor.availableGeometry();
    Display* display = ServerConnection();
    if (!display || QGuiApplication::screens().size() < 2)
        return available;
    const double pixels = monitor.devicePixelRatio();
    const QPoint corner = available.topLeft(); // the toolkit scales sizes, and distances from here
    const QRect room = WithoutPanels(display, QRect(corner, available.size() * pixels));
    return room.isEmpty() ? available : QRect(corner + (room.topLeft() - corner) / pixels, room.size() / pixels);
}

QRect RoomBetweenPanels(const QScreen& monitor)
{
    const QRect available = WorkAreaOf(monitor);
    Display* display = ServerConnection();
    const auto area =
        display ? WindowProperty(display, DefaultRootWindow(display), "_NET_WORKAREA") : std::vector<unsigned long>();
    if (area.size() < 4)
        return available;
    const double pixels = monitor.devicePixelRatio();
    const QRect all { int(area[0]), int(area[1]), int(area[2]), int(area[3]) };
    const QPoint corner = monitor.geometry().topLeft(); // the toolkit scales sizes, and distances from here
    const QRect room = available & QRect(corner + (all.topLeft() - corner) / pixels, all.size() / pixels);
    return room.isEmpty() ? available : room;
}

std::optional<QPoint> PlaceOnServer(const QWidget& window)
{
    Display* display = ServerConnection();
    int x = 0, y = 0;
    Window child = 0;
    if (!display || !XTranslateCoordinates(display, window.winId(), DefaultRootWindow(display), 0, 0, &x, &y, &child))
        return {};
    return QPoint(x, y);
}

QRect FrameOf(const QWidget& window) { return window.frameGeometry() | window.geometry(); }

void CorrectPlace(QWidget& window)
{
    const bool isSeen = window.isWindow() && window.isVisible() && !window.isMinimized();
    const auto place = isSeen ? PlaceOnServer(window) : std::nullopt;
    const QPoint known = window.geometry().topLeft();
    XWindowAttributes inFrame {};
    if (place && *place != known && XGetWindowAttributes(ServerConnection(), window.winId(), &inFrame)
        && known == QPoint(inFrame.x, inFrame.y))
        window.move(window.pos() + *place - known);
}

bool FillsHalfOfScreen(const QWidget& window)
{
    Display* display = ServerConnection();
    return display && !window.isMaximized()
        && std::ranges::count(WindowProperty(display, window.winId(), "_NET_WM_STATE"),
            XInternAtom(display, "_NET_WM_STATE_MAXIMIZED_VERT", False));
}

// The toolkit's own request names the pointer's last place in the window itself, which has none where native children
// cover it. Some window managers take that at its word, and the window jumps.
bool LetManagerDrag(QWidget& window, Qt::Edges edges, QPoint globalPosition)
{
    Display* display = ServerConnection();
    if (!display) {
        QWindow* handle = window.windowHandle();
        return handle && (edges ? handle->startSystemResize(edges) : handle->startSystemMove());
    }
    constexpr const char* request = "_NET_WM_MOVERESIZE";
    if (!ManagerKnows(request))
        return false;
    constexpr long move = 8, directions[3][3] = { { 0, 1, 2 }, { 7, move, 3 }, { 6, 5, 4 } }; // from the top left
    const int row = 1 - edges.testFlag(Qt::TopEdge) + edges.testFlag(Qt::BottomEdge);
    const int column = 1 - edges.testFlag(Qt::LeftEdge) + edges.testFlag(Qt::RightEdge);
    XEvent event {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window.winId();
    event.xclient.message_type = XInternAtom(display, request, False);
    event.xclient.format = 32;
    const long data[] = { globalPosition.x(), globalPosition.y(), directions[row][column], Button1, 1 };
    std::ranges::copy(data, event.xclient.data.l);
    XUngrabPointer(display, CurrentTime);
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    XFlush(display);
    return true;
}

bool IsDesktopShown()
{
    Display* display = ServerConnection();
    const auto shown = display ? WindowProperty(display, DefaultRootWindow(display), "_NET_SHOWING_DESKTOP")
                               : std::vector<unsigned long>();
    return !shown.empty() && shown[0] != 0;
}

bool IsMouseButtonDown()
{
    Display* display = ServerConnection();
    Window window = 0;
    int place = 0;
    unsigned held = 0;
    if (display)
        XQueryPointer(display, DefaultRootWindow(display), &window, &window, &place, &place, &place, &place, &held);
    return held & (Button1Mask | Button2Mask | Button3Mask);
}
