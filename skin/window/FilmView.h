// skin/window/FilmView.h
// The film on the stage of the skin: a window of its own, which covers the stage.
#pragma once

#include <QObject>
#include <QWindow>

#include <memory>

class Screen;
class TSkinPanel;

class TFilmView : public QObject {
public:
    explicit TFilmView(TSkinPanel& stage);
    ~TFilmView() override;

    const std::shared_ptr<Screen>& PictureScreen() const { return screen; }

    void Show(bool on);
    void MoveTo(QWindow* ground); // null: back to the stage
    bool IsShown() const { return film->isVisible(); }

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    TSkinPanel& stage;
    std::unique_ptr<QWindow> film; // holds the picture's window, so that both are hidden together
    std::shared_ptr<Screen> screen;
};
