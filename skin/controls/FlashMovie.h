// A Flash movie as a logo or in a skin: its embedded picture and sound, over and over. It has a small graph of its own
// and paints by itself, so the screen stays the item's. A movie that is drawn or scripted doesn't load.
#pragma once

#include "platform/graph/FilterGraph.h"
#include "skin/layout/Align.h"

#include <QWidget>

class TFlashMovie : public QWidget, public TAligned {
public:
    explicit TFlashMovie(QWidget& parent); // the mouse goes through to the parent
    ~TFlashMovie() override;

    void LoadMovie(const QString& fileOrUrl); // returns at once; the movie runs when it is there
    std::function<void()> OnFailure;

    void Run();
    void Pause();
    void StopMovie();
    State GetState() const { return state; }
    void SetVolume(int hundredthsOfDecibel);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void Build();
    void Take(Result outcome);
    void ReadEvents();
    void ApplyState();

    QString movie;
    std::shared_ptr<FilterGraph> graph; // of this pass
    bool isBuilt = false;
    bool hasShown = false; // a picture, in this pass
    QImage picture;
    State state = State::Stopped;
    int volume = 0;
};
