// What the stage shows in place of a film: music's picture, or a still while nothing plays. Both run in a second graph
// beside the item's, which stays sound alone and ends by itself. Photos are an item; their slide show is steered from
// here too. Everything here runs on the interface thread, and nothing is made before it is needed.
#pragma once

#include "audio/visual/SoundFeed.h"
#include "engine/Listeners.h"
#include "engine/visual/AutoVisualChange.h"

#include <QObject>

#include <functional>
#include <memory>
#include <stop_token>

class FilterGraph;
class QImage;
class TVideoSource;
class TVisualizerManager;
struct TPlayer;

// What the window is like at this moment.
struct TStageFacts {
    bool IsMinimised = false;
    bool IsMinimumSize = false; // only the panels are left
    bool IsFolded = false;      // to a strip that is unfolded again
    bool IsLarge = false;       // full screen, maximised or on the desktop
    bool IsInFront = true;      // or on the desktop
    bool HasOnlyPictureControls = false;
    bool SkinWantsNoVisual = false;
};

class TVisualization : public QObject, TPlayerListener {
public:
    explicit TVisualization(TPlayer& player);
    ~TVisualization() override;

    std::function<TStageFacts()> Stage = [] { return TStageFacts(); };
    void StageChanged() { Rest(); } // what nobody can see isn't drawn

    // Music's picture. It ends with the song, and comes back with the next unless it was folded away. Meanwhile the
    // album's cover isn't seen.
    void StartAudioVisualization(); // for an item that was just opened, where the options ask for it
    void StopUnlessWanted();        // the window isn't as large any more
    void StartVisualization(bool alsoWithNextSongs = true); // for a person; nothing happens without a song
    bool IsRunning() const { return kind == Music; }
    bool ComesWithMusic() const; // it runs, and the options ask for it with every song

    bool IsSlideShow() const { return kind == Slides; }
    bool ShowsPictures() const; // a slide show, or music's album
    void Step(bool forward);    // to another picture, or else another preset

    bool IsPaused() const { return isPaused; }
    void TogglePause();

    // While nothing is open, so that controls can be drawn into it. It ends when something opens.
    void ShowIdlePicture(const QImage& picture);
    bool ShowsIdlePicture() const { return kind == Idle; }

    void StopPictureSource(); // whichever it is, but a slide show

    TVisualizerManager& VisualizerManager();
    const TAutoVisualChange& AutoChange() const { return autoChange; }
    const std::shared_ptr<FilterGraph>& SecondGraph() const { return secondGraph; } // null: there is none

private:
    enum TKind { Nothing, Music, Slides, Idle };

    void ItemOpened() override;
    void Seeks(Time position) override;
    void ItemCloses() override;
    void BecameIdle(bool restoreWindow) override;
    void StatesChanged() override;
    void Heartbeat(bool isSlow) override;

    void OfferSlideShows();
    bool IsWantedAtOpening();
    void StartMusic();
    void BuildSecondGraph();
    void SecondGraphNotify();
    void DropSecondGraph();
    void ShowFacts();
    void GiveTexts();
    void Rest();
    void RestSlides();
    void LeavePhoto();

    TPlayer& player;
    std::shared_ptr<TVisualizerManager> manager;
    TAutoVisualChange autoChange;
    bool isChosen = false; // by a person: the next songs have it too

    TKind kind = Nothing;
    std::shared_ptr<TVideoSource> source;
    std::optional<TSoundFeed> feed; // while the music moves the picture
    bool isPaused = false;
    QString shownPhoto; // by the name that the show knows; the file may have another now
    QString nextPhoto;  // to which it was told to go on, until it shows that one

    std::shared_ptr<FilterGraph> secondGraph;
    std::stop_source secondEnds; // what was begun for that graph stops with it
    bool isWired = false;
    QSize pictureSize, shownSize;
};
