// Enlarges a film whose shape isn't the monitor's, so that a chosen share of the empty bands goes, and moves it up to
// make room for subtitles. It follows the item, the window and its options by itself.
#pragma once

#include "engine/Listeners.h"
#include "skin/window/VideoGeometry.h"

#include <QObject>

#include <optional>

struct TGeometryOptions;
struct TPlayer;

// Nothing: the margins stay as they are.
std::optional<TPanScan> CalcScreenFitMargins(
    const TGeometryOptions& options, QSize video, QSize monitor, bool hasSubtitles);

class TAutoPanScan : QObject, TPlayerListener {
public:
    explicit TAutoPanScan(TPlayer& player);

private:
    void ItemOpened() override { Apply(); }
    void PictureChanged() override { Apply(); }
    void PictureMoved(QRect picture, QSize stage) override;
    void SubtitlesLoaded(const QString&) override { ApplySoon(); }

    bool HasSubtitlesForPanScan() const;
    void ApplySoon();
    void Apply();

    TPlayer& player;
    TGeometryOptions& options;
    QSize lastStage;
};
