// A layout of up to six speakers, as the mixer knows them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// The places of speakers, as a channel mask has them.
namespace SpeakerBit {
enum : uint32_t {
    FrontLeft = 0x1,
    FrontRight = 0x2,
    Centre = 0x4,
    Lfe = 0x8,
    BackLeft = 0x10,
    BackRight = 0x20,
    LeftOfCentre = 0x40,
    RightOfCentre = 0x80,
    BackCentre = 0x100,
    SideLeft = 0x200,
    SideRight = 0x400,
};
}
using TSpeakerBits = std::span<const uint32_t>; // one for each channel, in their order

class TSpeakers {
public:
    enum TSlot { Left, Centre, Right, Lfe, LeftSurround, RightSurround, Surround, SlotCount };
    enum TRelation { Plain = 0, SurroundEncoded = 1, ProLogic2Encoded = 3 };
    static constexpr int mostChannels = 6;
    static constexpr int stereo = 2, fivePointOne = 15; // modes

    // Modes by front and rear speakers: 1 to 7 are 1/0, 2/0, 3/0, 2/1, 3/1, 2/2 and 3/2; 8 more adds the bass channel.
    explicit TSpeakers(int mode = stereo, int relation = Plain) { SetMode(mode, relation); }
    void SetMode(int mode, int relation = Plain);

    int GetChannelCount() const;
    int FrontCount() const;
    int RearCount() const;
    bool Has(TSlot slot) const { return Mask >> slot & 1; }

    int Mode = stereo;
    int Relation = Plain;
    uint32_t Mask = 0;                        // of slots
    std::array<TSlot, mostChannels> Order {}; // of the channels
};

int ChannelCountToSpeakerMode(int count);  // 0 for more than six
int SpeakerModeFor(TSpeakerBits speakers); // with these places in this order; 0: none has them

// A frame of any layout as 5.1: left, right, centre, bass, back left, back right. Side speakers count as back ones.
template <class Sample> std::array<float, 6> FoldToFivePointOne(const Sample* frame, TSpeakerBits speakers);
