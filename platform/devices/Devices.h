// The capture devices of this machine. Each call may wait for them: on workers only.
#pragma once

#include "platform/devices/DeviceRoles.h"

struct TCaptureDevice {
    QString Name;                 // as people know it: "USB camera"
    QString Path;                 // "/dev/video0"
    std::vector<int> Inputs = {}; // kinds of sockets (IAMCrossbar), in their order
    bool HasTuner = false;
    int Standards = 0;
};
std::vector<TCaptureDevice> VideoDevices();

std::vector<TCaptureDevice> SoundSources(); // of PulseAudio or ALSA; the path is its name there

struct TDigitalTuner {
    enum TNetwork { Atsc, Cable, Satellite, Terrestrial };
    QString Name;
    QString Path; // "/dev/dvb/adapter0"
    std::vector<TNetwork> Networks = {};
};
std::vector<TDigitalTuner> DigitalTuners();

// The tables of frequencies that the machine has for a kind of network: their files, "us-ATSC-center-frequencies-8VSB".
std::vector<QString> TuningSpaces(TDigitalTuner::TNetwork network);
