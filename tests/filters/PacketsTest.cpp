#include "platform/filters/Packets.h"

#include <gtest/gtest.h>

// As on many DVDs: AC-3 of 384 kbit/s, in pieces that end anywhere in a frame.
TEST(FrameFinder, AFrameOfWhichAPieceHoldsOnlyTheStartHasNoTimeOfTheNextPiece)
{
    constexpr int frameSize = 1536;
    static constexpr uint8_t header[] = { 0x0b, 0x77, 0, 0, 0x1c, 0x40, 0x40 };
    std::vector<uint8_t> sound(6 * frameSize);
    for (size_t at = 0; at < sound.size(); at += frameSize)
        std::ranges::copy(header, sound.begin() + ptrdiff_t(at));

    for (const int held : { 1, 3, 6, 7, 100 }) {
        const int ends[] = { frameSize + held, 3 * frameSize + 500, int(sound.size()) };
        FrameFinder finder;
        std::vector<int64_t> times;
        for (int i = 0, from = 0; i <= 3; from = ends[i++]) {
            const PacketPtr piece(i < 3 ? av_packet_alloc() : nullptr);
            if (piece) {
                ASSERT_EQ(av_new_packet(piece.get(), ends[i] - from), 0);
                std::copy_n(sound.begin() + from, piece->size, piece->data);
                piece->pts = i;
            }
            for (const PacketPtr& frame : finder.Add(AV_CODEC_ID_AC3, piece.get()))
                times.push_back(frame->pts);
        }
        constexpr int64_t none = AV_NOPTS_VALUE;
        EXPECT_EQ(times, (std::vector<int64_t> { 0, none, 1, none, 2, none })) << held;
    }
}
