// app/WindowOptions.h
// What a person has chosen about the main window itself.
#pragma once

#include "core/Option.h"

struct TWindowOptions : TOptionGroup {
    // The place at the start.
    enum TStartState { AsLast, FullScreen, Minimised, FirstUserPlace };
    TOption<TStartState> StartWindowState { *this, "StartWindowState", AsLast };
    TOption<bool> RestorePos { *this, "RestorePos", true };
    TOption<bool> RestoreSize { *this, "RestoreSize", false };
    TOption<bool> RestoreFullState { *this, "RestoreFullState", false }; // maximised or full screen, with the size

    // When a film opens.
    enum TPlayScreenSize {
        HalfSize,
        SourceSize, // as it is stored
        FilmSize,   // with the shape of its pixels, like the other sizes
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

    TOption<int> MWAlphaValue { *this, "MWAlphaValue", 255, 20, 255 }; // how solid the window is

    TOption<bool> HideMouse { *this, "HideMouse", true };
    TOption<bool> PreventScrSave { *this, "PreventScrSave", true };

    // The machine goes down at this second of the day, once.
    TOption<bool> UseOffTimer { *this, "UseOffTimer", false };
    TOption<int> ShutdownTimerVal { *this, "ShutdownTimerVal", 81000 };
};
