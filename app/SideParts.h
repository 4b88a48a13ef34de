// The parts that the main window owns and never speaks to. Each names itself in `TPlayer` for as long as it lives, and
// makes its windows and workers when they are first needed. They start in this order, after all other parts.
#pragma once

#include "capture/television/Television.h"
#include "engine/JoinedParts.h"
#include "engine/Player.h"
#include "forms/capture/Captures.h"
#include "forms/controlbox/ControlBoxSide.h"
#include "forms/filters/FilterLinkInfo.h"
#include "forms/information/Information.h"
#include "forms/playlist/PlayListSide.h"
#include "forms/subtitles/SubtitleTools.h"
#include "forms/tools/CertificatePrompt.h"
#include "forms/tools/PromptSeamlessForm.h"
#include "forms/tools/RealPassForm.h"
#include "plugins/PlugIns.h"
#include "prefs/Preferences.h"
#include "skin/window/VisualStage.h"

struct TSideParts {
    TPlayer& Player;
    TJoinedParts JoinedParts { Player };
    TSeamlessPrompt SeamlessPrompt { *Player.Settings };
    TLoginPrompt LoginPrompt;
    TCertificatePrompt CertificatePrompt { Player.Window };
    TVisualStage Visuals { Player };
    TTelevision Television { Player };
    TPlugIns PlugIns { Player };
    TCaptures Captures { Player };
    TFilterPrompts FilterPrompts;
    TPlayListSide PlayList { Player }; // and its albums
    TInformation Information { Player };
    TSubtitleTools SubtitleTools { Player };
    TControlBoxSide ControlBox { Player };
    TPreferences Preferences { Player };
};
