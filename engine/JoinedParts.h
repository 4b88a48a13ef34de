// What the player does while several files play as one film.
#pragma once

#include "engine/Player.h"

QString PlayingFile(const TPlayer& player); // of films that play as one, the one that is on the screen

class TJoinedParts : TPlayerListener {
public:
    explicit TJoinedParts(TPlayer& player);

    // Asks whether a series is to be joined, and answers later. Tests put something else here; empty: nobody agrees.
    // `stop`: the film isn't wanted any more, and neither is the answer.
    using TPrompt = std::function<void(std::stop_token stop, std::function<void(bool accepted)> then)>;
    static inline TPrompt Prompt;

    static bool PromptSeamless(std::stop_token stop); // for a worker, which waits for that answer

    // The entry of the open item gets its title. Parts that a person has asked for are entered behind it: those that
    // couldn't be joined play in turn.
    static void NoteInList(TPlayer& player, const TOpenRequest& request);

private:
    void ItemOpened() override { playing = 0; }
    void ItemCloses() override;
    void Heartbeat(bool isSlow) override;
    bool SkipToNextPart(size_t part, Time position);
    void SeamlessNextFile();

    TPlayer& player;
    size_t playing = 0;
};
