// The song that follows in the list, opened some seconds before its turn. Until then its graph stands still, without a
// device and a screen, and nobody hears of it. When the one that plays runs out, its samples follow at once. What comes
// in between drops it, and it opens like any other item.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"

#include <memory>
#include <stop_token>

class SoundRenderer;
struct TOpenJob;

class TNextSong : TPlayerListener {
public:
    // Makes the job that opens an entry. It ends with the token.
    using TMakeJob = std::function<std::shared_ptr<TOpenJob>(TOpenRequest request, std::stop_token stop)>;

    TNextSong(TPlayer& player, TMakeJob make);
    ~TNextSong() override { Drop(); }

    void LookAhead(); // with every heartbeat, and when the sound of what plays is ending
    bool GoesRound(); // the same moment: what plays is repeated, and after a seek its start follows its end at once
    void Drop();

    // For an entry whose turn has come. Null: it isn't the one, or it is still bound to what plays.
    struct TOpened {
        std::shared_ptr<TOpenJob> Job; // it may be under way
        std::stop_source Ends;
    };
    TOpened Take(const TOpenRequest& request);

private:
    void Seeks(Time) override;
    QString Following() const;                                  // empty: that isn't certain, or still far off
    unsigned OptionsRevision() const;                           // of all that may change how an item is opened
    std::vector<std::shared_ptr<SoundRenderer>> Ending() const; // one for each device; empty: nothing may follow yet
    bool BeginsAtItsStart() const;
    void Run(void (TNextSong::*then)());
    void ChooseRenderers();
    void BecomeReady();
    void Join();

    TPlayer& player;
    const TMakeJob makeJob;

    QString entry;                 // empty: none
    std::shared_ptr<TOpenJob> job; // null: the entry opens in its turn
    std::stop_source ends;
    unsigned options = 0; // with which it was opened
    bool isReady = false, isJoined = false;
};
