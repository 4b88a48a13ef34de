// The commands that the skin itself knows, by their numbers in core/CommandNames.h: it does them, or shows and hides
// their buttons.
#pragma once

enum TSkinCommand {
    UrlOpenCommand = 366,
    PanelChangeCommand = 569,
    SkinChangeCommand = 4465,
    PopupUserMenuCommand = 4752,
    PlayListSkinChangeCommand = 8561,
    ControlBoxSkinChangeCommand = 12657,

    ScreenMaxSizeCommand = 8263, // full screen
    ScreenFullSizeCommand = 8264,
    ScreenRestoreSizeCommand = 12359,
    PlayPlayPauseCommand = 28769, // the one button that plays, and the one that pauses
    PlayPausePlayCommand = 28770,
    ScreenVisOnCommand = 28750, // the one that opens the stage, and the one that folds it away
    ScreenVisOffCommand = 28751,
};
