#include "platform/filters/TimeLine.h"

#include <gtest/gtest.h>

TEST(TimeLine, GoesOnAcrossJumpsAndKeepsRests)
{
    struct Packet {
        int stream, time, shifted; // seconds; each lasts one
    };
    const std::pair<const char*, std::vector<Packet>> cases[] = {
        { "joined",
            { { 0, 0, 0 }, { 1, 0, 0 }, { 0, 9, 9 }, { 1, 9, 9 }, { 0, 0, 10 }, { 1, 10, 10 }, { 1, 1, 11 },
                { 0, 1, 11 } } },
        { "forwards", { { 0, 0, 0 }, { 1, 0, 0 }, { 1, 500, 1 }, { 0, 500, 1 }, { 0, 501, 2 } } },
        { "one damaged", { { 0, 0, 0 }, { 1, 0, 0 }, { 0, 9999, 1 }, { 1, 1, 1 }, { 0, 2, 2 } } },
        { "one a little early",
            { { 0, 9, 9 }, { 1, 9, 9 }, { 1, 2, 10 }, { 0, 10, 10 }, { 1, 11, 11 }, { 0, 11, 11 } } },
        { "the first damaged", { { 0, 9999, 0 }, { 1, 0, 0 }, { 0, 1, 1 } } },
        { "a still picture", { { 0, 0, 0 }, { 1, 0, 0 }, { 1, 9, 9 }, { 1, 18, 18 }, { 0, 19, 19 } } },
        { "slides alone", { { 0, 0, 0 }, { 0, 30, 30 } } },
    };
    for (const auto& [name, packets] : cases) {
        TimeLine line;
        for (const auto& [stream, time, shifted] : packets)
            EXPECT_EQ(time + line.ShiftOf(stream, time * second, second) / second, shifted) << name << ": " << time;
    }
}
