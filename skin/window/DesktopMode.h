// The film as a part of the wallpaper: the main window hides, and the picture stays where the stage was, beneath all
// ordinary windows. Keys and the menu work there as they do in the window.
#pragma once

#include <QTimer>

#include <functional>
#include <memory>

class QWidget;
class TFilmView;
struct TPlayer;

class TDesktopMode : public QObject {
public:
    TDesktopMode(TPlayer& player, TFilmView& film);
    ~TDesktopMode() override;

    bool IsOn() const { return isOn; }
    void EnterDesktopMode(); // nothing without a picture
    void LeaveDesktopMode(); // whoever shows the main window leaves it too

    void EnterWithNextFilm() { isDue = true; }
    void ItemHasItsSize(); // after each opening

    std::function<void()> Changed;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void TakeFilmBack();

    TPlayer& player;
    TFilmView& film;
    std::unique_ptr<QWidget> ground; // made when it is first needed
    QTimer raising;
    bool isOn = false;
    bool isDue = false;
};
