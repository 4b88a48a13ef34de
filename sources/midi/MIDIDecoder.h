// Plays a score with the instruments of a sound font. FluidSynth does, which is bound when the first one is opened.
#pragma once

#include "platform/graph/MediaType.h"
#include "sources/midi/MIDIScore.h"

#include <memory>
#include <span>

class TMIDIDecoder {
public:
    explicit TMIDIDecoder(TMIDIScore score);
    ~TMIDIDecoder();
    explicit operator bool() const; // false: the library or a sound font isn't there

    static constexpr int SampleRate = 48000, Channels = 2;
    static MediaType Type();

    Time Duration() const; // until the last notes have died away
    void SeekTo(Time position);
    size_t Read(std::span<float> to); // sample frames

private:
    struct TLibrary;
    struct TSynthesizer;
    void Send(const TMIDIEvent& event);

    const TMIDIScore score;
    const std::unique_ptr<TSynthesizer> synthesizer;
    size_t next = 0;    // event
    int64_t played = 0; // sample frames
};
