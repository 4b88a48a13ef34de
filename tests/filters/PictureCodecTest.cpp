#include "platform/filters/PictureCodec.h"
#include "platform/filters/Container.h"
#include "platform/filters/FileReader.h"
#include "tests/Media.h"

namespace {

std::vector<FramePtr> PicturesOf(const QString& file, bool areAllNeeded = true)
{
    const auto reader = std::make_shared<FileReader>();
    EXPECT_EQ(reader->Load(file), S_OK);
    Result result = S_OK;
    const auto container = Container::Open(Query<IAsyncReader>(&reader->Output()), file, result);
    std::vector<FramePtr> pictures;
    LibavPictureCodec codec;
    if (!container || !codec.Open(*container->Streams()[0]->codecpar, 8))
        return pictures;
    codec.LeaveOutUnneeded(!areAllNeeded);
    for (PacketPtr packet = container->Read();; packet = container->Read()) {
        for (bool isSent = false; !isSent;) {
            isSent = codec.Send(packet.get());
            while (FramePtr picture = codec.Take())
                pictures.push_back(std::move(picture));
        }
        if (!packet)
            return pictures;
    }
}

// The brightness, or the first colour, of a pixel in the middle row, in 8 bits.
int ValueAt(const AVFrame& picture, int x)
{
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(AVPixelFormat(picture.format));
    uint16_t value = 0;
    av_read_image_line2(&value, const_cast<const uint8_t**>(picture.data), picture.linesize, about, x,
        picture.height / 2, 0, 1, 0, sizeof value);
    return value >> (about->comp[0].depth - 8);
}

} // namespace

// At the end each of the decoder's threads still holds a picture.
TEST(PictureCodec, ABrokenPictureNearTheEndCostsOnlyItself)
{
    const QString file = Media(
        "broken-end.mkv", "-f lavfi -i testsrc2=s=350x254:r=25:d=2 -c:v libvpx -bsf:v \"noise=amount='eq(n,45)'\"");
    EXPECT_EQ(PicturesOf(file).size(), 49u);
}

// White, and from the left to the right transparent, half transparent and opaque.
TEST(PictureCodec, WhatIsTransparentIsBlack)
{
    const struct {
        const char* name;
        const char* codec;
        int transparent, half;
    } films[] = {
        { "alpha-prores.mov", "prores_ks -profile:v 4444 -pix_fmt yuva444p10le", 16, 125 },
        { "alpha-png.mov", "png -pix_fmt rgba", 0, 127 }, { "alpha-png16.mov", "png -pix_fmt rgba64be", 0, 127 },
        { "alpha-huffyuv.avi", "huffyuv -pix_fmt bgra", 255, 255 }, // the fourth byte often means nothing
    };
    for (const auto& film : films) {
        SCOPED_TRACE(film.name);
        const QString file = Media(film.name,
            QByteArray("-f lavfi -i \"color=white:s=96x48:r=25:d=0.04,format=rgba,"
                       "geq=r=255:g=255:b=255:a='127.5*floor(X/32)'\" -c:v ")
                + film.codec);
        const auto pictures = PicturesOf(file);
        ASSERT_EQ(pictures.size(), 1u);
        EXPECT_NEAR(ValueAt(*pictures[0], 16), film.transparent, 3);
        EXPECT_NEAR(ValueAt(*pictures[0], 48), film.half, 3);
        EXPECT_GE(ValueAt(*pictures[0], 80), 232);
    }
}

TEST(PictureCodec, LeavesOutNoPictureThatAnotherNeeds)
{
    const struct {
        const char* name;
        const char* codec;
    } films[] = {
        { "unneeded-h264.mkv", "libx264 -bf 3" },
        { "unneeded-h264.ts", "libx264 -bf 3 -x264-params aud=1" },
        { "unneeded-fields.mkv", "libx264 -bf 3 -flags +ildct+ilme" },
        { "unneeded-h265.mp4", "libx265 -x265-params log-level=error" },
        { "unneeded-h265.ts", "libx265 -x265-params log-level=error" },
    };
    for (const auto& film : films) {
        SCOPED_TRACE(film.name);
        const QString file =
            Media(film.name, QByteArray("-f lavfi -i testsrc2=s=352x256:r=25:d=2 -pix_fmt yuv420p -c:v ") + film.codec);
        const QByteArray needed = Shell("ffprobe -v error -count_frames -skip_frame noref -select_streams v"
                                        " -show_entries stream=nb_read_frames -of csv=p=0 '"
            + file + "'");
        EXPECT_EQ(PicturesOf(file, false).size(), needed.split('\n')[0].toULongLong());
    }
}
