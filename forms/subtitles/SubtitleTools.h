// The windows that work on subtitles, and the search that runs by itself. Each window is made when it is asked for, and
// there is one of each kind.
#pragma once

#include "forms/subtitles/EditedTracks.h"
#include "subtitles/LineHistory.h"

#include <memory>

class TCaptionExplorerForm;
class TCaptionFindThread;
struct TPlayer;

class TSubtitleTools : TPlayerListener {
public:
    explicit TSubtitleTools(TPlayer& player);
    ~TSubtitleTools() override;

    void ToggleExplorer();
    TCaptionExplorerForm* Explorer() const; // null: it isn't open
    bool ShiftSelection(int ms);            // false, and nothing done: the explorer has fewer than two rows selected

    void ToggleDirectInput();
    bool HasDirectInput() const;

    void ShowSyncDialog();
    void ShowFrameRateDialog();
    void ShowSearch();

    // Before a person ends the player: true, and the window closes by itself when they have said what is to become of
    // edited lines.
    bool AsksBeforeEnd() { return edited.AsksBeforeEnd(); }

    TLineHistory History; // also of tracks that aren't shown, or whose explorer was closed

private:
    void ItemCloses() override;
    bool SearchOnline();

    TPlayer& player;
    std::unique_ptr<TCaptionFindThread> finder;
    TEditedTracks edited { player };
};
