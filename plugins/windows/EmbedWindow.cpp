#include "plugins/windows/EmbedWindow.h"

#include "core/settings/StoredPlace.h"
#include "engine/Player.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"
#include "platform/window/BlackGround.h"
#include "platform/window/Monitors.h"
#include "platform/window/SizeMove.h"
#include "platform/window/WindowManager.h"
#include "widgets/StickyWindow.h"

#include <vantorel/plugins.h>

#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

constexpr int restsAfter = 300; // ms without a move

static QString PlacesFile() { return UserFolder() + "winamp.ini"; }

TEmbedWindow::TEmbedWindow(
    TPlayer& player, VTLEmbedWindow& state, std::shared_ptr<void> library, const TPlugInFrame& frame)
    : QWidget(player.Window, Qt::Tool | Qt::FramelessWindowHint)
    , state(&state)
    , library(std::move(library))
    , frame(frame)
    , isFixed(state.flags & VTL_FIXED_SIZE)
    , mover(new SizeMove(*this))
{
    setObjectName("EmbdedWinampWindow");
    setWindowTitle("VTL Window");
    setMouseTracking(true);
    setMinimumSize(frame.MinimumSize());
    const VTLRect& place = state.place;
    setGeometry(QRect(QPoint(place.left, place.top),
        QSize(place.right - place.left, place.bottom - place.top).expandedTo(minimumSize())));

    constexpr int slack = 15;
    auto* sticky = new TStickyWindow(*this);
    sticky->SetSlack(slack);
    sticky->Follow(*mover);
    resting.setSingleShot(true);
    resting.setInterval(restsAfter);
    connect(&resting, &QTimer::timeout, this, &TEmbedWindow::StorePlace);

    inside = std::make_unique<HostedWindows>(*this);
    inside->Changed = [this] { PostOnce(this, 0, [this] { InsideChanged(); }); };
    inside->Titled = [this](const QString& title) { TakeTitle(title); };
}

TEmbedWindow::~TEmbedWindow() = default;

void TEmbedWindow::SkinChanged()
{
    setMinimumSize(frame.MinimumSize());
    ArrangeInside();
    update();
}

// ---- what the plug-in has put into it ---------------------------------------------------------------

void TEmbedWindow::InsideChanged()
{
    const bool isFilled = inside->HasAny();
    if (std::exchange(wasFilled, isFilled) && !isFilled && Emptied)
        return Emptied();
    ArrangeInside();
    if (const bool isShown = inside->IsAnyShown(); isShown != isVisible()) {
        if (!isShown)
            return hide();
        RestorePlace(true);
        ShowWindow(*this, false);
    }
}

void TEmbedWindow::ArrangeInside() { inside->Place(frame.Inside(size())); }

void TEmbedWindow::TakeTitle(const QString& title)
{
    if (title.isEmpty() || title == windowTitle())
        return;
    if (resting.isActive())
        StorePlace(); // still under the old one
    setWindowTitle(title);
    RestorePlace(false);
    update();
}

// ---- its place --------------------------------------------------------------------------------------

// The window is always within reach. One that appears isn't cut off at the right or below either.
void TEmbedWindow::RestorePlace(bool isShowing)
{
    TIniFile file(PlacesFile());
    const TStoredPlace stored(file, windowTitle());
    QRect place(stored.Corner(pos()), stored.Size(size()).expandedTo(minimumSize()));
    if (isFixed)
        place.setSize(size());
    if (const QRect desktop = screen()->virtualGeometry(); isShowing) {
        place.moveLeft(std::min(place.x(), desktop.x() + desktop.width() - place.width()));
        place.moveTop(std::min(place.y(), desktop.y() + desktop.height() - place.height()));
    }
    setGeometry({ IntoWorkArea(place).topLeft(), place.size() });
}

void TEmbedWindow::StorePlace()
{
    resting.stop();
    TIniFile file(PlacesFile());
    const TStoredPlace stored(file, windowTitle());
    stored.StoreCorner(pos());
    stored.StoreSize(size());
    if (MakeFolders(UserFolder()))
        file.UpdateFile(); // a place that can't be kept is no reason to disturb anybody
}

bool TEmbedWindow::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::WinIdChange:
        GiveBlackGround(*this);
        break;
    case QEvent::Resize:
        if (inside)
            ArrangeInside();
        [[fallthrough]];
    case QEvent::Move:
        if (isVisible())
            resting.start();
        break;
    case QEvent::Show:
        if (!event->spontaneous())
            StayBesideOwner(*this);
        break;
    case QEvent::Hide: // the window manager may have put it into a corner on its way out
        resting.stop();
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        update();
        break;
    case QEvent::Close: // ignoring it would keep the program from ending
        inside->AskToClose();
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

// ---- the frame --------------------------------------------------------------------------------------

void TEmbedWindow::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    frame.Paint(painter, size(), { windowTitle(), isActiveWindow(), isFixed, isClosePressed });
}

void TEmbedWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (frame.IsCloseBox(event->pos(), size())) {
        isClosePressed = true;
        update();
    } else {
        mover->Begin(isFixed ? Qt::Edges() : frame.EdgesAt(event->pos(), size()), event->globalPosition().toPoint());
    }
}

void TEmbedWindow::mouseMoveEvent(QMouseEvent* event)
{
    const bool sizes = !isFixed && !frame.IsCloseBox(event->pos(), size());
    setCursor(SizeMove::CursorFor(sizes ? frame.EdgesAt(event->pos(), size()) : Qt::Edges()));
}

void TEmbedWindow::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !std::exchange(isClosePressed, false))
        return;
    update();
    if (frame.IsCloseBox(event->pos(), size()) && rect().contains(event->pos()))
        inside->AskToClose();
}
