// The ways in which commands reach the player.
#pragma once

#include "core/settings/Unlisted.h"

struct TCommandOptions : TOptionGroup {
    TOption<bool> AdvancedMenu { *this, "AdvancedMenu", true }; // all of it is shown
    TOption<bool> AdvancedDragDrop { *this, "AdvancedDragDrop", false };
    TOption<bool> UseIdleOSC { *this, "UseIdleOSC", false }; // the controls in the picture, also while nothing plays

    TOption<bool> UseMultimediaKeyBoard { *this, "UseMultimediaKeyBoard", true };
    TOption<bool> UseMultimediaKeyVolume { *this, "UseMultimediaKeyVolume", false };
    TOption<bool> UseGlobalHotkey { *this, "UseGlobalHotkey", false };

    // The set of keys, as sections of "VTLKey.ini". A person's own is named "*Name".
    TOption<QString> CurrentKeyName { *this, "CurrentKeyName", {} };
    bool HasUsualKeys() const { return QString(CurrentKeyName).isEmpty() || QString(CurrentKeyName) == u"VTLKey"; }
    QString KeySection() const { return HasUsualKeys() ? "VTLKey" : QString(CurrentKeyName); }
    QString RemoteKeySection() const { return (HasUsualKeys() ? "" : KeySection().sliced(1)) + "VTLRemoteKey"; }

    // Remote controls.
    TOption<bool> UseWinLIRC { *this, "UseWinLIRC", false };
    TOption<QString> WinLIRCUrl { *this, "WinLIRCUrl", "localhost:8765" };
    TOption<bool> UseuICE { *this, "UseuICE", false };
    TOption<QString> UICEUrl { *this, "uICEUrl", "localhost:1234" };

    // What followed an item before a command changed it for a while; -1: nothing to go back to.
    TRemembered<int> OldNextMode[2] { { *this, "__oldnextmode0", -1 }, { *this, "__oldnextmode1", -1 } };

    // Plug-ins. The folders go through ExpandAppRelativePath.
    TOption<QString> WinampInPlugInPath { *this, "WinampInPlugInPath", "Plugins" };
    TOption<QString> WinampGPPlugInPath { *this, "WinampGPPlugInPath", "Plugins" };
};
