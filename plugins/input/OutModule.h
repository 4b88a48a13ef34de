// Where input plug-ins send their sound. There is one output module for all of them, so only one of them plays.
#pragma once

#include "plugins/input/PlugInPictures.h"
#include "plugins/input/PlugInSound.h"
#include "plugins/input/WinampPlugInBuf.h"

extern Out_Module WinampOutModule;

// What a plug-in plays. It has no thread, and may outlive the source that made it.
struct TWinampPlaying {
    const std::shared_ptr<const TWinampPlugInBuf> PlugIn;
    const QString FileName;
    TPlugInSound Sound;
    TPlugInPictures Pictures;
};

std::shared_ptr<TWinampPlaying> CurrentWinampSource(); // null: none plays. Any thread

// Waits until the one before has stopped. False: it was told to stop, or that one doesn't end.
bool BeginWinampSource(std::shared_ptr<TWinampPlaying> next, std::stop_token stop);
void EndWinampSource(const TWinampPlaying& ended); // after the plug-in has stopped

bool FinishWinampSource(); // it has written all, and that is still heard. False: none plays. Any thread
