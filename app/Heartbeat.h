// Keeps the window in step with what plays. All regular duties of the interface stand here, in their order.
#pragma once

#include "app/desktop/ScreenSaver.h"
#include "platform/window/ManagedPlace.h"

#include <QObject>
#include <QPoint>
#include <QTimer>

#include <functional>

class FilterGraph;
class QWidget;
class TFilmView;
struct TPlayer;
struct TWindowOptions;

class THeartbeat : public QObject {
public:
    THeartbeat(TPlayer& player, QWidget& window, TFilmView& film, TWindowOptions& options);
    ~THeartbeat() override;

    void Start();
    void Stop();        // before the window's parts end
    void TakeOptions(); // after they were read again

    std::function<void()> SwitchesOff; // the machine, at the time that a person has set

private:
    bool eventFilter(QObject* watched, QEvent* event) override; // all of the program's
    void Tick();
    void ChoosePace();
    void HideRestingMouse();
    void KeepScreenLit();
    void TellOfMissingSound();
    void CheckOffTimer();
    void ShowMouse(bool on);

    TPlayer& player;
    QWidget& window;
    TFilmView& film;
    TWindowOptions& options;
    TScreenSaver screenSaver;
    std::weak_ptr<FilterGraph> toldOfSound; // the item for which it was said that nothing is heard
    ManagedPlace place { window };
    QTimer timer;
    int tick = 0;
    qint64 lastLook = 0; // at the off timer, in seconds since 1970
    bool isResting = false;
    QElapsedTimer sinceNews;

    QPoint mouse;
    QElapsedTimer sinceMouseMoved;
    bool isMouseHidden = false;
};
