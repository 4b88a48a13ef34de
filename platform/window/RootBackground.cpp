#include "platform/window/RootBackground.h"

#include "platform/window/WindowProperty.h"

#include <QPainter>

#include "platform/window/X11.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>

namespace {

// Who sets a background names its pixmap in both, by custom. Where they agree, the next one may free it.
constexpr auto shownPixmap = "_XROOTPMAP_ID", ownedPixmap = "ESETROOT_PMAP_ID";

QSize SizeOfRoot(Display* display)
{
    return { DisplayWidth(display, DefaultScreen(display)), DisplayHeight(display, DefaultScreen(display)) };
}

QImage Read(Display* display, Drawable from, QSize size)
{
    XImage* image = XGetImage(display, from, 0, 0, uint(size.width()), uint(size.height()), AllPlanes, ZPixmap);
    if (!image)
        return {};
    QImage picture(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); y++) {
        for (int x = 0; x < size.width(); x++)
            picture.setPixel(x, y, 0xFF000000 | QRgb(XGetPixel(image, x, y)));
    }
    XDestroyImage(image);
    return picture;
}

QImage Composed(QSize size, const QImage& picture, BackgroundStyle style, const QList<QRect>& monitors)
{
    QImage whole(size, QImage::Format_RGB32);
    whole.fill(Qt::black);
    QPainter painter(&whole);
    for (const QRect& monitor : monitors) {
        painter.setClipRect(monitor);
        if (style == BackgroundStyle::Tiled) {
            painter.setBrushOrigin(monitor.topLeft());
            painter.fillRect(monitor, QBrush(picture));
        } else if (style == BackgroundStyle::Stretched) {
            painter.drawImage(monitor, picture.scaled(monitor.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        } else {
            painter.drawImage(monitor.center() - picture.rect().center(), picture);
        }
    }
    painter.end();
    return whole;
}

} // namespace

// Under Wayland the root is only that of the X programs, and nobody sees it.
RootBackground::RootBackground()
    : display(ServerConnection() && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")
            ? XOpenDisplay(DisplayString(ServerConnection()))
            : nullptr)
{
}

RootBackground::~RootBackground()
{
    if (display)
        XCloseDisplay(display);
}

bool RootBackground::IsSeen() const
{
    if (!display || DefaultDepth(display, DefaultScreen(display)) != 24)
        return false;
    const Atom desktop = XInternAtom(display, "_NET_WM_WINDOW_TYPE_DESKTOP", False);
    return std::ranges::none_of(
        WindowProperty(display, DefaultRootWindow(display), "_NET_CLIENT_LIST"), [&](Window window) {
            return std::ranges::count(WindowProperty(display, window, "_NET_WM_WINDOW_TYPE"), desktop);
        });
}

uint32_t RootBackground::PictureId() const
{
    const auto ids = WindowProperty(display, DefaultRootWindow(display), shownPixmap);
    return ids.empty() ? 0 : uint32_t(ids.front());
}

// A background that has no name can't be asked for. A window without one of its own shows it, for a moment.
QImage RootBackground::Picture() const
{
    const QSize size = SizeOfRoot(display);
    if (QImage named = PictureId() ? Read(display, PictureId(), size) : QImage(); !named.isNull())
        return named;
    XSetWindowAttributes attributes {};
    attributes.background_pixmap = ParentRelative;
    attributes.override_redirect = True;
    const Window window = XCreateWindow(display, DefaultRootWindow(display), 0, 0, uint(size.width()),
        uint(size.height()), 0, CopyFromParent, InputOutput, nullptr, CWBackPixmap | CWOverrideRedirect, &attributes);
    XMapRaised(display, window);
    const QImage picture = Read(display, window, size);
    XDestroyWindow(display, window);
    return picture;
}

bool RootBackground::Set(const QImage& picture, BackgroundStyle style, const QList<QRect>& monitors)
{
    if (picture.isNull())
        return false;
    const int screen = DefaultScreen(display);
    const Window root = DefaultRootWindow(display);
    QImage whole = Composed(SizeOfRoot(display), picture, style, monitors);
    const auto width = uint(whole.width()), height = uint(whole.height());
    XImage* image = XCreateImage(display, DefaultVisual(display, screen), 24, ZPixmap, 0,
        reinterpret_cast<char*>(whole.bits()), width, height, 32, int(whole.bytesPerLine()));
    if (!image)
        return false;
    const Pixmap pixmap = XCreatePixmap(display, root, width, height, 24);
    XPutImage(display, pixmap, DefaultGC(display, screen), image, 0, 0, 0, 0, width, height);
    image->data = nullptr; // the pixels aren't its own
    XDestroyImage(image);

    if (PictureId() && WindowProperty(display, root, ownedPixmap) == std::vector<XID> { PictureId() })
        XKillClient(display, PictureId());
    for (const char* name : { shownPixmap, ownedPixmap }) {
        XChangeProperty(display, root, XInternAtom(display, name, False), XA_PIXMAP, 32, PropModeReplace,
            reinterpret_cast<const unsigned char*>(&pixmap), 1);
    }
    XSetWindowBackgroundPixmap(display, root, pixmap);
    XClearWindow(display, root);
    XSetCloseDownMode(display, RetainPermanent);
    XSync(display, False);
    return true;
}
