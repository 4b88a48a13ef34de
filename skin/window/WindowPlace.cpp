#include "skin/window/WindowPlace.h"

#include "platform/threads/Post.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/window/ModePositions.h"

#include <QEvent>
#include <QScreen>
#include <QWidget>

constexpr int restsAfter = 300; // ms without a move
constexpr QSize standardStage(320, 240);

TWindowPlace::TWindowPlace(QWidget& window, TSkinHost& skin, TTntRegistry& settings, const TWindowOptions& options)
    : window(window)
    , skin(skin)
    , settings(settings)
    , options(options)
{
    rest.setSingleShot(true);
    rest.setInterval(restsAfter);
    connect(&rest, &QTimer::timeout, this, &TWindowPlace::Store);
}

void TWindowPlace::Restore()
{
    const TSettingsKey area = settings.OpenArea();
    const bool isSound = skin.Mode() == TSkinMode::Sound;
    QRect soundPlace; // where the window stood while sound played
    if (isSound && skin.Options().RestoreAudioPos) {
        if (const auto stored = TModePositions(settings.OpenIdentity()).Read(TModePositions::Sound))
            soundPlace = stored->Place;
    }
    if (soundPlace.isValid())
        window.resize(soundPlace.size().expandedTo(skin.MinimumSize()));
    else if (isSound || (options.RestoreSize && area.ValueExists("WidthLen"))) // else as the skin wants it
        skin.ResizeForVideo(StoredStage());

    QRect place(QPoint(), window.size());
    place.moveCenter(window.screen()->availableGeometry().center());
    if (options.RestorePos && soundPlace.isValid())
        place.moveTopLeft(soundPlace.topLeft());
    else if (options.RestorePos)
        place.moveTopLeft(
            { area.ReadOptionInteger("LeftPos", place.x()), area.ReadOptionInteger("TopPos", place.y()) });
    window.setGeometry(IntoWorkArea(place));
    if (options.StartWindowState == TWindowOptions::FirstUserPlace)
        UseFirstUserPlace();
    if (options.StartCenterSize && !isSound)
        Centre();

    if (options.RestoreSize && options.RestoreFullState && !isSound) {
        if (area.ReadBool("FulledWindow"))
            window.setWindowState(Qt::WindowFullScreen);
        else if (area.ReadBool("ZoomedWindow"))
            window.setWindowState(Qt::WindowMaximized);
    }
    window.installEventFilter(this);
}

QSize TWindowPlace::StoredStage() const
{
    const TSettingsKey area = settings.OpenArea();
    return { area.ReadOptionInteger("WidthLen", standardStage.width()),
        area.ReadOptionInteger("HeightLen", standardStage.height()) };
}

void TWindowPlace::UseFirstUserPlace()
{
    const auto either = [](int stored, int current) { return stored <= TWindowOptions::AsItIs ? current : stored; };
    const QRect now = window.geometry();
    window.setGeometry(
        IntoWorkArea({ either(options.UserDefPosLeft[0], now.x()), either(options.UserDefPosTop[0], now.y()),
            either(options.UserDefPosWidth[0], now.width()), either(options.UserDefPosHeight[0], now.height()) }));
}

// A window that will start with another size, and touches the far edge of the screen, will touch it again.
QPoint TWindowPlace::StoredCorner() const
{
    const QRect place = window.geometry();
    QPoint corner = place.topLeft();
    if (options.RestoreSize)
        return corner;
    const QRect work = window.screen()->availableGeometry();
    const QSize atStart = skin.IdleWindowSize() + skin.PanelsExtent();
    if (place.right() == work.right() && place.left() != work.left())
        corner.rx() += place.width() - atStart.width();
    if (place.bottom() == work.bottom() && place.top() != work.top())
        corner.ry() += place.height() - atStart.height();
    return corner;
}

QSize TWindowPlace::StageSizeFor(const TNowPlaying& film) const
{
    switch (options.PlayScreenSize) {
    case TWindowOptions::HalfSize:
        return film.ShownSize / 2;
    case TWindowOptions::SourceSize:
        return film.PictureSize;
    case TWindowOptions::GivenSize:
        return { options.SetScreenWidth, options.SetScreenHeight };
    case TWindowOptions::CurrentSize:
        return {};
    case TWindowOptions::OneAndHalfSize:
        return film.ShownSize * 3 / 2;
    case TWindowOptions::DoubleSize:
        return film.ShownSize * 2;
    default:
        return film.ShownSize;
    }
}

void TWindowPlace::ApplyPlayScreenSize(const TNowPlaying& film)
{
    if (!film.IsFilm)
        return;
    const QSize stage = StageSizeFor(film);
    if (window.isFullScreen() || window.isMaximized()) {
        stageWhenRestored = stage;
        return;
    }
    if (!stage.isEmpty())
        skin.ResizeForVideo(stage);
    if (options.StartCenterSize)
        Centre();
    if (options.PlayScreenSize == TWindowOptions::MaximisedWindow)
        window.setWindowState(Qt::WindowMaximized);
    else if (options.PlayScreenSize >= TWindowOptions::FullScreenFitting)
        window.setWindowState(Qt::WindowFullScreen);
}

// The film that opened while the window filled the screen gets its size now.
void TWindowPlace::FitAfterRestore()
{
    const bool isRestored =
        !(window.windowState() & (Qt::WindowFullScreen | Qt::WindowMaximized | Qt::WindowMinimized));
    if (const QSize stage = isRestored ? std::exchange(stageWhenRestored, {}) : QSize(); !stage.isEmpty())
        skin.ResizeForVideo(stage);
}

void TWindowPlace::Centre()
{
    QRect place = window.geometry();
    place.moveCenter(window.screen()->availableGeometry().center());
    if (!window.isFullScreen() && !window.isMaximized())
        window.move(place.topLeft());
}

void TWindowPlace::Store()
{
    rest.stop();
    const TSettingsKey area = settings.OpenArea();
    area.WriteBool("FulledWindow", window.isFullScreen());
    area.WriteBool("ZoomedWindow", window.isMaximized());
    if (window.isFullScreen() || window.isMaximized() || window.isMinimized() || !window.isVisible())
        return;
    const QPoint corner = StoredCorner();
    const QSize stage = window.size() - skin.PanelsExtent();
    area.WriteInteger("LeftPos", corner.x());
    area.WriteInteger("TopPos", corner.y());
    area.WriteInteger("WidthLen", stage.width());
    area.WriteInteger("HeightLen", stage.height());
}

bool TWindowPlace::eventFilter(QObject* watched, QEvent* event)
{
    const auto type = event->type();
    if (type == QEvent::Move || type == QEvent::Resize || type == QEvent::WindowStateChange)
        rest.start();
    if (type == QEvent::WindowStateChange)
        Post(this, [this] { FitAfterRestore(); }); // the window manager has its own idea of the size first
    return QObject::eventFilter(watched, event);
}
