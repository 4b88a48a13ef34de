#include "codecs/filters/SubpictureInput.h"

namespace {

struct TDecoder : Filter {
    std::vector<Pin*> Pins() override { return {}; }
};

// Two lines of 16 pixels, for one second.
constexpr uint8_t sungLine[] = { 0, 45, 0, 8, 0, 1, 0, 1, // its size, the place of its commands, the pixels
    0, 0, 0, 39, 0, 3, 0, 0, 4, 0, 0xF0, 5, 0, 0, 15, 0, 0, 1, 6, 0, 4, 0, 6, 7, 0, 6, 0, 0, 0, 0, 0xFF, //
    0, 88, 0, 39, 2, 0xFF };

struct TShownLine {
    TShownLine()
    {
        EXPECT_EQ(decoder->Pause(), S_OK);
        const auto pool = std::make_shared<Allocator>(1, sizeof sungLine);
        pool->Open();
        const SampleRef sample = pool->Get();
        std::ranges::copy(std::as_bytes(std::span(sungLine)), sample->Buffer().begin());
        sample->SetLength(sizeof sungLine);
        sample->start = 0;
        EXPECT_EQ(Input.Receive(sample), S_OK);

        frame->width = frame->height = 16;
        frame->format = AV_PIX_FMT_YUV420P;
        EXPECT_GE(av_frame_get_buffer(frame.get(), 0), 0);
    }

    bool IsSeen(Time time)
    {
        frame->data[0][0] = 100;
        Input.RenderSubpictures(*frame, time);
        return frame->data[0][0] != 100;
    }

    const std::shared_ptr<TDecoder> decoder = std::make_shared<TDecoder>();
    TSubpictureInput Input { *decoder, Input, [] {} };
    const FramePtr frame { av_frame_alloc() };
};

} // namespace

// Its colours change while it is sung.
TEST(Subpicture, ALineOfKaraokeEndsInTime)
{
    TShownLine line;
    EXPECT_TRUE(line.IsSeen(second / 2));
    EXPECT_FALSE(line.IsSeen(2 * second));
}

TEST(Subpicture, AButtonStaysMarkedHoweverFarItsMenuIsReadAhead)
{
    TShownLine line;
    constexpr uint32_t clear = 0;
    for (int unit = 0; unit < 200; unit++)
        line.Input.SetHighlight({ unit * second / 2, QRect(0, 0, 16, 2), clear });
    EXPECT_FALSE(line.IsSeen(second / 4));
}
