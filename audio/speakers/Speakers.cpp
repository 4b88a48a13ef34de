#include "audio/speakers/Speakers.h"

#include <algorithm>
#include <numbers>

namespace {

using enum TSpeakers::TSlot;

constexpr int withLfe = 8;

constexpr struct {
    int Front, Rear;
} layouts[] = { { 2, 0 }, { 1, 0 }, { 2, 0 }, { 3, 0 }, { 2, 1 }, { 3, 1 }, { 2, 2 }, { 3, 2 } };

} // namespace

void TSpeakers::SetMode(int mode, int relation)
{
    Mode = mode;
    Relation = relation;
    Mask = 0;
    size_t count = 0;
    const auto add = [&](bool isThere, TSlot slot) {
        if (isThere) {
            Order[count++] = slot;
            Mask |= 1u << slot;
        }
    };
    add(FrontCount() > 1, Left);
    add(FrontCount() > 1, Right);
    add(FrontCount() != 2, Centre);
    add(mode & withLfe, Lfe);
    add(RearCount() == 2, LeftSurround);
    add(RearCount() == 2, RightSurround);
    add(RearCount() == 1, Surround);
    if (mode % withLfe == 0) // two channels that are no pair
        Mask &= ~(1u << Left);
}

int TSpeakers::GetChannelCount() const { return FrontCount() + RearCount() + (Mode & withLfe ? 1 : 0); }
int TSpeakers::FrontCount() const { return layouts[Mode & (withLfe - 1)].Front; }
int TSpeakers::RearCount() const { return layouts[Mode & (withLfe - 1)].Rear; }

int ChannelCountToSpeakerMode(int count)
{
    constexpr int modes[] = { 0, 1, 2, 4, 6, 7, TSpeakers::fivePointOne };
    return count >= 0 && count <= TSpeakers::mostChannels ? modes[count] : 0;
}

// One or two channels need no places.
int SpeakerModeFor(TSpeakerBits speakers)
{
    using namespace SpeakerBit;
    constexpr uint32_t places[] = { FrontLeft, SpeakerBit::Centre, FrontRight, SpeakerBit::Lfe, BackLeft | SideLeft,
        BackRight | SideRight, BackCentre }; // of the slots
    for (int mode = TSpeakers::fivePointOne; mode > 0; mode--) {
        const TSpeakers layout(mode);
        const auto stands = [&](uint32_t speaker, TSpeakers::TSlot slot) { return (speaker & places[slot]) != 0; };
        if (std::ranges::equal(speakers, std::span(layout.Order).first(size_t(layout.GetChannelCount())), stands))
            return mode;
    }
    return speakers.size() <= 2 ? ChannelCountToSpeakerMode(int(speakers.size())) : 0;
}

template <class Sample> std::array<float, 6> FoldToFivePointOne(const Sample* frame, TSpeakerBits speakers)
{
    constexpr float shared = std::numbers::sqrt2_v<float> / 2;
    std::array<float, 6> folded {};
    auto& [left, right, centre, lfe, backLeft, backRight] = folded;
    for (const uint32_t speaker : speakers) {
        const float value = *frame++;
        switch (speaker) {
        case SpeakerBit::FrontLeft:
        case SpeakerBit::LeftOfCentre:
            left += value;
            break;
        case SpeakerBit::FrontRight:
        case SpeakerBit::RightOfCentre:
            right += value;
            break;
        case SpeakerBit::Centre:
            centre += value;
            break;
        case SpeakerBit::Lfe:
            lfe += value;
            break;
        case SpeakerBit::BackLeft:
        case SpeakerBit::SideLeft:
            backLeft += value;
            break;
        case SpeakerBit::BackRight:
        case SpeakerBit::SideRight:
            backRight += value;
            break;
        case SpeakerBit::BackCentre:
            backLeft += value * shared;
            backRight += value * shared;
            break;
        default: // overhead, or nobody knows where
            left += value * shared;
            right += value * shared;
        }
    }
    return folded;
}

template std::array<float, 6> FoldToFivePointOne(const int16_t*, TSpeakerBits);
template std::array<float, 6> FoldToFivePointOne(const float*, TSpeakerBits);
