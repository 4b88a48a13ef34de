// The window's side of music's picture: it says what the stage is like, opens it for a visualisation, and brings the
// sound to the skin's own bars.
#pragma once

#include "engine/visual/Visualization.h"

#include <QImage>

class TVisualStage : public QObject, TPlayerListener {
public:
    explicit TVisualStage(TPlayer& player);

private:
    void Heartbeat(bool isSlow) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    TStageFacts Facts() const;
    void FollowIdlePicture();

    TPlayer& player;
    TVisualization visuals;
    QImage idlePicture; // that was given last
};

// Starts it if it doesn't run, and unfolds the window; else folds or unfolds that. In the place of a cover it comes and
// goes, and a folded window shows the cover first.
void ToggleVisualization(TPlayer& player);
