// What sliders and track bars set: the scale of each kind, and how its value reads.
#pragma once

#include <QString>

enum TLevelKind { // a slider's or track bar's number; sliders have the first three
    SeekLevel = 0,
    VolumeLevel = 1,
    BalanceLevel = 2,
    SeekTrackBar = 3,
    TempoLevel = 23, // of 1000
};

struct TLevelRange {
    int Min = 0, Max = 100;
};

TLevelRange LevelRange(int kind);
QString LevelHint(int kind, int value); // "3.5dB"
