// Where the picture stands on the stage; nobody else says it. It follows the stage's size, the window's state, the
// item and the options by itself. Who needs the place listens to TPlayerListener::PictureMoved.
#pragma once

#include "engine/Listeners.h"
#include "skin/window/VideoGeometry.h"

#include <QObject>

#include <optional>

class QWidget;
class TFilmView;
struct TGeometryOptions;
struct TPlayer;

// How the picture takes a full screen.
enum class TFullScreen {
    Fitting,   // all of it is seen
    Stretched, // it loses its ratio
    Cut,       // it keeps its ratio, and loses two edges
};

class TVideoLayout : public QObject, TPlayerListener {
public:
    TVideoLayout(TPlayer& player, TFilmView& film);

    TVideoShape Shape() const;                 // of the idle stage while nothing is shown
    std::optional<QRect> GetVideoRect() const; // in the stage's coordinates; it may reach beyond the stage
    QSize StageSize() const;
    void UpdateVideoLayout();

    TFullScreen FullScreenKind() const { return kind; }
    void SetFullScreenKind(TFullScreen newKind);
    void StopStretching(); // a person has asked for a ratio, or for the usual size

    // Pan and scan. It outlives layouts and items.
    const TPanScan& Margins() const { return margins; }
    void AdjustVideoMargins(const TPanScan& change, bool absolute);

    // The band below the picture that is kept for subtitles, in percent of the picture's height. A transform makes
    // its own margins, so this is only for a picture that has none.
    int GetCaptionBottomSpace() const;

    TGeometryOptions& Options;

private:
    void ItemOpened() override;
    void PictureChanged() override;
    void BecameIdle(bool restoreWindow) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    void SelectAspectPreset();
    TMonitorShape MonitorShape() const;
    bool KeepsRatio(TVideoShape shape) const;
    QRect BaseRect() const;
    void SetVideoRect(const QRect& place);

    TPlayer& player;
    TFilmView& film;
    QWidget& stage;
    TFullScreen kind = TFullScreen::Fitting;
    TPanScan margins;
    QRect videoRect; // with the band for subtitles
    QSize toldStage; // the size that the listeners know
};
