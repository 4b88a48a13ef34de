// What a MIDI file tells its instruments, and when. https://midi.org/standard-midi-files-specification
#pragma once

#include "platform/graph/Time.h"

#include <QByteArray>

#include <optional>
#include <vector>

struct TMIDIEvent {
    Time At = 0;
    uint8_t Status = 0; // its kind, and in the lower half its channel
    uint8_t First = 0, Second = 0;
    QByteArray Exclusive = {}; // for one maker's instruments

    int Kind() const { return Status & 0xF0; }
    int Channel() const { return Status & 0x0F; }
};

struct TMIDIScore {
    std::vector<TMIDIEvent> Events; // in their order
    Time Length = 0;
};

std::optional<TMIDIScore> ReadMIDIScore(QByteArrayView file); // nothing: it is none, or one without notes
