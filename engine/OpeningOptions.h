#pragma once

#include "core/settings/Unlisted.h"

struct TOpeningOptions : TOptionGroup {
    // What comes with a file that is opened alone: nothing, its series, or its folder.
    enum TCompanions { OnlyFile, Series, WholeFolder };
    TOption<TCompanions> OpenWithFileMode { *this, "OpenWithFileMode", Series };
    TOption<QString> InitFolder { *this, "InitFolder", {} }; // where the open dialog starts

    // An item that doesn't play: the next one does, two seconds later, without a report.
    TOption<bool> AutoPlayNextFile { *this, "AutoPlayNextFile", false };
    TOption<bool> UseAutoPlayAudio { *this, "UseAutoPlayAudio", true }; // but only among sound files

    TOption<bool> CheckPlayListDuplicate { *this, "CheckPlayListDuplicate", true };
    TOption<bool> FindPrevNextFile { *this, "FindPrevNextFile", true };
    TOption<bool> AutoGetPlayListTitle { *this, "AutoGetPlayListTitle", false };

    TOption<bool> CannotGetTitleInfo { *this, "CannotGetTitleInfo", false }; // titles don't come from tags
    TOption<QString> AdvTitleFormat { *this, "AdvTitleFormat", {} };         // engine/TitleFormat.h
    TOption<bool> TitleShowPlaylistIndex { *this, "TitleShowPlaylistIndex", true };

    // Which sound track plays.
    TOption<bool> AudioStreamUsingLang { *this, "AudioStreamUsingLang", false };
    TOption<QString> AudioStreamLang { *this, "AudioStreamLang", {} }; // "KOR,ENG", best first
    TOption<bool> AudioStreamUsingIndex { *this, "AudioStreamUsingIndex", false };
    TOption<int> AudioStreamIndex { *this, "AudioStreamIndex", 1 }; // the first is 1
    TRemembered<QString> AudioChosenLang { *this, "AudioChosenLang", {} };

    TOption<bool> RestoreNormal { *this, "RestoreNormal", true }; // when nothing plays any more, the window goes back
};

// Holds for every set of options, and is stored beside them.
struct TPresetOptions : TOptionGroup {
    static constexpr auto Home = &TSettingsStore::OpenIdentity;

    TOption<bool> RestoreAutoConfig { *this, "RestoreAutoConfig", false }; // options chosen for an item end with it
};

// What opens an item, by its extension or a part of its address: ".RM RTSP://". The first list that fits goes first.
struct TEngineOptions : TOptionGroup {
    TOption<QString> DirectShowBaseString { *this, "DirectShowBaseString_",
        ".AVI .MPG MMS:// MMST:// .RMVB .RM .RAM .MP3 .AAC .MOV .MP4" }; // the usual filters, which take all others too
    TOption<QString> RealMediaBaseString { *this, "RealMediaBaseString",
        ".RA .RM .RMJ .RMS .RAM .RMM .RMVB RTP:// RTSP://" };
    TOption<QString> WinampBaseString { *this, "WinampBaseString", "CDA:// LINEIN:// .NSV .NSA .AAC" }; // plug-ins
    TOption<bool> ShoucastToWinamp { *this, "ShoucastToWinamp", false };                                // stations too
    TOption<QString> QuickTimeString { *this, "QuickTimeString", ".MOV .QT .MQV" };
    TOption<QString> MPlayerString { *this, "MPlayerString", ".NRG DVD://" };
};
