// From the sound's decoders to the devices, with the player's transform before each renderer.
#pragma once

#include "engine/renderers/Wiring.h"

struct TPlayer;
struct TSoundDeviceOptions;

// What was chosen for one graph, so that it can be wired on another thread.
struct TSoundPath {
    static TSoundPath Choose(const TPlayer& player, TMakeTransform make);

    // On a stopped graph, as often as wanted; it may wait for the sound server. Answers with the transforms.
    std::vector<std::shared_ptr<Filter>> SetupAudioPath(FilterGraph& graph, const TFilterContext& context) const;

    // On a stopped graph: what `old` fed gets its sound from `fresh`, through other decoders. False: it stays as it
    // was.
    static bool ReplaceSource(FilterGraph& graph, OutputPin& old, OutputPin& fresh);

    TSoundDeviceOptions* Devices = nullptr;
    int Device = 0, SecondDevice = 0; // their numbers there; 0: the machine's choice, and none
    TMakeTransform MakeTransform;     // unset: none
    bool IsInPlace = false;           // the transform
    bool MayCrossFade = false;        // else a plain renderer takes the place of the cross-fading one
    bool MayUseDigitalDevice = false; // for compressed sound, where the machine's choice doesn't take it
};
