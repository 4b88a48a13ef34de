// Names on their way into the playlist. Workers look them up and end in any order; the playlist gets them in the order
// in which they were given, as when a file manager starts the player once for each chosen file.
#pragma once

#include "engine/Player.h"

#include <memory>

class TErrand;

class TOpenQueue {
public:
    explicit TOpenQueue(TPlayer& player)
        : player(player)
    {
    }

    // Names may be patterns. Opening waits for nothing that came before, so a file system that hangs can be left
    // behind.
    void Open(TListRequest request);
    void Add(const QStringList& names, bool alone = false); // alone: without the rest of their series
    bool IsLookingUp() const { return opened < asked; }     // what opens next

private:
    class TTurn;

    TPlayer& player;
    std::shared_ptr<TTurn> last;
    std::weak_ptr<TErrand> opening;
    int asked = 0, opened = 0; // numbers of the latest opens
    const std::shared_ptr<bool> alive = std::make_shared<bool>();
};
