// skin/CommandTable.h
// The commands that the player can do, a row each. A command without a row is shown as not available.
#pragma once

#include "skin/SkinHost.h"

#include <unordered_map>

class TCommandTable {
public:
    struct TRow {
        std::function<void()> Run;
        std::function<bool()> IsOn;        // none: never
        std::function<bool()> IsAvailable; // none: always
    };

    // table.Add("PlayStopCmd", { [&] { playback.Stop(); } });
    void Add(QStringView name, TRow row);

    void Run(int command) const;
    TCommandState Query(int command) const;

private:
    std::unordered_map<int, TRow> rows;
};
