// skin/window/FilmView.h
// The film on the stage of the skin: as large as its shape allows, in the middle. Messages stand over it for a moment.
#pragma once

#include "skin/controls/OutlineText.h"

#include <QElapsedTimer>
#include <QObject>
#include <QWindow>

#include <memory>

class Screen;
class TSkinPanel;
struct TNowPlaying;

class TFilmView : public QObject {
public:
    explicit TFilmView(TSkinPanel& stage);
    ~TFilmView() override;

    const std::shared_ptr<Screen>& PictureScreen() const { return screen; }

    void ShowFilm(const TNowPlaying& now); // or hide it, when it has no picture
    void HideFilm();
    bool IsShown() const { return film->isVisible(); }

    void ShowMessage(const QString& text);
    void HideOldMessage(); // the heartbeat asks

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void Place();

    TSkinPanel& stage;
    std::unique_ptr<QWindow> film; // holds the picture's window, so that both are hidden together
    std::shared_ptr<Screen> screen;
    QSize shape; // of the picture
    TOutlineText message;
    QElapsedTimer sinceMessage;
};
