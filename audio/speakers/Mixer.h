// Takes sound from one layout of speakers to another, and keeps the sum below full scale.
#pragma once

#include "audio/speakers/Speakers.h"

#include <vector>

class TMixer {
public:
    TSpeakers InSpeakers, OutSpeakers;
    float CentreLevel = 1, SurroundLevel = 1, LfeLevel = 1;
    bool NormalizeMatrix = false;
    bool VoiceControl = true; // the surround level is that of the difference of a stereo pair
    bool ExpandStereo = true; // and the centre level that of its sum
    void CalcMatrix();        // after any of the above was changed

    // In place: six planes of the 16-bit range, the input's channels in the first ones, and then the output's.
    void Mix(std::span<float* const, TSpeakers::mostChannels> planes, size_t frames);

    // Interleaved sound of any layout, which becomes `InSpeakers`. What is no mode is folded to 5.1 first.
    void Mix(TSpeakerBits speakers, std::span<const int16_t> in, std::vector<int16_t>& out);
    void Mix(TSpeakerBits speakers, std::span<const float> in, std::vector<float>& out); // nominally -1 to 1
    bool LeavesAlone(TSpeakerBits speakers); // each has its own, and nothing is boosted: there is nothing to mix

    float FullScale = 32767, Master = 1;
    bool AutoGain = true, HoldGain = false;
    void SetNormalize(bool on); // the gain aims at ten times
    void ResetNormalization();
    float Gain() const { return gain; }

private:
    bool TakeInput(TSpeakerBits speakers); // false: it must be folded
    template <class Sample>
    void MixInterleaved(TSpeakerBits speakers, std::span<const Sample> in, std::vector<Sample>& out);
    void EncodeSurround();
    void MixDirectly();
    void FoldDown();
    void ShapeStereo();
    void MixLfe();
    void Normalize();
    void MoveGain();

    float matrix[TSpeakers::SlotCount][TSpeakers::SlotCount] {}; // [from][to]
    float targetGain = 1, gain = 1;
    bool normalizes = false;
    bool hasMatrix = false;
    std::vector<float> work;
};

// For one block by itself. A stream keeps a TMixer, whose gain goes on from block to block.
std::vector<int16_t> DownmixPCM16ToStereo(int channels, std::span<const int16_t> input);
