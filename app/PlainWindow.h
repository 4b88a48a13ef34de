// app/PlainWindow.h
// A window with nothing but the film in it. Space pauses, Enter fills the screen, Esc leaves it or closes, the
// arrows move in the film and change the volume, and a file that is dropped plays.
#pragma once

#include "platform/filters/MachineFilters.h"
#include "platform/gpu/Screen.h"

#include <QWidget>

class QLabel;

class PlainWindow : public QWidget {
public:
    PlainWindow();
    ~PlainWindow() override;
    void Open(const QString& fileName); // returns at once

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void Adopt(std::shared_ptr<FilterGraph> opened, const QString& fileName, Result result);
    void Close();
    void HandleEvents();
    void PlacePicture();
    void Say(const QString& sentence);
    void Seek(Time by, bool isHeld);
    void ChangeVolume(int hundredthsOfDecibel);
    void ToggleFullScreen();

    std::shared_ptr<Screen> screen;
    std::shared_ptr<FilterGraph> graph;   // what plays
    std::shared_ptr<FilterGraph> opening; // what may play next
    QLabel* sentence;
    int volume = 0;
    bool isSeeking = false; // a key is held
};
