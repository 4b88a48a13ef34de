// Every format comes through with the pictures, times and sound that ffprobe finds in it.
#include "Probed.h"

#include "platform/filters/PictureRenderer.h"

namespace {

const QString film = "-f lavfi -i testsrc=s=160x120:r=25:d=1.6 -f lavfi -i sine=440:d=1.6 ";

struct Format {
    const char* file;
    const char* codecs;
};

class FormatTest : public testing::TestWithParam<Format> { };

} // namespace

TEST_P(FormatTest, ComesThroughWhole)
{
    const QString file = Media(GetParam().file, film + GetParam().codecs);
    const Probed probed = Probe(file);
    Recording recording(file);
    ASSERT_EQ(recording.result, S_OK);
    ASSERT_TRUE(recording.PlayToEnd());
    EXPECT_EQ(recording.graph.Position(), recording.graph.Duration());
    ExpectAsProbed(*recording.pictures, *recording.sound, probed);
}

INSTANTIATE_TEST_SUITE_P(All, FormatTest,
    testing::Values(Format { "h264.mp4", "-c:v libx264 -pix_fmt yuv420p -c:a aac" },
        Format { "h265.mkv", "-c:v libx265 -x265-params log-level=error -pix_fmt yuv420p -c:a ac3" },
        Format { "vp9.webm", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libopus" },
        Format { "av1.mkv", "-c:v libaom-av1 -cpu-used 8 -usage realtime -c:a libvorbis" },
        Format { "mpeg2.ts", "-c:v mpeg2video -bf 2 -c:a mp2" }, Format { "mpeg2.mpg", "-c:v mpeg2video -c:a mp2" },
        Format { "mpeg4.avi", "-c:v mpeg4 -bf 2 -c:a libmp3lame" },
        Format { "h264.ts", "-c:v libx264 -pix_fmt yuv420p -c:a aac" },
        Format { "prores.mov", "-c:v prores -c:a pcm_s16le" },
        Format { "h264.flv", "-c:v libx264 -pix_fmt yuv420p -c:a aac -ar 44100" },
        Format { "raw.avi", "-c:v rawvideo -pix_fmt yuv420p -c:a pcm_s24le" }),
    [](const auto& info) { return QString(info.param.file).replace('.', '_').toStdString(); });

// One colour, written in every way in which files write colours, looks the same on the screen.
TEST(Pictures, ColoursAndShapeAreRight)
{
    const QColor colour(200, 60, 30);
    const struct {
        const char* file;
        const char* how;
        QSize aspect;
    } cases[] = {
        { "601.mkv", "-pix_fmt yuv420p -c:v libx264 -qp 1", { 4, 3 } },
        { "709.mkv", "-vf scale=out_color_matrix=bt709 -colorspace bt709 -pix_fmt yuv420p -c:v libx264 -qp 1",
            { 4, 3 } },
        { "full.mkv", "-vf scale=out_range=full -color_range pc -pix_fmt yuv420p -c:v libx264 -qp 1", { 4, 3 } },
        { "10bit.mkv", "-pix_fmt yuv420p10le -c:v libx264 -qp 1", { 4, 3 } },
        { "422.mkv", "-pix_fmt yuv422p -c:v libx264 -qp 1", { 4, 3 } },
        { "444.mkv", "-pix_fmt yuv444p -c:v libx264 -qp 1", { 4, 3 } },
        { "rgb.mkv", "-pix_fmt bgr0 -c:v ffv1", { 4, 3 } },
        { "bottom-up.avi", "-pix_fmt bgr24 -c:v rawvideo", { 4, 3 } },
        { "palette.gif", "-vf 'split[a][b],[a]palettegen[p],[b][p]paletteuse'", { 4, 3 } },
        { "jpeg.avi", "-pix_fmt yuvj420p -c:v mjpeg -q:v 1", { 4, 3 } },
        { "wide.mp4", "-vf setsar=4/3 -pix_fmt yuv420p -c:v libx264 -qp 1", { 16, 9 } },
        { "both-eyes.mkv", "-vf setsar=2 -c:v libx264 -qp 1 -metadata:s:v stereo_mode=left_right", { 4, 3 } },
        { "wide-eyes.mkv", "-vf scale=128:48,setsar=1 -c:v libx264 -qp 1 -metadata:s:v stereo_mode=left_right",
            { 4, 3 } },
        { "stacked-eyes.mkv", "-vf setsar=1/2 -c:v libx264 -qp 1 -metadata:s:v stereo_mode=top_bottom", { 4, 3 } },
        { "only-the-codec-says.mp4", "-vf scale=128:48,setsar=1 -c:v libx264 -qp 1 -x264-params frame-packing=3",
            { 4, 3 } },
        // The same light in the numbers of HDR; with VP9, only the container says so.
        { "hdr.webm",
            "-vf lutrgb=r=123:g=86:b=61,scale=out_color_matrix=bt2020,setparams=color_trc=smpte2084 "
            "-colorspace bt2020nc -color_trc smpte2084 -pix_fmt yuv420p -c:v libvpx-vp9 -lossless 1",
            { 4, 3 } },
        { "hlg.mkv",
            "-vf lutrgb=r=165:g=80:b=44,scale=out_color_matrix=bt2020,setparams=color_trc=arib-std-b67 "
            "-colorspace bt2020nc -color_trc arib-std-b67 -pix_fmt yuv420p10le -c:v libx264 -qp 1",
            { 4, 3 } },
        { "bt2020.webm",
            "-vf lutrgb=r=165:g=80:b=44,scale=out_color_matrix=bt2020 -colorspace bt2020nc -color_primaries bt2020 "
            "-pix_fmt yuv420p -c:v libvpx-vp9 -lossless 1",
            { 4, 3 } },
        { "odd.mkv", "-vf scale=63:47,setsar=1 -pix_fmt yuv444p -c:v libx264 -qp 1", { 63, 47 } },
    };
    RegisterMachineFilters();
    for (const auto& one : cases) {
        const QString file =
            Media(one.file, "-f lavfi -i color=" + colour.name().replace('#', "0x") + ":s=64x48:r=5:d=0.4 " + one.how);
        FilterGraph graph;
        ASSERT_EQ(RenderFile(graph, file), S_OK) << one.file;
        const auto screen = std::make_shared<Screen>(nullptr, QSize(64, 48));
        const auto renderer = std::dynamic_pointer_cast<PictureRenderer>(graph.FindByName("Video Renderer"));
        ASSERT_TRUE(renderer);
        renderer->SetScreen(screen);
        (void)graph.Pause();
        ASSERT_TRUE(graph.Settle()) << one.file;
        for (int i = 0; i < 1000 && !screen->GetStats().shown; i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        const QColor seen = screen->Grab().pixelColor(20, 20);
        EXPECT_LT(std::abs(seen.red() - colour.red()) + std::abs(seen.green() - colour.green())
                + std::abs(seen.blue() - colour.blue()),
            16)
            << one.file << " " << seen.name().toStdString();
        EXPECT_EQ(renderer->PreferredAspectRatio(), one.aspect) << one.file;
    }
}
