// Where input plug-ins send their sound. There is one output module for all of them, so only one of them plays.
#pragma once

#include "plugins/input/InputPlugIn.h"
#include "plugins/input/PlugInPictures.h"
#include "plugins/input/PlugInSound.h"

extern Out_Module PlugInOutModule;

// What a plug-in plays. It has no thread, and may outlive the source that made it.
struct TPlugInPlaying {
    const std::shared_ptr<const TInputPlugIn> PlugIn;
    const QString FileName;
    TPlugInSound Sound;
    TPlugInPictures Pictures;
    std::atomic<std::shared_ptr<TPlugInTrial>> Trial; // until some seconds are written, or silence in their place
    void LookAtTrial();                               // more is written
};

std::shared_ptr<TPlugInPlaying> CurrentPlugInSource(); // null: none plays. Any thread

// Waits until the one before has stopped. False: it was told to stop, or that one doesn't end.
bool BeginPlugInSource(std::shared_ptr<TPlugInPlaying> next, std::stop_token stop);
void EndPlugInSource(const TPlugInPlaying& ended); // after the plug-in has stopped

bool FinishPlugInSource(); // it has written all, and that is still heard. False: none plays. Any thread
