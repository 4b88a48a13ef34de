#include "platform/devices/StreamClock.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Stamps have 33 bits, so they begin anew each day. Of two the shorter way leads from one to the other.
int64_t Apart(int64_t from, int64_t to)
{
    constexpr int64_t all = int64_t(1) << 33;
    const int64_t apart = (to - from) & (all - 1);
    return apart >= all / 2 ? apart - all : apart;
}

Time ToTime(int64_t stamps) { return stamps * 1000 / 9; } // 90 kHz

} // namespace

void StreamClock::Read(std::span<const std::byte> bytes, Time arrived)
{
    constexpr size_t packet = 188;
    if (!bytes.empty() && bytes[0] != std::byte { 0x47 }) {
        ReadPacks(bytes, arrived);
        return;
    }
    for (size_t at = 0; at + packet <= bytes.size(); at += packet) {
        // ISO/IEC 13818-1, 2.4.3.5
        const auto byte = [&](size_t i) { return int64_t(bytes[at + i]); };
        const bool hasClock = byte(3) & 0x20 && byte(4) >= 7 && byte(5) & 0x10;
        if (hasClock)
            Take(byte(6) << 25 | byte(7) << 17 | byte(8) << 9 | byte(9) << 1 | byte(10) >> 7, arrived);
    }
}

// ISO/IEC 13818-1, 2.5.3.3. A pack whose head is cut is passed over: the next one comes soon.
void StreamClock::ReadPacks(std::span<const std::byte> bytes, Time arrived)
{
    constexpr std::byte start[] { std::byte { 0 }, std::byte { 0 }, std::byte { 1 }, std::byte { 0xBA } };
    constexpr size_t head = 10;
    const auto found = std::search(bytes.begin(), bytes.end(), std::begin(start), std::end(start));
    const auto pack = bytes.subspan(size_t(found - bytes.begin()));
    if (pack.size() < head || (pack[4] & std::byte { 0xC0 }) != std::byte { 0x40 })
        return;
    const auto bits = [&](size_t i, int mask) { return int64_t(pack[i]) & mask; };
    Take(bits(4, 0x38) << 27 | bits(4, 3) << 28 | bits(5, 0xFF) << 20 | bits(6, 0xF8) << 12 | bits(6, 3) << 13
            | bits(7, 0xFF) << 5 | bits(8, 0xF8) >> 3,
        arrived);
}

// Packets may come late, but never early: so the earliest one is true. The rest of the time it gives way by a hair,
// else it couldn't follow a sender whose clock is slow.
void StreamClock::Take(int64_t clock, Time arrived)
{
    constexpr Time jump = second / 2;
    constexpr Time hair = 10'000;
    constexpr Time onTheirWay = 3 * second;
    const Time passed = ToTime(Apart(now.Clock, clock));
    const Time expected = now.Shown.value_or(0) + passed;
    const bool isKnown = now.Shown && passed >= 0 && std::abs(arrived - expected) < jump;
    if (!isKnown)
        before = now;
    else if (before.Shown && arrived > *before.Shown + onTheirWay)
        before = {};
    now = { clock, isKnown ? std::min(arrived, expected + passed / hair + 1) : arrived };
}

// The nearer of the two clocks is the stamp's own.
std::optional<Time> StreamClock::Place(int64_t stamp) const
{
    constexpr Time farthest = 5 * second; // no sender is so far ahead of its clock
    std::optional<Time> due;
    Time least = farthest;
    for (const Reading& reading : { now, before }) {
        const Time apart = ToTime(Apart(reading.Clock, stamp));
        if (!reading.Shown || std::abs(apart) >= least)
            continue;
        due = *reading.Shown + apart;
        least = std::abs(apart);
    }
    return due;
}
