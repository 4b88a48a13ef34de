/*
 * Puts AMR speech files together byte by byte, with no encoder, and checks the parser's packets,
 * lengths and seeks against ffprobe and against lengths counted at 20 ms a frame.
 */
#include "demux/amr/AmrParser.h"
#include "tests/demux/AgainstFfprobe.h"

TEST(AmrParser, FramesOfEverySizeAndEmptyOnesAgreeWithFfprobe)
{
    const struct {
        QByteArray magic;
        std::map<int, int> sizes; // by frame type
    } bands[] = {
        { "#!AMR\n", { { 0, 12 }, { 3, 17 }, { 7, 31 }, { 8, 5 }, { 15, 0 } } },
        { "#!AMR-WB\n", { { 0, 17 }, { 2, 32 }, { 8, 60 }, { 9, 5 }, { 15, 0 } } },
    };
    for (const auto& [magic, sizes] : bands) {
        QByteArray bytes = magic;
        // Five frames a round make 100 ms, so 1000 rounds are the 100 s expected below.
        for (int round = 0; round < 1000; round++) { // longer than the reader's buffer
            for (const auto& [type, size] : sizes)
                bytes += char(type << 3 | 4) + QByteArray(size, char(round));
        }
        EXPECT_EQ(DifferencesFromFfprobe(FileOfBytes("speech.amr", bytes), InstallAmrParser), "") << magic.constData();
        EXPECT_EQ(Opened(bytes, InstallAmrParser)->Duration, 100 * second);
    }
}

TEST(AmrParser, ALongFileOfOneRateHasItsLengthAndItsPlaces)
{
    // An empty frame takes 1 byte instead of 32. With 100 of them, the file's size divided by 32
    // would give about 9903 frames, or 198 s, though 10'000 frames last 200 s.
    for (const int pauses : { 0, 100 }) { // near its end
        QByteArray bytes = "#!AMR\n";
        for (int frame = 0; frame < 10'000; frame++)
            bytes += frame >= 9'500 && frame < 9'500 + pauses ? "\x7C" : '\x3C' + QByteArray(31, char(frame));
        EXPECT_EQ(DifferencesFromFfprobe(FileOfBytes("long.amr", bytes), InstallAmrParser), "") << pauses;
        EXPECT_EQ(Opened(bytes, InstallAmrParser)->Duration, 200 * second);
    }
}

TEST(AmrParser, TakesOneChannelOnlyAndWholeFramesOnly)
{
    EXPECT_EQ(WhyNotKept("#!AMR_MC1.0\n", InstallAmrParser), "not taken");
    // The literal is split because a, b and c are hex digits, which \x3C would swallow. The header
    // byte announces 31 bytes and 3 follow, so there is no whole frame to read.
    const auto cut = Opened("#!AMR\n\x3C"
                            "abc",
        InstallAmrParser);
    cut->Seek(second);
    EXPECT_TRUE(ReadAllPackets(*cut).Sound.empty());
}
