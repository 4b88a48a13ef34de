/*
 * Follows the size of its panel and tells the watcher when the native window comes and goes. The
 * constructor fits it before showing it, so Sized is called before the first Came.
 */
#include "platform/gpu/PictureWindow.h"

#include <QEvent>
#include <QPlatformSurfaceEvent>

PictureWindow::PictureWindow(QWindow* panel, Watcher watcher)
    : QWindow(panel)
    , watcher(std::move(watcher))
{
    setFlag(Qt::WindowTransparentForInput);
    panel->installEventFilter(this);
    Fit();
    show();
    lower();
}

PictureWindow::~PictureWindow()
{
    // By the time QWindow's destructor destroys the native window, this class's event() is out of
    // reach, so Goes must be called here.
    if (handle())
        watcher.Goes();
}

void PictureWindow::Fit()
{
    setGeometry({ {}, parent()->size() });
    watcher.Sized(parent()->size(), parent()->devicePixelRatio());
}

bool PictureWindow::event(QEvent* event)
{
    if (event->type() == QEvent::PlatformSurface) {
        if (static_cast<QPlatformSurfaceEvent*>(event)->surfaceEventType() == QPlatformSurfaceEvent::SurfaceCreated) {
            watcher.Came(winId());
        } else {
            // The other type is SurfaceAboutToBeDestroyed: the native window still exists during
            // Goes.
            watcher.Goes();
        }
    }
    if (event->type() == QEvent::Expose)
        watcher.Exposed(isExposed());
    return QWindow::event(event);
}

bool PictureWindow::eventFilter(QObject* panel, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        Fit();
    return QWindow::eventFilter(panel, event);
}
