/*
 * Turns a channel number into the frequency of its picture carrier, and into a name where the plan
 * has one. A country code and the choice of cable or antenna select one of four constant tables,
 * and lookups search its bands. The plan keeps just a pointer and a count, which works because the
 * tables live as long as the program.
 */
#include "platform/devices/ChannelPlan.h"

#include <algorithm>
#include <span>

// Channels that follow each other at one distance.
struct Band {
    // Both ends belong to the band. The type stays outside the unnamed namespace because the
    // header declares it for its pointer.
    int first, last;
    int kilohertz, step;
    const char* letter = ""; // before the number, which then counts from `number`
    int number = 0;
};

namespace {

// https://en.wikipedia.org/wiki/North_American_television_frequencies
constexpr Band americanAntenna[] = { { 2, 4, 55250, 6000 }, { 5, 6, 77250, 6000 }, { 7, 13, 175250, 6000 },
    { 14, 69, 471250, 6000 } };
// Rows are in order of channels, not of frequencies: 94 lies at 643250 kHz, 95 at 91250. Lowest
// and Highest rely on this order.
constexpr Band americanCable[] = { { 1, 1, 73250, 6000 }, { 2, 4, 55250, 6000 }, { 5, 6, 77250, 6000 },
    { 7, 13, 175250, 6000 }, { 14, 22, 121250, 6000 }, { 23, 94, 217250, 6000 }, { 95, 99, 91250, 6000 },
    { 100, 125, 649250, 6000 } };

// https://en.wikipedia.org/wiki/Television_channel_frequencies, systems B and G
constexpr Band europeanAntenna[] = { { 2, 4, 48250, 7000 }, { 5, 12, 175250, 7000 }, { 21, 69, 471250, 8000 } };
// Channel 112 is the second of its band: 231250 + 7000 = 238250 kHz, with the name S12.
constexpr Band europeanCable[] = { { 2, 4, 48250, 7000 }, { 5, 12, 175250, 7000 }, { 21, 69, 471250, 8000 },
    { 101, 110, 105250, 7000, "S", 1 }, { 111, 120, 231250, 7000, "S", 11 }, { 121, 141, 303250, 8000, "S", 21 } };

std::span<const Band> BandsOf(int country, bool isCable)
{
    // Other codes, unknown ones included, get the European tables.
    const bool isAmerican = country == 1 || country == 82;
    return isAmerican ? isCable ? std::span<const Band>(americanCable) : americanAntenna
        : isCable     ? std::span<const Band>(europeanCable)
                      : europeanAntenna;
}

const Band* Find(std::span<const Band> bands, int channel)
{
    const auto found =
        std::ranges::find_if(bands, [&](const Band& band) { return channel >= band.first && channel <= band.last; });
    // Numbers in a gap between bands, such as 13 to 20 on a European antenna, give null.
    return found == bands.end() ? nullptr : &*found;
}

} // namespace

ChannelPlan::ChannelPlan(int country, bool isCable)
    : bands(BandsOf(country, isCable).data())
    , count(int(BandsOf(country, isCable).size()))
{
}

int ChannelPlan::Lowest() const { return bands[0].first; }
int ChannelPlan::Highest() const { return bands[count - 1].last; }

std::optional<int> ChannelPlan::Kilohertz(int channel) const
{
    const Band* band = Find({ bands, size_t(count) }, channel);
    // American antenna channel 3 gives 55250 + 1 * 6000 = 61250.
    return band ? std::optional(band->kilohertz + (channel - band->first) * band->step) : std::nullopt;
}

QString ChannelPlan::Name(int channel) const
{
    const Band* band = Find({ bands, size_t(count) }, channel);
    // A band whose number is 0 has no names of its own.
    return band && band->number ? band->letter + QString::number(band->number + channel - band->first) : QString();
}
