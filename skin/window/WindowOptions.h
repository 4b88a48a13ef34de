// What a person has chosen about the main window itself.
#pragma once

#include "core/settings/Unlisted.h"

struct TWindowOptions : TOptionGroup {
    // The place at the start.
    enum TStartState { AsLast, FullScreen, Minimised, FirstUserPlace };
    TOption<TStartState> StartWindowState { *this, "StartWindowState", AsLast };
    TOption<bool> RestorePos { *this, "RestorePos", true };
    TOption<bool> RestoreSize { *this, "RestoreSize", false };
    TOption<bool> RestoreFullState { *this, "RestoreFullState", false }; // maximised or full screen, with the size

    // Five places of a person's own. What is at this mark or below stays as the window has it.
    static constexpr int AsItIs = -100;
    TOptionList<int> UserDefPosLeft { *this, "UserDefPosLeft", 0, 4, AsItIs };
    TOptionList<int> UserDefPosTop { *this, "UserDefPosTop", 0, 4, AsItIs };
    TOptionList<int> UserDefPosWidth { *this, "UserDefPosWidth", 0, 4, AsItIs };
    TOptionList<int> UserDefPosHeight { *this, "UserDefPosHeight", 0, 4, AsItIs };

    // What a start does that names nothing, and which other windows it opens.
    enum TInitOperation {
        Nothing,
        AskWithLastFile,
        GoOn,
        AskInFolder,
        GoOnWithSound,
        BrowseAtLastFile,
        BrowseInFolder
    };
    TOption<TInitOperation> InitOperation { *this, "InitOperation_1", Nothing };
    TRemembered<bool> ViewPlayList { *this, "ViewPlayList", false };
    TRemembered<bool> ViewControlBox { *this, "ViewControlBox", false };

    // When a film opens.
    enum TPlayScreenSize {
        HalfSize,
        SourceSize, // as it is stored
        FilmSize,   // with the shape of its pixels
        GivenSize,
        CurrentSize,
        OneAndHalfSize,
        DoubleSize,
        FullScreenFitting, // the next two fill the screen by stretching or cutting the picture
        FullScreenStretched,
        FullScreenCut,
        MaximisedWindow
    };
    TOption<TPlayScreenSize> PlayScreenSize { *this, "PlayScreenSize", FilmSize, HalfSize, MaximisedWindow };
    TOption<int> SetScreenWidth { *this, "SetScreenWidth", 640 };
    TOption<int> SetScreenHeight { *this, "SetScreenHeight", 480 };
    TOption<bool> StartCenterSize { *this, "StartCenterSize", false };

    // Above other windows.
    enum TTopMost { Always, WhilePlaying, Never };
    TOption<TTopMost> TopMost { *this, "TopMost", WhilePlaying };
    TOption<TTopMost> TopMostAudio { *this, "TopMostAudio", Always }; // while sound plays

    TOption<bool> MinToTray { *this, "MinToTray", true };
    TOption<bool> ForceUseTrayIcon { *this, "ForceUseTrayIcon", false }; // the icon is always there
    TOption<bool> RestoreTrayVideo { *this, "RestoreTrayVideo", true };  // a film brings the window back

    TOption<int> MWAlphaValue { *this, "MWAlphaValue", 255, 20, 255 }; // how solid the window is

    // Dialogs.
    TOption<int> FormScaleValue { *this, "FormScaleValue", 100 }; // percent
    TOption<bool> FormDefFontColorUse { *this, "FormDefFontColorUse", false };
    TOption<int> FormDefFontColorVal { *this, "FormDefFontColorVal", int(0xFF000008) }; // as the desktop has it

    TOption<bool> HideMouse { *this, "HideMouse", true };
    TOption<bool> PreventScrSave { *this, "PreventScrSave", true };

    // The machine goes down at this second of the day, once, and only in the run in which that was chosen.
    TOption<bool> UseOffTimer { *this, "UseOffTimer", false };
    TOption<int> ShutdownTimerVal { *this, "ShutdownTimerVal", 81000 };
};
