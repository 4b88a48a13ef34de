// Changes the main window's state, size and place; where the window belongs is remembered by TPlaceMemory. Full screen
// and maximised are states of the window manager, which answers when it likes: nothing here waits for it.
#pragma once

#include "engine/Listeners.h"
#include "skin/window/VideoLayout.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QTimer>

#include <memory>

class DisplayMode;
class QScreen;
class TDesktopMode;
class TPlaceMemory;
class TSkinHost;
class TStayOnTop;
class TStickyWindow;
struct TWindowOptions;

class TWindowFrame : public QObject, TPlayerListener {
public:
    TWindowFrame(TPlayer& player, TFilmView& film);
    ~TWindowFrame() override;

    // States.
    bool IsFullScreen() const;
    bool IsNormal() const;     // neither full screen nor maximised
    bool IsOutOfSight() const; // minimised, or in the notification area
    void EnterFullScreen(TFullScreen kind = TFullScreen::Fitting);
    bool LeavesKeys = false; // to the program in use, where a film that nobody opened fills the screen
    void LeaveFullScreen();  // or the maximised state, when that is all there is
    void Maximise();
    void Minimise();
    void BecomeNormal();
    void ActivateByClick(); // back from wherever it is, to the front, with the keys

    enum TWindowButton { SystemMenuButton = 1, MinimiseButton, FullScreenButton, CloseButton };
    void ExecuteWindowButton(int kind);

    // Sizes. The stage is what the panels leave of the window.
    void ResizeForVideo(QSize stageSize, bool keepPosition = false);
    void FitWindowToVideoAspect(); // after margins have changed: the stage gets the size of the picture that comes
    void ApplyCaptionBottomSpace(int newPercent);  // stores it; the picture keeps its size
    void StepWindowSize(bool enlarge, bool force); // of the picture while one is shown, unless forced
    void Reconstrain();                            // after the ratio that it keeps has changed
    bool IsMinimumSize() const;                    // only the panels are left
    void ToggleMiniSize();

    // What a proposed size becomes. The height follows the width, unless only the top or bottom edge is dragged.
    QSize ConstrainWindowSize(QSize size, Qt::Edges dragged = {}) const;

    // Places, in the work area of the window's monitor. They do nothing unless the window is normal.
    void SetPlace(const QRect& place);
    void AlignOnWorkArea(Qt::Alignment where);
    void CenterOnWorkArea() { AlignOnWorkArea(Qt::AlignCenter); }
    void AppearUnmaximised();       // before it is shown, however large it is
    void UseUserPlace(int number);  // 0 to 4; makes it normal
    void BeginSizeMove(bool sizes); // by the arrow keys or the mouse, until Enter or a click

    TDesktopMode& Desktop() { return *desktop; }
    TStayOnTop& OnTop() { return *onTop; }

private:
    void ItemOpened() override;
    void PictureChanged() override;
    void BecameIdle(bool restoreWindow) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    void JoinSkin();
    void FillScreen(TFullScreen kind);
    void SetState(Qt::WindowStates state);
    void StateChanged();
    void ApplyDisplayMode();
    void GoTo(const QRect& normalPlace);
    QRect PlaceToAppearAt(const QRect& whole) const;
    QScreen& FullScreenMonitor() const;
    void FillMonitor(QScreen& monitor);
    void ApplyPlayScreenSize();
    QSize StageSizeForItem() const;
    void ShrinkForSound();
    void FollowDisc();

    TPlayer& player;
    QWidget& window;
    TSkinHost& skin;
    TPlaceMemory& memory;
    TVideoLayout& layout;
    TWindowOptions& options;
    TStickyWindow* sticky; // the window's child
    std::unique_ptr<TDesktopMode> desktop;
    std::unique_ptr<TStayOnTop> onTop;
    std::unique_ptr<DisplayMode> displayMode; // while full screen has another one

    QTimer settling;                 // the window manager follows into the normal state
    QDeadlineTimer entersUntil;      // full screen; a window manager first reports what came before it
    QPointer<QScreen> filledMonitor; // by the last full screen, wherever that was moved
    struct TMonitor {
        QString Name; // of its socket. It may come back with another size, or in another socket
        QRect Place;
    } lostMonitor;                       // that one, after it went away
    std::function<void()> atNextPicture; // whose size a transform is about to change
    bool isMusic = false;                // what was opened last
    int heightBeforeMini = 0;            // of the stage
    bool isShrunkForSound = false;       // and no person has changed that
    QSize discShape;                     // of the picture that the window was sized for
};
