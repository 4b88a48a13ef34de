// Clocks that aren't ours, for ten minutes each.
#include "platform/devices/SoundPace.h"
#include "platform/devices/StreamClock.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr Time longRun = 600 * second;

// A packet of a transport stream, with the sender's clock.
std::array<std::byte, 188> PacketWith(int64_t stamp)
{
    // Just an adaptation field and no payload: 4 bytes of header, the length 183 and the 183 bytes
    // it counts make 188. The flag 0x10 announces the clock.
    std::array<std::byte, 188> packet { std::byte { 0x47 } };
    packet[3] = std::byte { 0x20 };
    packet[4] = std::byte { 183 };
    packet[5] = std::byte { 0x10 };
    // The clock has 33 bits: bits 32 to 1 fill these four bytes, by shifts of 25, 17, 9 and 1, and
    // bit 0 becomes the top bit of the next.
    for (int i = 0; i < 4; i++)
        packet[size_t(6 + i)] = std::byte(uint8_t(stamp >> (25 - 8 * i)));
    packet[10] = std::byte(uint8_t(stamp << 7));
    return packet;
}

} // namespace

TEST(SoundPace, ACardThatBeatsWrongStaysInStepWithoutABreak)
{
    // An error of 0.0003 adds up to 180 ms in ten minutes, far beyond the 15 ms allowed below, so
    // it has to be evened out on the way.
    for (const double off : { -0.0003, 0.0, 0.0003 }) {
        SoundPace pace(48000, 2);
        std::mt19937 random(1);
        std::uniform_int_distribution<Time> late(0, 8 * millisecond);
        // 480 samples for each of two channels, 10 ms at 48000 a second.
        const std::vector<float> piece(480 * 2, 0.5f);
        Time next = 0;
        for (int i = 1; i < int(longRun / (10 * millisecond)); i++) {
            // When the piece has really ended by the machine's clock. Take is told of it up to 8
            // ms later, as if the thread had been held up.
            const Time sounded = Time(i * 10 * millisecond / (1 + off));
            const PacketPtr packet = pace.Take(piece, sounded + late(random));
            if (!packet)
                continue;
            // Each packet begins where the one before ended, give or take one unit of rounding.
            ASSERT_TRUE(!next || std::abs(packet->pts - next) <= 1) << i;
            next = packet->pts + packet->duration;
            ASSERT_NEAR(double(next - sounded), 0, 15 * millisecond) << i;
        }
    }
}

TEST(StreamClock, TimesOfASenderStayWhereTheyAreDue)
{
    for (const double off : { -0.00003, 0.0, 0.00003 }) {
        StreamClock clock;
        std::mt19937 random(1);
        std::exponential_distribution<double> late(100); // ten milliseconds
        int64_t sent = (int64_t(1) << 33) - 90000 * 30;  // it begins anew after half a minute
        for (Time now = second; now < longRun; now += 40 * millisecond) {
            sent = (int64_t(1) << 33) - 90000 * 30 + int64_t(double(now) / second * 90000 * (1 + off));
            const int64_t stamp = sent & ((int64_t(1) << 33) - 1);
            clock.Read(PacketWith(stamp), now + Time(late(random) * second));
            // A stamp one second ahead of the clock just read, cut to 33 bits as well, since it
            // passes the wrap a second earlier.
            const auto due = clock.Place((stamp + 90000) & ((int64_t(1) << 33) - 1));
            ASSERT_TRUE(due);
            // The clock has the first seconds to settle. After that 5 ms are allowed, less than
            // the average delay of a packet, so merely following the arrivals wouldn't do.
            if (now > 3 * second) {
                ASSERT_NEAR(double(*due - now - second), 0, 5 * millisecond) << now / second;
            }
        }
    }
}

// A station that begins anew: packets of the old time are still on their way, and the new time soon gets there too.
TEST(StreamClock, AJumpOfTheSenderHoldsUpNothing)
{
    constexpr int64_t perSecond = 90000, jump = 8 * perSecond;
    StreamClock clock;
    const auto isInTime = [&](int64_t sent, Time now) {
        const auto due = clock.Place(sent + perSecond / 2);
        return due && std::abs(*due - now - second / 2) < 50 * millisecond;
    };
    int64_t sent = 100 * perSecond;
    // At 10, 20 and 30 s the sender goes back by 8 s. Eight seconds later it reaches the old
    // stamps again, which must then count by the new time.
    for (Time now = second; now < 40 * second; now += 40 * millisecond, sent += perSecond / 25) {
        const bool jumps = now % (10 * second) == 0;
        sent -= jumps ? jump : 0;
        clock.Read(PacketWith(sent), now);
        ASSERT_TRUE(isInTime(sent, now)) << now;
        if (jumps) {
            // Right after the jump a stamp of the old time must still be due at the same moment as
            // its counterpart in the new.
            ASSERT_TRUE(isInTime(sent + jump, now)) << now;
        }
    }
}
