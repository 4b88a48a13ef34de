#include "skin/window/WindowFrame.h"

#include "audio/VisualOptions.h"
#include "core/CommandNames.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/visual/Visualization.h"
#include "platform/threads/Post.h"
#include "platform/window/DisplayMode.h"
#include "platform/window/ManagerHabits.h"
#include "platform/window/Monitors.h"
#include "platform/window/SizeMove.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/PlaceMemory.h"
#include "skin/window/StayOnTop.h"
#include "skin/window/WindowOptions.h"
#include "video/transform/TransformOptions.h"
#include "widgets/StickyWindow.h"

#include <QDeadlineTimer>
#include <QEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>

#include <malloc.h>

namespace {

constexpr TMessage screenZoomIn { "ScreenZoomIn", "화면을 키웁니다." };
constexpr TMessage screenZoomOut { "ScreenZoomOut", "화면을 줄입니다." };

constexpr Qt::WindowStates largeStates = Qt::WindowFullScreen | Qt::WindowMaximized;
constexpr int settlesAfter = 400;         // ms without news from the window manager
constexpr int entersWithin = 1000;        // ms
constexpr int monitorsSettleAfter = 1000; // ms; the desktop arranges them and may move windows itself

QSize Scaled(QSize size, int times, int by) { return { size.width() * times / by, size.height() * times / by }; }

void TrimWorkingSet() { malloc_trim(0); }

} // namespace

TWindowFrame::TWindowFrame(TPlayer& player, TFilmView& film)
    : TPlayerListener(player.Listeners)
    , player(player)
    , window(*player.Window)
    , skin(*player.Skin)
    , memory(skin.Memory())
    , layout(*player.Layout)
    , options(player.Options<TWindowOptions>())
    , sticky(new TStickyWindow(window))
    , desktop(std::make_unique<TDesktopMode>(player, film))
    , onTop(std::make_unique<TStayOnTop>(player))
{
    sticky->IsDocker = true;
    sticky->Follow(skin.Layout().Mover);
    JoinSkin();
    window.installEventFilter(this);

    settling.setSingleShot(true);
    settling.setInterval(settlesAfter);
    connect(&settling, &QTimer::timeout, this, [this] {
        if (IsNormal() && !window.isMinimized() && window.isVisible()) // in the tray it seems to be normal
            memory.Settled();
    });
    connect(qGuiApp, &QGuiApplication::screenRemoved, this, [this](const QScreen* removed) {
        if (removed == filledMonitor && IsFullScreen())
            lostMonitor = { removed->name(), removed->geometry() };
        memory.MonitorWent();
    });
    // After a projector's cable was loose the film goes on there. A window manager needs time between the steps.
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [this](QScreen* added) {
        QTimer::singleShot(monitorsSettleAfter, this, [this, monitor = QPointer(added)] {
            if (!monitor || !(monitor->name() == lostMonitor.Name || monitor->geometry() == lostMonitor.Place))
                return;
            lostMonitor = {};
            filledMonitor = monitor;
            const bool isThere = monitor->geometry().contains(window.geometry().center()); // by the window manager
            if (isThere || !IsFullScreen() || window.isMinimized())
                return;
            BecomeNormal();
            QTimer::singleShot(monitorsSettleAfter, this, [this, monitor] {
                if (monitor && IsNormal())
                    FillMonitor(*monitor);
            });
        });
    });

    const auto takeOptions = [this] {
        TStickyWindow::IsEnabled = layout.Options.UseStickyWindow;
        window.setWindowOpacity(options.MWAlphaValue / 255.0);
    };
    takeOptions();
    options.OnChange(this, [takeOptions](const TOptionRow&) { takeOptions(); });
    layout.Options.OnChange(this, [takeOptions](const TOptionRow&) { takeOptions(); });
}

TWindowFrame::~TWindowFrame() = default;

void TWindowFrame::JoinSkin()
{
    skin.SetWindowState = [this](Qt::WindowStates state) {
        if (state & Qt::WindowFullScreen)
            FillScreen(layout.FullScreenKind());
        else if (state & Qt::WindowMaximized)
            Maximise();
        else
            BecomeNormal();
    };
    skin.ConstrainSize = [this](QSize size, Qt::Edges dragged) { return ConstrainWindowSize(size, dragged); };
    skin.SetPlace = [this](const QRect& place, bool isAlone) {
        if (!IsNormal())
            memory.SendTo(place);
        else if (isAlone)
            sticky->Alone([&] { SetPlace(place); });
        else
            SetPlace(place);
    };
    skin.IsMinimumSize = [this] { return IsMinimumSize(); };
    skin.OnSplitterMoved = [this] { Reconstrain(); };
}

// ---- states ---------------------------------------------------------------------------------------

bool TWindowFrame::IsFullScreen() const { return window.isFullScreen(); }

bool TWindowFrame::IsNormal() const { return !(window.windowState() & largeStates); }

void TWindowFrame::SetState(Qt::WindowStates state)
{
    if (IsNormal() && !memory.KeptPlace() && window.isVisible())
        memory.KeepNormalPlace(window.geometry());
    if (IsFullScreen() && window.isMaximized() && !(state & Qt::WindowFullScreen))
        EndFullScreenFirst(window);
    if (state & Qt::WindowMaximized)
        AllowMaximising(window);
    entersUntil.setRemainingTime(state & Qt::WindowFullScreen ? entersWithin : 0);
    window.setWindowState(state);
    if (const std::optional<QRect> normalPlace = memory.KeptPlace(); normalPlace && IsNormal())
        GoTo(*normalPlace);
}

// The toolkit brings a minimised window back when it gets a place, so that has to wait.
void TWindowFrame::GoTo(const QRect& normalPlace)
{
    if (window.isMinimized()) {
        memory.SendTo(normalPlace);
        return;
    }
    memory.KeepNormalPlace(normalPlace);
    window.setGeometry(normalPlace);
    settling.start();
}

QScreen& TWindowFrame::FullScreenMonitor() const
{
    return *QGuiApplication::screens().value(layout.Options.FullScreenMonitor - 1, window.screen());
}

void TWindowFrame::EnterFullScreen(TFullScreen kind)
{
    desktop->LeaveDesktopMode();
    layout.SetFullScreenKind(kind);
    if (IsFullScreen())
        return;
    FillMonitor(FullScreenMonitor());
}

void TWindowFrame::FillMonitor(QScreen& monitor)
{
    filledMonitor = &monitor;
    lostMonitor = {};
    sticky->Alone([&] {
        // A window manager fills the monitor on which the window stands.
        if (&monitor != window.screen()) {
            BecomeNormal();
            memory.SendTo(memory.KeptPlace().value_or(window.geometry()));
            window.setGeometry(CentredIn(window.size().boundedTo(monitor.size()), monitor.geometry()));
        }
        SetState(window.windowState() | Qt::WindowFullScreen);
    });
}

void TWindowFrame::LeaveFullScreen()
{
    desktop->LeaveDesktopMode();
    if (!IsNormal())
        SetState(window.windowState() & ~(IsFullScreen() ? Qt::WindowFullScreen : Qt::WindowMaximized));
    layout.SetFullScreenKind(TFullScreen::Fitting);
}

void TWindowFrame::BecomeNormal()
{
    if (!IsNormal())
        SetState(window.windowState() & ~largeStates);
}

void TWindowFrame::Maximise()
{
    desktop->LeaveDesktopMode();
    SetState((window.windowState() & ~Qt::WindowFullScreen) | Qt::WindowMaximized);
}

void TWindowFrame::Minimise()
{
    desktop->LeaveDesktopMode();
    window.setWindowState(window.windowState() | Qt::WindowMinimized);
}

void TWindowFrame::ActivateByClick()
{
    desktop->LeaveDesktopMode();
    BringToFront(window);
}

void TWindowFrame::ExecuteWindowButton(int kind)
{
    if (kind == SystemMenuButton)
        skin.RunCommand(CommandNumberByName(u"SystemMenu"), {});
    else if (kind == MinimiseButton)
        Minimise();
    else if (kind == FullScreenButton)
        IsFullScreen() ? LeaveFullScreen() : EnterFullScreen();
    else if (kind == CloseButton)
        skin.RunCommand(CommandNumberByName(u"ExitCmd"), {});
}

// Whoever has changed it: the player, or a person through the window manager.
void TWindowFrame::StateChanged()
{
    ApplyDisplayMode();
    if (window.isMinimized()) // in the tray nobody can tell any more
        skin.SaveModePosition(false);
    if (!IsNormal() || window.isMinimized())
        return;
    settling.start();
    Post(this, [this] { // the window manager has its own idea of the place first
        if (IsNormal() && memory.IsSent() && entersUntil.hasExpired() && !skin.Layout().Mover.IsActive())
            GoTo(*memory.KeptPlace());
    });
}

// The chosen mode holds for as long as a full screen is seen.
void TWindowFrame::ApplyDisplayMode()
{
    const int mode = layout.Options.FullScreenMode;
    if (mode <= 0 || !IsFullScreen() || window.isMinimized())
        displayMode.reset();
    else if (!displayMode)
        displayMode = std::make_unique<DisplayMode>(FullScreenMonitor().name(), mode - 1);
}

bool TWindowFrame::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Show && !event->spontaneous()) {
        AppearUnmaximised();
        KeepLooksAsItAppears(window);
    }
    if (event->type() == QEvent::WindowStateChange || event->type() == QEvent::Show)
        StateChanged();
    else if (event->type() == QEvent::Hide) {
        displayMode.reset();
        if (!event->spontaneous())
            ReleaseToolsOf(window);
    } else if (event->type() == QEvent::Move && IsFullScreen() && !skin.Layout().Mover.IsActive())
        // By a person, or by the window manager, which may do it before the monitor is known to be gone.
        QTimer::singleShot(monitorsSettleAfter, this, [this] {
            if (IsFullScreen() && lostMonitor.Place.isNull())
                filledMonitor = window.screen();
        });
    else if (event->type() == QEvent::Resize && skin.Layout().Mover.IsActive()) {
        isShrunkForSound = false;
        if (const QSize stage = window.size() - skin.PanelsExtent();
            !player.Now.FileName.isEmpty() && stage.height() > 0)
            player.Host->ShowMessage(QStringLiteral("%1x%2").arg(stage.width()).arg(stage.height()));
    }
    return false;
}

// ---- sizes ----------------------------------------------------------------------------------------

QSize TWindowFrame::ConstrainWindowSize(QSize size, Qt::Edges dragged) const
{
    const QSize panels = skin.PanelsExtent(), least = skin.MinimumSize();
    TVideoShape shape = layout.Shape();
    shape.Aspect = shape.Display();
    const bool keepsRatio = layout.Options.UseFrameForPersist && shape.Mode != NoRatio && IsNormal()
        && player.Now.HasPicture && !player.Now.ShowsCover && size.height() > panels.height();
    if (keepsRatio) {
        const int band = layout.GetCaptionBottomSpace(), room = window.screen()->availableGeometry().height();
        const auto takeWidthFor = [&](int height) {
            size.setWidth(shape.WidthFor((height - panels.height()) * 100 / (100 + band)) + panels.width());
        };
        if (dragged == Qt::TopEdge || dragged == Qt::BottomEdge)
            takeWidthFor(size.height());
        size.setWidth(std::max(size.width(), least.width()));
        const int picture = shape.HeightFor(size.width() - panels.width());
        const int height = picture + picture * band / 100 + panels.height();
        const bool wouldLeaveScreen = size.height() <= room && height > room; // with the controls below the stage
        size.setHeight(wouldLeaveScreen ? room : height);
        if (wouldLeaveScreen)
            takeWidthFor(room);
    }
    size = size.expandedTo(least);

    enum { Free, Both, Height, Width };
    const TSkinInfo& info = skin.Layout().Info;
    if ((info.SkinSizeFixed == Both || info.SkinSizeFixed == Width) && info.SkinWidth > 0)
        size.setWidth(info.SkinWidth + panels.width());
    if ((info.SkinSizeFixed == Both || info.SkinSizeFixed == Height) && info.SkinHeight > 0)
        size.setHeight(info.SkinHeight + panels.height());
    return size;
}

void TWindowFrame::Reconstrain() { SetPlace(memory.Place()); }

void TWindowFrame::ResizeForVideo(QSize stageSize, bool keepPosition)
{
    desktop->LeaveDesktopMode();
    stageSize.rheight() += stageSize.height() * layout.GetCaptionBottomSpace() / 100;
    skin.ResizeForVideo(stageSize, keepPosition);
}

void TWindowFrame::FitWindowToVideoAspect()
{
    atNextPicture = [this, before = layout.Shape()] {
        if (const TVideoShape now = layout.Shape(); now.Native == before.Native && now.Aspect == before.Aspect)
            FitWindowToVideoAspect(); // this news was under way already
        else
            ResizeForVideo(now.Chosen(), true);
    };
}

void TWindowFrame::ApplyCaptionBottomSpace(int newPercent)
{
    const QSize stage = layout.StageSize();
    const int oldBand = layout.GetCaptionBottomSpace();
    if (const int oldHeight = layout.Shape().Native.height(); oldHeight > 0) {
        atNextPicture = [this, stage, oldHeight] {
            const double scale = double(stage.height()) / oldHeight;
            ResizeForVideo(stage + QSize(0, RoundToEven((layout.Shape().Native.height() - oldHeight) * scale)), true);
        };
    }
    player.Options<TTransformOptions>().BottomSpace.Set(newPercent);
    if (IsNormal() && !desktop->IsOn() && oldBand != layout.GetCaptionBottomSpace())
        ResizeForVideo({ stage.width(), int(stage.height() / (oldBand / 100.0 + 1)) });
    layout.UpdateVideoLayout();
}

void TWindowFrame::StepWindowSize(bool enlarge, bool force)
{
    const int sign = enlarge ? 1 : -1;
    player.Host->ShowMessage(enlarge ? screenZoomIn : screenZoomOut);
    if (!force && player.Now.HasPicture) {
        layout.AdjustVideoMargins({ -sign, -sign, 2 * sign, 2 * sign }, false);
        return;
    }
    const int wider = 10 * sign;
    const QSize size = window.size() + QSize(wider, RoundToEven(double(wider) * window.height() / window.width()));
    SetPlace({ window.geometry().topLeft(), size.boundedTo(Scaled(window.screen()->virtualSize(), 3, 2)) });
}

// Some window managers no longer call it minimised when it is in the notification area.
bool TWindowFrame::IsOutOfSight() const { return !desktop->IsOn() && (window.isMinimized() || window.isHidden()); }

bool TWindowFrame::IsMinimumSize() const
{
    return IsNormal() && window.isVisible() && window.height() <= skin.MinimumSize().height();
}

void TWindowFrame::ToggleMiniSize()
{
    desktop->LeaveDesktopMode();
    BecomeNormal();
    isShrunkForSound = false;
    const QSize stage = window.size() - skin.PanelsExtent();
    if (!IsMinimumSize()) {
        heightBeforeMini = stage.height();
        SetPlace({ window.pos(), QSize(window.width(), 0) });
        return;
    }
    constexpr int usualHeight = 240;
    // What songs show is mostly square, and as wide as the window it would be as high as the screen.
    const QSize video = isMusic ? skin.IdleWindowSize() : layout.Shape().Display();
    if (heightBeforeMini <= stage.height())
        heightBeforeMini =
            video.isEmpty() ? usualHeight : RoundToEven(double(stage.width()) * video.height() / video.width());
    skin.ResizeForVideo({ stage.width(), std::exchange(heightBeforeMini, 0) });
}

// ---- places ---------------------------------------------------------------------------------------

void TWindowFrame::SetPlace(const QRect& place)
{
    if (!IsNormal())
        return;
    QRect allowed(place.topLeft(), ConstrainWindowSize(place.size()));
    if (const int lowest = window.screen()->availableGeometry().bottom(); place.bottom() <= lowest)
        allowed.moveBottom(std::min(allowed.bottom(), lowest));
    if (!window.isMinimized()) {
        memory.ChangeNormalPlace(allowed);
        window.setGeometry(allowed);
        return;
    }
    memory.SendTo(allowed);
    if (window.isHidden())
        PlaceHidden(window, PlaceToAppearAt(allowed));
}

// Some window managers maximise whatever appears as wide or as high as their work area.
QRect TWindowFrame::PlaceToAppearAt(const QRect& whole) const
{
    const QScreen* monitor = QGuiApplication::screenAt(whole.center());
    const QSize room = RoomBetweenPanels(monitor ? *monitor : *window.screen()).size() - QSize(1, 1);
    return { whole.topLeft(), whole.size().boundedTo(room) };
}

void TWindowFrame::AppearUnmaximised()
{
    const QRect whole = memory.Place(), first = PlaceToAppearAt(whole);
    if (!IsNormal() || first == whole)
        return;
    if (window.isMinimized()) { // in the tray; it is still due there
        SetPlace(whole);
        return;
    }
    sticky->Alone([&] { window.resize(first.size()); });
    Post(this, [this, whole, size = window.size()] {
        if (window.size() == size) // else something has opened or a person has chosen another size meanwhile
            sticky->Alone([&] { SetPlace(whole); });
    });
}

void TWindowFrame::AlignOnWorkArea(Qt::Alignment where)
{
    const QScreen* monitor = QGuiApplication::screenAt(window.geometry().center()); // the toolkit learns it when shown
    const QRect work = (monitor ? monitor : window.screen())->availableGeometry();
    QRect place = CentredIn(window.size(), work);
    if (where & Qt::AlignLeft)
        place.moveLeft(work.left());
    if (where & Qt::AlignRight)
        place.moveRight(work.right());
    if (where & Qt::AlignTop)
        place.moveTop(work.top());
    if (where & Qt::AlignBottom)
        place.moveBottom(work.bottom());
    SetPlace(place);
}

void TWindowFrame::UseUserPlace(int number)
{
    BecomeNormal();
    const auto either = [number](const TOptionList<int>& stored, int current) {
        return stored[number] <= TWindowOptions::AsItIs ? current : int(stored[number]);
    };
    const QRect now = window.geometry();
    SetPlace(IntoWorkArea({ either(options.UserDefPosLeft, now.x()), either(options.UserDefPosTop, now.y()),
        either(options.UserDefPosWidth, now.width()), either(options.UserDefPosHeight, now.height()) }));
}

void TWindowFrame::BeginSizeMove(bool sizes)
{
    SizeMove& mover = skin.Layout().Mover;
    const Qt::Edges edges = mover.Sizable & (Qt::RightEdge | Qt::BottomEdge);
    if (IsNormal() && (!sizes || edges))
        mover.BeginWithKeys(sizes ? edges : Qt::Edges());
}

// ---- items ----------------------------------------------------------------------------------------

// Empty: as it is.
QSize TWindowFrame::StageSizeForItem() const
{
    const TVideoShape shape = layout.Shape();
    switch (options.PlayScreenSize) {
    case TWindowOptions::HalfSize:
        return Scaled(shape.Native, 1, 2);
    case TWindowOptions::SourceSize:
        if (const TVideoTransform* transform = GetVideoTransform(player);
            transform && !transform->Facts().InputSize.isEmpty())
            return transform->Facts().InputSize;
        return shape.Chosen();
    case TWindowOptions::GivenSize:
        return { options.SetScreenWidth, options.SetScreenHeight };
    case TWindowOptions::CurrentSize:
        return {};
    case TWindowOptions::OneAndHalfSize:
        return Scaled(shape.Native, 3, 2);
    case TWindowOptions::DoubleSize:
        return shape.Native * 2;
    default:
        return shape.Chosen();
    }
}

// For what has opened.
void TWindowFrame::FillScreen(TFullScreen kind)
{
    if (LeavesKeys)
        LeaveKeysWhile(window, [this, kind] { EnterFullScreen(kind); });
    else
        EnterFullScreen(kind);
}

void TWindowFrame::ApplyPlayScreenSize()
{
    const TWindowOptions::TPlayScreenSize mode = options.PlayScreenSize;
    const bool fillsScreen = mode >= TWindowOptions::FullScreenFitting && mode <= TWindowOptions::FullScreenCut;
    const auto kind = TFullScreen(fillsScreen ? mode - TWindowOptions::FullScreenFitting : 0);
    const QSize stage = StageSizeForItem();
    if (!IsNormal()) {
        if (!stage.isEmpty()) { // it gets this size when it is normal again
            const QRect before = memory.KeptPlace().value_or(window.normalGeometry());
            memory.SendTo(skin.PlaceForStage(stage, before));
        }
        if (fillsScreen)
            layout.SetFullScreenKind(kind);
        return;
    }
    stage.isEmpty() ? Reconstrain() : ResizeForVideo(stage);
    if (options.StartCenterSize)
        CenterOnWorkArea();
    if (fillsScreen)
        FillScreen(kind);
    else if (mode == TWindowOptions::MaximisedWindow)
        Maximise();
}

// Sound with nothing to look at needs no stage.
void TWindowFrame::ShrinkForSound()
{
    isShrunkForSound = IsNormal() && player.Options<TVisualOptions>().MinMainHeight;
    if (isShrunkForSound)
        ResizeForVideo({ memory.Place().width() - skin.PanelsExtent().width(), 0 });
}

void TWindowFrame::ItemOpened()
{
    atNextPicture = {};
    discShape = layout.Shape().Aspect;
    // Among songs the window stays as a person has left it, whichever of them have covers.
    const bool wasMusic = std::exchange(isMusic, !player.Now.IsFilm);
    if (isMusic && !wasMusic && IsNormal() && player.Visuals) // until now it may have filled the screen, for a film
        player.Visuals->StopUnlessWanted();
    const bool hasNewVisual = isShrunkForSound && player.Visuals && player.Visuals->ComesWithMusic();
    if (isMusic && (!wasMusic || hasNewVisual)) {
        if (!player.Now.HasPicture)
            ShrinkForSound();
        else if (IsMinimumSize() && !skin.IsFolded())
            ToggleMiniSize();
    } else if (player.Now.IsFilm && !desktop->IsOn()) {
        ApplyPlayScreenSize();
        // A transform knows only with its first picture how much it adds for subtitles.
        constexpr int comesWithin = 3000; // ms
        const auto fitAgain = [this, size = window.size(), soon = QDeadlineTimer(comesWithin)] {
            if (player.Now.IsFilm && !soon.hasExpired() && window.size() == size) // and nobody has changed it
                ApplyPlayScreenSize();
            else if (layout.Options.UseFrameForPersist)
                Reconstrain();
        };
        if (!player.Now.IsDisc)
            atNextPicture = fitAgain;
    }
    desktop->ItemHasItsSize();
}

void TWindowFrame::PictureChanged()
{
    const auto resize = std::exchange(atNextPicture, {});
    if (!IsNormal() || desktop->IsOn())
        return;
    if (resize)
        resize();
    else if (player.Now.IsDisc && layout.Shape().Aspect != discShape)
        FollowDisc();
    else if (layout.Options.UseFrameForPersist)
        Reconstrain();
}

// A disc's menu and its films may have different shapes. The window keeps its height, unless a person has chosen its
// size.
void TWindowFrame::FollowDisc()
{
    const TVideoShape shape = layout.Shape();
    discShape = shape.Aspect;
    const QSize chosen = shape.Chosen();
    const int height = layout.StageSize().height() * 100 / (100 + layout.GetCaptionBottomSpace());
    if (options.PlayScreenSize != TWindowOptions::GivenSize && options.PlayScreenSize != TWindowOptions::CurrentSize
        && !chosen.isEmpty() && height > 0)
        ResizeForVideo({ RoundToEven(double(height) * chosen.width() / chosen.height()), height }, true);
    else if (layout.Options.UseFrameForPersist)
        Reconstrain();
}

void TWindowFrame::BecameIdle(bool restoreWindow)
{
    if (isMusic && player.Opening->IsRetrying())
        return; // the next song comes soon
    isMusic = false;
    desktop->LeaveDesktopMode();
    if (restoreWindow)
        BecomeNormal();
    // A mini size that a person has chosen stays. One that came with a song goes with it.
    const bool wasShrunkForSound = skin.Mode() == TSkinMode::Sound && IsMinimumSize() && heightBeforeMini == 0
        && player.Options<TVisualOptions>().MinMainHeight;
    skin.UpdateLayout(restoreWindow || skin.Mode() == TSkinMode::Sound); // a song's window is too low for the idle one
    if (wasShrunkForSound && !skin.IsFolded())
        skin.ResizeForVideo(skin.IdleWindowSize());
    player.Host->ShowTitle({}); // the layout has put its own there
    TrimWorkingSet();
}
