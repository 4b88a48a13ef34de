#include "platform/filters/TimeCheck.h"

#include <gtest/gtest.h>

TEST(TimeCheck, TellsPausesFromDamagedTimes)
{
    enum { Picture, Sound };
    struct Stretch {
        int stream, time; // seconds; each packet lasts one
        int packets = 1;
        bool isLost = false; // each must lose its time
    };
    constexpr bool lost = true;
    const struct {
        const char* name;
        std::vector<Stretch> film; // after 20 s of both streams
        int waiting = 0;           // at its end
        int length = 0;            // as it is stated
        bool mayWait = true;
    } cases[] = {
        { "a pause", { { Sound, 60, 11 } } },
        { "a pause that pictures fill", { { Sound, 25 }, { Picture, 20, 6 }, { Sound, 26 } } },
        { "a pause, then pictures out of order", { { Picture, 30 }, { Picture, 28, 2 }, { Picture, 31 } } },
        { "slides", { { Picture, 60 }, { Picture, 120 }, { Picture, 180 } } },
        { "a broadcast pauses", { { Sound, 60 } }, 0, 0, false },
        { "what is stored together is damaged",
            { { Sound, 900, 2, lost }, { Picture, 900, 1, lost }, { Sound, 20 }, { Picture, 20, 17 } } },
        { "some lead back", { { Sound, 3, 2, lost }, { Sound, 22 } } },
        { "all lead back from there", { { Sound, 3, 12 } } },
        { "the last is late", { { Sound, 60 } }, 1, 61 },
        { "the last is damaged", { { Sound, 900, 1, lost } }, 1, 21 },
        { "the last leads back", { { Sound, 3, 1, lost } }, 1 },
    };
    for (const auto& [name, film, waiting, length, mayWait] : cases) {
        SCOPED_TRACE(name);
        TimeCheck check;
        std::vector<int64_t> expected[2];
        std::vector<FilmPacket> checked[2];
        const auto add = [&](int stream, std::vector<FilmPacket> packets) {
            std::ranges::move(packets, std::back_inserter(checked[stream]));
        };
        std::vector<Stretch> whole { { Picture, 0, 20 }, { Sound, 0, 20 } };
        whole.insert(whole.end(), film.begin(), film.end());
        for (const auto& [stream, time, packets, isLost] : whole) {
            for (int i = 0; i < packets; i++) {
                FilmPacket packet { PacketPtr(av_packet_alloc()) };
                packet.bytes->stream_index = stream;
                packet.bytes->time_base = { 1, 1 };
                packet.bytes->pts = packet.bytes->dts = time + i;
                expected[stream].push_back(isLost ? AV_NOPTS_VALUE : time + i);
                add(stream, check.Take(std::move(packet), stream == Picture, mayWait));
            }
        }
        EXPECT_EQ(expected[0].size() + expected[1].size() - checked[0].size() - checked[1].size(), waiting);
        for (const int stream : { Picture, Sound }) {
            add(stream, check.TakeRest(stream, length * second));
            std::vector<int64_t> times;
            for (const FilmPacket& packet : checked[stream])
                times.push_back(packet.bytes->pts);
            EXPECT_EQ(times, expected[stream]);
        }
    }
}
