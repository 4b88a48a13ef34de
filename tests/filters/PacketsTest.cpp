#include "platform/filters/Packets.h"

#include <gtest/gtest.h>

#include <bitset>

namespace {

enum Element { oneChannel, aPair, theBass = 3 };

std::string Silence(Element element, int number)
{
    const std::string channel(22, '0');
    return std::bitset<3>(unsigned(element)).to_string() + std::bitset<4>(unsigned(number)).to_string()
        + (element == aPair ? "0" + channel : "") + channel;
}

PacketPtr AacFrame(int channels, std::string bits)
{
    bits += "111";
    bits.resize((bits.size() + 7) / 8 * 8, '0');
    const size_t size = 7 + bits.size() / 8;
    PacketPtr frame(av_packet_alloc());
    if (av_new_packet(frame.get(), int(size)) < 0)
        return nullptr;
    const uint8_t header[] = { 0xFF, 0xF1, uint8_t(0x4C | channels >> 2), uint8_t(channels << 6), uint8_t(size >> 3),
        uint8_t(size << 5), 0 };
    std::ranges::copy(header, frame->data);
    for (size_t i = 0; i < bits.size(); i += 8)
        frame->data[7 + i / 8] = uint8_t(std::bitset<8>(bits, i, 8).to_ulong());
    return frame;
}

} // namespace

TEST(SoundSender, TwoLanguagesAreHeardAlsoAfterAFilm)
{
    const std::string both = Silence(oneChannel, 0) + Silence(oneChannel, 1);
    const std::string three = Silence(oneChannel, 0) + Silence(aPair, 0);
    const std::string six = three + Silence(aPair, 1) + Silence(theBass, 0);
    const std::string namesOfThree = "101000001001100100000000000000000000000000100000" // the order of speakers
                                     "00000000";                                        // and no comment
    const struct {
        int Stated;
        std::string Bits;
        int Heard;
    } frames[] = { { 0, both, 2 }, { 2, Silence(aPair, 0), 2 }, { 0, both, 2 }, { 6, six, 6 }, { 0, both, 2 },
        { 0, namesOfThree + three, 3 }, { 0, three, 3 } };

    const CodecPtr codec(avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_AAC)));
    ASSERT_GE(avcodec_open2(codec.get(), nullptr, nullptr), 0);
    SoundSender sender;
    std::vector<int> heard, expected;
    for (const auto& [stated, bits, channels] : frames) {
        const FramePtr frame(av_frame_alloc());
        (void)sender.Send(*codec, AacFrame(stated, bits).get());
        (void)avcodec_receive_frame(codec.get(), frame.get());
        heard.push_back(frame->ch_layout.nb_channels);
        expected.push_back(channels);
    }
    EXPECT_EQ(heard, expected);
}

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
        for (int i = 0; i <= 3; i++) {
            const int from = i > 0 ? ends[i - 1] : 0;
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
