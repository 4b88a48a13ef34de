#include "app/Heartbeat.h"

#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/Player.h"
#include "engine/visual/Visualization.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/SoundRenderer.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/FilmView.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowOptions.h"
#include "subtitles/CaptionOptions.h"

#include <QApplication>
#include <QDateTime>
#include <QMouseEvent>
#include <QTime>

constexpr int beat = 100;           // ms
constexpr int slowBeats = 5;        // duties that may wait run with every fifth
constexpr int mouseRestsFor = 2000; // ms
constexpr int newsLast = 3000;      // ms; messages and the mouse have vanished by then

THeartbeat::THeartbeat(TPlayer& player, QWidget& window, TFilmView& film, TWindowOptions& options)
    : player(player)
    , window(window)
    , film(film)
    , options(options)
{
    timer.setTimerType(Qt::PreciseTimer);
    connect(&timer, &QTimer::timeout, this, &THeartbeat::Tick);
}

THeartbeat::~THeartbeat() { Stop(); }

void THeartbeat::Start()
{
    TakeOptions();
    sinceNews.start();
    sinceMouseMoved.start();
    lastLook = QDateTime::currentSecsSinceEpoch();
    qApp->installEventFilter(this);
    timer.start(beat);
}

void THeartbeat::Stop()
{
    qApp->removeEventFilter(this);
    timer.stop();
    screenSaver.Prevent(false);
    screenSaver.PreventSleep(false);
    ShowMouse(true);
}

void THeartbeat::TakeOptions()
{
    if (options.UseOffTimer && !options.UseOffTimer.IsHeld()) // yesterday's
        options.UseOffTimer.Set(false);
}

void THeartbeat::Tick()
{
    const bool isSlow = tick++ % slowBeats == 0;
    player.Playback->CheckPosition();
    place.Check();
    player.Skin->FollowScale();
    player.Skin->Heartbeat();
    HideRestingMouse();
    if (isSlow) {
        player.Playback->CheckBuffering();
        player.Playback->CheckDownload();
        player.Playback->CheckSkippedEnd(); // another item may be open after it
        KeepScreenLit();
        TellOfMissingSound();
    }
    player.Listeners.Tell(&TPlayerListener::Heartbeat, isSlow);
    CheckOffTimer();
    ChoosePace();
}

// What people, workers and other programs do comes as an event. While nothing plays, only that changes what is shown,
// and the clock, with every second.
void THeartbeat::ChoosePace()
{
    constexpr int oneSecond = 1000, behindIt = 10; // ms
    const TNowPlaying& now = player.Now;
    const bool isAnimated = !now.HasPicture && player.Skin->Layout().HasAnimation(); // the skin draws it with each beat
    isResting = !now.IsRunning && !now.IsOpening && !now.Downloaded && !isAnimated && sinceNews.hasExpired(newsLast);
    if (isResting)
        tick = 0;
    const int wait = isResting ? oneSecond + behindIt - QTime::currentTime().msec() : beat;
    if (timer.interval() != wait)
        timer.start(wait);
}

bool THeartbeat::eventFilter(QObject*, QEvent* event)
{
    constexpr int soon = 20; // ms
    const bool isFromOutside = event->spontaneous() && event->type() != QEvent::Paint;
    if (isFromOutside || event->type() == QEvent::MetaCall || event->type() == QEvent::SockAct) {
        sinceNews.start();
        if (std::exchange(isResting, false))
            timer.start(soon);
    }
    if (isFromOutside && event->type() == QEvent::MouseMove) {
        const QPoint now = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        if (std::exchange(mouse, now) != now) {
            sinceMouseMoved.start();
            ShowMouse(true);
        }
    }
    return false;
}

// Over the film, and only there.
void THeartbeat::HideRestingMouse()
{
    const bool isOverFilm =
        film.IsShown() && player.Skin->MainPanel().underMouse() && !QApplication::activePopupWidget();
    if (!isOverFilm || !options.HideMouse) {
        sinceMouseMoved.start();
        ShowMouse(true);
    } else if (sinceMouseMoved.hasExpired(mouseRestsFor)) {
        ShowMouse(false);
    }
}

// The stage's own cursor belongs to the skin, which changes it at the window's edges.
void THeartbeat::ShowMouse(bool on)
{
    if (std::exchange(isMouseHidden, !on) == !on)
        return;
    if (on)
        QGuiApplication::restoreOverrideCursor();
    else
        QGuiApplication::setOverrideCursor(Qt::BlankCursor);
}

// For what moves: nobody watches an album's cover, but somebody may sing from the lyrics on it.
void THeartbeat::KeepScreenLit()
{
    const TNowPlaying& now = player.Now;
    const bool showsLyrics =
        now.ShowsCover && player.Options<TCaptionOptions>().Visible && player.Subtitles->HasSubtitles();
    const bool isWatched = now.IsFilm || showsLyrics || player.Visuals->IsRunning();
    const bool isSeen = !player.Frame->IsOutOfSight() && !player.Frame->IsMinimumSize();
    const bool staysLit = options.PreventScrSave && now.IsRunning && isWatched && isSeen;
    screenSaver.Prevent(staysLit);
    screenSaver.PreventSleep(now.IsRunning && !staysLit);
}

// Once for each item, and never in the place of another message. Who doesn't want to be told what starts doesn't want
// to be told this.
void THeartbeat::TellOfMissingSound()
{
    static constexpr TMessage noSoundDevice { "NoSoundDeviceMsg", "소리 장치가 없어 소리가 나지 않습니다." };
    const auto& graph = player.Playback->Graph();
    const bool isWanted = player.Options<TMessageOptions>().ShowStartMsg && player.Playback->Options.VolumeLevel > 0;
    if (!graph || graph == toldOfSound.lock() || !isWanted || !player.Messages->Text().isEmpty())
        return;
    if (std::ranges::any_of(ListFiltersByInterface<ISoundTarget>(*graph), &ISoundTarget::LacksDevice)) {
        toldOfSound = graph;
        player.Host->ShowMessage(noSoundDevice);
    }
}

// A machine that has slept at that time stays on, also the next day.
void THeartbeat::CheckOffTimer()
{
    constexpr int isMeantFor = 60, day = 86400; // seconds
    const qint64 now = QDateTime::currentSecsSinceEpoch(), passed = now - std::exchange(lastLook, now);
    if (!options.UseOffTimer)
        return;
    const int since = (QTime(0, 0).secsTo(QTime::currentTime()) - options.ShutdownTimerVal + day) % day;
    const bool isDue = since <= isMeantFor;
    if (!isDue && passed <= since)
        return;
    options.UseOffTimer.Set(false);
    if (isDue)
        SwitchesOff();
}
