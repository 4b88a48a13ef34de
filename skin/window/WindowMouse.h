// What buttons, wheel and drops do on the main window. Dragging it and its edges is the skin layout's matter.
#pragma once

#include <QObject>

#include <functional>
#include <vector>

class QMouseEvent;
class QWheelEvent;
struct TMouseOptions;
struct TPlayer;

class TWindowMouse : public QObject {
public:
    explicit TWindowMouse(TPlayer& player);

    // Those who draw something into the picture hear first of every press, move, release and double click on the
    // stage, but for a press on an edge that sizes the window. True: a press or a double click does nothing else.
    std::vector<std::function<bool(const QMouseEvent& onStage)>> FirstSay;

    void MouseClicked(Qt::MouseButton button, bool isDouble); // on a panel or the stage, and no control has taken it

    void RunChosen(int slot, QStringView usual); // what a person has chosen for a button or key, else this command

    // The codes are the numbers that the options hold.
    static constexpr int MinimiseAndPause = 8;
    void RunMouseAction(int code);
    void RunWheelAction(int code, bool isDown); // down: towards the person

    bool HidesNext = false; // an item was still opening when a person hid the player

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool TakeOnStage(const QMouseEvent& mouse);
    void Turn(const QWheelEvent& wheel);
    void AcceptDrops();

    TPlayer& player;
    TMouseOptions& options;
    int wheelTurned = 0; // eighths of a degree that make no whole step yet
};
