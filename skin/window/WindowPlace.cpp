#include "skin/window/WindowPlace.h"

#include "core/settings/StoredPlace.h"
#include "platform/window/Monitors.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/window/PlaceMemory.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowOptions.h"

#include <QEvent>
#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

constexpr int restsAfter = 300; // ms without a move
constexpr QSize standardStage(320, 240);
const QString isWhole = QStringLiteral("WholeWindow"); // as it was left, on its monitor

TWindowPlace::TWindowPlace(
    QWidget& window, TSkinHost& skin, TWindowFrame& frame, TSettingsStore& settings, const TWindowOptions& options)
    : window(window)
    , skin(skin)
    , frame(frame)
    , memory(skin.Memory())
    , settings(settings)
    , options(options)
{
    rest.setSingleShot(true);
    rest.setInterval(restsAfter);
    connect(&rest, &QTimer::timeout, this, &TWindowPlace::Rests);
    WatchMonitors(this, [this] {
        hasOtherMonitors = true;
        rest.start();
    });
}

void TWindowPlace::Restore()
{
    // Not yet shown, it counts as standing at 0,0, and sizes are held to the monitor on which it stands.
    const QPoint centre = QGuiApplication::primaryScreen()->availableGeometry().center();
    window.move(options.RestorePos ? Stored().Corner(centre) : centre);

    const TSettingsKey area = settings.OpenArea();
    const bool isSound = skin.Mode() == TSkinMode::Sound;
    const TModePositions positions(settings.OpenIdentity());
    QRect soundPlace; // where the window stood while sound played
    if (isSound && skin.Options().RestoreAudioPos) {
        if (const auto stored = positions.Read(TModePositions::Sound))
            soundPlace = stored->Place;
    }
    if (soundPlace.isValid())
        frame.SetPlace(soundPlace);
    else if (isSound || (options.RestoreSize && area.ValueExists("HeightLen"))) // else as the skin wants it
        skin.ResizeForVideo(Stored().Size(standardStage));
    if (skin.IsFolded())
        skin.ResizeForVideo(skin.FoldedStage(window.width() - skin.PanelsExtent().width()));

    QRect place(QPoint(), window.size());
    place.moveCenter(centre);
    if (options.RestorePos && soundPlace.isValid())
        place.moveTopLeft(soundPlace.topLeft());
    else if (options.RestorePos)
        place.moveTopLeft(Stored().Corner(place.topLeft()));
    GoTo(place.topLeft());
    if (soundPlace.isValid() && options.RestorePos && options.RestoreSize) // folded, it goes where it was unfolded
        memory.StandsAside(Stored().Corner(place.topLeft()), window.pos());
    if (options.StartWindowState == TWindowOptions::FirstUserPlace)
        frame.UseUserPlace(0);
    if (options.StartCenterSize && !isSound)
        frame.CenterOnWorkArea();

    frame.AppearUnmaximised();

    if (options.RestoreSize && options.RestoreFullState && !isSound && !positions.IsTaken(TModePositions::Picture)) {
        if (area.ReadBool("FulledWindow"))
            frame.EnterFullScreen();
        else if (area.ReadBool("ZoomedWindow"))
            frame.Maximise();
    }
    window.installEventFilter(this);
}

TStoredPlace TWindowPlace::Stored() const { return TStoredPlace(settings.OpenArea(), {}, TStoredPlace::ofTheSkin); }

void TWindowPlace::GoTo(QPoint home)
{
    QRect place = IntoWorkArea({ home, window.size() });
    const QScreen* monitor = QGuiApplication::screenAt(place.topLeft());
    if (monitor && settings.OpenArea().ReadBool(isWhole)) // it may be larger now, and its controls lie at the bottom
        place = PushedInto(monitor->availableGeometry(), place);
    frame.SetPlace(place);
    memory.StandsInFor(home, place.topLeft());
}

void TWindowPlace::Rests()
{
    if (frame.IsNormal() && std::exchange(hasOtherMonitors, false))
        GoTo(memory.LastHome());
    Store();
}

// A window that will start with another size, and touches the far edge of the screen, will touch it again.
QPoint TWindowPlace::StoredCorner() const
{
    const QRect place = window.geometry();
    QPoint corner = memory.HomeOf(place).topLeft();
    if (options.RestoreSize || corner != place.topLeft())
        return corner;
    const QRect work = window.screen()->availableGeometry();
    const QSize atStart = skin.IdleWindowSize() + skin.PanelsExtent(false);
    if (place.right() == work.right() && place.left() != work.left())
        corner.rx() += place.width() - atStart.width();
    if (place.bottom() == work.bottom() && place.top() != work.top())
        corner.ry() += place.height() - atStart.height();
    return corner;
}

void TWindowPlace::Store()
{
    rest.stop();
    CorrectPlace(window);
    const TSettingsKey area = settings.OpenArea();
    area.WriteBool("FulledWindow", window.isFullScreen());
    area.WriteBool("ZoomedWindow", window.isMaximized());
    if (window.isFullScreen() || window.isMaximized() || window.isMinimized() || !window.isVisible())
        return;
    const QList<QScreen*> monitors = QGuiApplication::screens();
    area.WriteBool(isWhole, std::ranges::any_of(monitors, [this](const QScreen* monitor) {
        return monitor->availableGeometry().contains(window.geometry());
    }));
    const QPoint corner = StoredCorner();
    const QSize stage = window.size() - skin.PanelsExtent(false); // the next start has them, and the same window
    if (!memory.IsStandIn()) {
        memory.RestsAtHome();
        Stored().StoreCorner(corner);
    }
    area.WriteInteger("WidthLen", stage.width());
    const bool needsNoStage = skin.Mode() == TSkinMode::Sound || skin.IsFolded();
    if (!needsNoStage || !frame.IsMinimumSize()) // else the next start would have no stage
        area.WriteInteger("HeightLen", stage.height());
}

bool TWindowPlace::eventFilter(QObject* watched, QEvent* event)
{
    const auto type = event->type();
    if (type == QEvent::Move || type == QEvent::Resize || type == QEvent::WindowStateChange)
        rest.start();
    return QObject::eventFilter(watched, event);
}
