// Lines that a person has edited stay with their film until they are saved or dropped, also when the player ends. The
// question what is to become of them comes once, when the film has gone, and nothing waits for the answer but a
// person's wish to end the player.
#pragma once

#include "engine/Listeners.h"
#include "subtitles/SubtitleSet.h"
#include "widgets/MessageForm.h"

#include <QPointer>
#include <QWidget>

struct TPlayer;

class TEditedTracks : TPlayerListener {
public:
    explicit TEditedTracks(TPlayer& player);

    // Before a person ends the player. True: there is a question, and the window closes by itself once the answer is
    // carried out, unless they think better of it.
    bool AsksBeforeEnd();

private:
    struct TEdited {
        std::shared_ptr<TSubtitleTrack> Track;
        QString Film;
        QString Id; // of both
        bool IsShown = true;
        int Shift = 0; // ms, that was in force when it showed
        int Asked = 0; // the state of its lines about which a person was asked
        int Saved = 0; // the one that is in a file which lacks some of it
        int Kept = 0;  // and the one that is kept on the disk
        int Seen = 0, BeatsSince = 0, BeatsUnkept = 0;
        bool IsOutdated = false; // another program has changed the file since
    };
    struct TKeeper;

    void SubtitlesChanged() override;
    void SubtitlesLoaded(const QString& name) override;
    void ItemOpened() override;
    void BecameIdle(bool) override { asksSoon = true; }
    void Heartbeat(bool isSlow) override;

    void Keep(TEdited& edited);
    void Forget(const TEdited& edited);
    void InOrder(const QString& id, std::function<void()> work);
    void BringBack(const QString& id, const QString& film);
    void PutBack(const TEdited& edited, bool isWanted = false);
    void Offer(const TEdited& edited);
    void Ask(bool isEnd = false);
    void Answer(const TSubtitleDocuments& tracks, TMessageButton answer);
    void Drop(const std::shared_ptr<TSubtitleTrack>& track);
    TEdited* Find(const std::shared_ptr<TSubtitleTrack>& track);

    TPlayer& player;
    std::vector<TEdited> all;
    bool hasReported = false;              // that they can't be kept
    QPointer<QWidget> question;            // the last one, while it stands there
    bool endsThen = false;                 // the player, with its answer
    std::weak_ptr<size_t> savedForEnd;     // so many, while they are being written or a person looks for a name
    bool asksSoon = false;                 // unless the player ends with its film
    const std::shared_ptr<TKeeper> keeper; // its jobs may outlive this
};
