// The film on the stage of the skin: a window of its own, which covers the stage.
#pragma once

#include <QWindow>

#include <memory>

class Screen;
class TSkinPanel;

class TFilmView {
public:
    explicit TFilmView(TSkinPanel& stage);
    ~TFilmView();

    const std::shared_ptr<Screen>& PictureScreen() const { return screen; }

    void Show(bool on);
    void MoveTo(QWindow* ground); // null: back to the stage
    void FollowStage();           // to its new size, before the picture gets its place there
    bool IsShown() const { return film->isVisible(); }

private:
    TSkinPanel& stage;
    std::unique_ptr<QWindow> film; // holds the picture's window, so that both are hidden together
    std::shared_ptr<Screen> screen;
};
