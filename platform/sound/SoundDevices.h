// The machine's devices for sound, and its own volumes. One worker asks the sound server, which may not answer.
#pragma once

#include <QString>

#include <optional>
#include <vector>

struct SoundDevice {
    QString id; // empty: the one that the machine's settings name; "null", "file:out.wav": driven by the clock alone
    QString name;
};

// The default comes first, without a name. Both answer with what was last found, and have it looked up again.
std::vector<SoundDevice> SoundDevices();      // waits for the first answer of a run, a second at most
std::vector<SoundDevice> KnownSoundDevices(); // never waits; empty until then

// The cards themselves, for a machine without a sound server. It asks them, and may wait.
enum class SoundDirection { Output, Input };
std::vector<SoundDevice> SoundCards(SoundDirection direction);

// In percent. A line that the machine doesn't have stands for the speakers: those of `device`, or of the one that plays
// in its place. Setting them unmutes them too.
enum class SoundLine { Speakers, Wave, Cd, Aux, LineIn, Microphone, Analog };
void SetLineVolume(SoundLine line, int percent, const QString& device = {}); // never waits
std::optional<int> LineVolume(SoundLine line); // the same; nothing: not known yet, or there is no sound server
std::optional<int> AskSpeakerVolume(const QString& device); // waits for the server, a second at most
