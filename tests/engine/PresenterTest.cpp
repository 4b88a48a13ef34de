// What the kinds of renderers show: colours, turned films, layers and shaders.
#include "Bench.h"

#include "engine/renderers/RendererOptions.h"
#include "platform/text/Files.h"
#include "video/VideoOptions.h"
#include "video/presenters/MixedBitmap.h"
#include "video/presenters/PresenterOptions.h"

#include <QColor>
#include <QDeadlineTimer>
#include <QtEndian>

namespace {

// This is the 0xC87828 of the generated films. The expected colours in the tests are worked out
// from it, so the two have to change together.
constexpr QRgb orange = qRgb(200, 120, 40);

QString OrangeFilm()
{
    // The picture is converted with the BT.709 matrix and the stream is tagged with the same one.
    // If conversion and tag disagreed, the decoded colour would drift away from orange.
    return Media("orange.mkv",
        "-f lavfi -i color=0xC87828:s=320x240:r=25:d=60,format=rgb24 -vf scale=out_color_matrix=bt709 -pix_fmt "
        "yuv420p10 "
        "-colorspace bt709 -c:v libx264 -preset ultrafast");
}

class Showing : public Bench {
public:
    using Bench::Bench;

    bool Opens(const QString& film)
    {
        Opening->PlayEntry(film);
        // Playing alone isn't enough, as the first frame may come later. Kinds that show no frame
        // can't pass here, so their test calls Plays directly.
        return Plays(film) && Until([&] { return Shown().plane[0]; });
    }
    bool Chooses(int kind)
    {
        // Holding the old presenter keeps it alive, so a new one can't turn up at the same address
        // and look unchanged. Going to a kind without a presenter counts as a change too.
        const auto before = Presenter();
        Renderers->ChooseKind(kind);
        return Playback->Graph()->Settle() && Until([&] { return Presenter() != before; });
    }
    // The default point is the middle of the 640 by 360 area that Patch covers.
    testing::AssertionResult Shows(QRgb color, QPoint at = { 320, 180 })
    {
        // Declared outside the lambda, so that a failure names the last colour grabbed.
        QRgb seen = 0;
        const auto isNear = [&] {
            seen = Renderers->PictureScreen->Grab().pixel(at);
            // The worst channel decides: for a red of 200, anything from 197 to 203 passes, which
            // leaves room for rounding in YUV conversion and blending.
            return std::max({ std::abs(qRed(seen) - qRed(color)), std::abs(qGreen(seen) - qGreen(color)),
                       std::abs(qBlue(seen) - qBlue(color)) })
                <= 3;
        };
        return testing::AssertionResult(Until(isNear)) << QColor(seen).name().toStdString();
    }
    Frame Shown() const { return Renderers->PictureScreen->Shown(); }
    std::shared_ptr<TPresenter> Presenter() const { return Renderers->Presentation.ShownPresenter(); }
};

TPresenter::TPieces Patch(QRgb color)
{
    // The few pixels are stretched over the whole target rectangle. The format is premultiplied,
    // which changes nothing for the opaque colours passed here.
    QImage picture(8, 8, QImage::Format_ARGB32_Premultiplied);
    picture.fill(color);
    return { { picture, { 0, 0, 640, 360 } } };
}

// The same film, marked with another matrix: ISO/IEC 14496-12, 8.3.2.
QString Marked(const QString& film, std::array<int, 4> matrix)
{
    QByteArray bytes = *ReadFile(film);
    // The matrix begins 44 bytes after the start of the box type, provided that the header is of
    // version 0 with its 32-bit times. The last such box is taken, which is the right one in a
    // film with a single track.
    char* const stored = bytes.data() + bytes.lastIndexOf("tkhd") + 44;
    QString name = "marked";
    for (const auto& [from, to] : { std::pair(0, 0), { 1, 1 }, { 2, 3 }, { 3, 4 } }) {
        // The four values go to places 0, 1, 3 and 4 of the stored three by three matrix, as
        // big-endian 16.16 numbers: -1 becomes 0xFFFF0000. They also go into the name, so { 0, 1,
        // -1, 0 } gives "marked01-10" and each matrix gets a file of its own.
        qToBigEndian<qint32>(matrix[size_t(from)] * 0x10000, stored + 4 * to);
        name += QString::number(matrix[size_t(from)]);
    }
    return Text(name + film.section('/', -1), bytes);
}

// Copies row by row because the pitch may be wider than the picture, and padding would spoil a
// comparison. It expects three separate planes with chroma halved both ways, so it doesn't suit
// interleaved formats.
QByteArray PlanesOf(const Frame& frame, int bytesOfPixel)
{
    QByteArray bytes;
    for (int i = 0; i < 3; i++) {
        const QSize size = i ? frame.size / 2 : frame.size;
        for (int y = 0; y < size.height(); y++)
            bytes.append(
                reinterpret_cast<const char*>(frame.plane[i] + y * frame.pitch[i]), size.width() * bytesOfPixel);
    }
    return bytes;
}

} // namespace

TEST(Presenters, EveryKindShowsTheColoursAndItsLayers)
{
    Showing bench;
    ASSERT_TRUE(bench.Opens(OrangeFilm()));
    auto& colors = bench.Player.Options<TOverlayColorOptions>();
    // Has no effect until OverlayControlUse is set. It then halves each channel: 200, 120, 40
    // become 100, 60, 20.
    colors.OverlayContrast.Set(5000);
    for (int kind = 0; kind < 17; kind++) {
        SCOPED_TRACE(kind);
        ASSERT_TRUE(bench.Chooses(kind));
        bench.Renderers->PictureScreen->Clear();
        EXPECT_TRUE(bench.Shows(orange)); // and nothing of the kind before
        if (TPicturePath::Kinds()[size_t(kind)].Frames == TRendererKind::AsDecoded) {
            EXPECT_EQ(bench.Shown().format, AV_PIX_FMT_YUV420P10);
        }
        colors.OverlayControlUse.Set(true);
        EXPECT_TRUE(bench.Shows(qRgb(100, 60, 20)));
        colors.OverlayControlUse.Set(false);

        const auto presenter = bench.Presenter();
        constexpr QRgb red = qRgb(255, 0, 0), green = qRgb(0, 255, 0), blue = qRgb(0, 0, 255);
        // The three patches are opaque and cover the same area, so the colour seen tells which
        // layer is on top. They aren't removed afterwards: the next kind brings another presenter,
        // which must show plain orange first.
        presenter->SetOsdLayer(0, Patch(red));
        presenter->SetCaptionLayer(0, Patch(green));
        presenter->SetCaptionLayer(2, Patch(blue));
        EXPECT_TRUE(bench.Shows(kind == 14 ? blue : red)); // the outside renderer stacks them the other way round
    }
}

// The interface looks at the graph while the graph's thread rewires it.
TEST(Presenters, AFilmStaysAFilmHoweverQuicklyTheKindChanges)
{
    Showing bench;
    ASSERT_TRUE(bench.Opens(OrangeFilm()));
    for (int round = 0; round < 60; round++) {
        const auto before = bench.Presenter();
        bench.Renderers->ChooseKind(round % 2 ? 14 : 15);
        // Chooses would wait until the graph has settled. Here events are processed in the middle
        // of the change, and IsFilm has to hold after every turn.
        for (QDeadlineTimer limit(15'000); bench.Presenter() == before && !limit.hasExpired();) {
            bench.Playback->Graph()->Notify({ EC_VIDEO_SIZE_CHANGED }); // late news of the renderer before
            QCoreApplication::processEvents();
            ASSERT_TRUE(bench.Player.Now.IsFilm) << round;
        }
    }
    EXPECT_TRUE(bench.Shows(orange));
}

TEST(Presenters, SurfacesBlendOnAPausedPicture)
{
    Showing bench;
    ASSERT_TRUE(bench.Opens(OrangeFilm()));
    // No new frames arrive from here on, so each change of a layer has to repaint the held picture
    // by itself.
    bench.Playback->PausePlayback();
    const auto presenter = bench.Presenter();

    // Half of the film shines through; what is larger than the surface is cut off.
    presenter->LockCaptionLayer(1)->FillRectColor(0, 0, 640, 360, 0x80000064);
    presenter->UnlockCaptionLayer(1, { 5000, 5000 }, { 0, 0, 5000, 5000 });
    // The fill is premultiplied: its blue of 100 is added whole to half of the film, 40 / 2 + 100
    // = 120, while red and green are just halved.
    EXPECT_TRUE(bench.Shows(qRgb(100, 60, 120)));

    EXPECT_EQ(presenter->BitmapState(), S_OK);
    presenter->LockBitmap()->FillRectColor(0, 0, 10, 10, 0xFF00C800);
    EXPECT_EQ(presenter->UnlockBitmap(128, { 0, 0, 10, 10 }, { 300, 160, 40, 40 }), S_OK);
    // Only green differs from the check before: 200 at an alpha of 128 out of 255 adds 100 to the
    // 60.
    EXPECT_TRUE(bench.Shows(qRgb(100, 160, 120)));
    // Otherwise the caption would go on tinting the checks below.
    presenter->SetCaptionLayer(1, nullptr, {});

    TPixels keyed(64, 36); // black, but for its right half
    keyed.FillRectColor(32, 0, 32, 36, 0xFFFFFF);
    TMixedBitmap bitmap(presenter);
    bitmap.SetUseSurface(false);
    bitmap.LoadFromPixels(keyed);
    bitmap.SetSourceRect({ 0, 0, 64, 36 });
    // The position is given in fractions, so the strip starts at 0.8 of the height, row 288 of
    // 360. At half strength white gives 200 / 2 + 128 = 228. The black half lets the film through,
    // and the middle of the picture lies above the strip.
    bitmap.SetDestination(0, 0.8f, 1, 1, 0.5f);
    EXPECT_TRUE(bench.Shows(qRgb(228, 188, 148), { 500, 330 }));
    EXPECT_TRUE(bench.Shows(orange, { 100, 330 }));
    EXPECT_TRUE(bench.Shows(orange));
}

TEST(Presenters, ShadersRunInOrderAndABrokenOneIsNamed)
{
    SetFoldersForTests(Folder() + "/program", Folder() + "/user");
    const auto write = [](const char* name, const QByteArray& result) {
        // A failed ASSERT leaves only this lambda, which therefore has to return nothing.
        ASSERT_TRUE(MakeFolders(UserFolder() + "Shader"));
        ASSERT_TRUE(WriteFile(UserFolder() + "Shader/" + name,
            "sampler s0 : register(s0);\nfloat4 main(float2 at : TEXCOORD0) : COLOR { float4 c = tex2D(s0, at); return "
                + result + "; }"));
    };
    write("invert.txt", "1 - c");
    write("half.txt", "c / 2");
    // An undeclared name, so compiling fails with a message that quotes it.
    write("broken.txt", "nothing");

    Showing bench;
    auto& options = bench.Player.Options<TVideoOptions>();
    options.CurrentPixelShader.Set("invert.txt");
    ASSERT_TRUE(bench.Opens(OrangeFilm()));
    EXPECT_TRUE(bench.Shows(qRgb(55, 135, 215)));

    // Missing files are passed over and the rest run in the order listed: 200 is halved to 100,
    // then inverted to 155. The other way round it would end near 27.
    options.CombinePixelShader.Set("missing.txt\r\nhalf.txt\r\nmissing.txt\r\ninvert.txt");
    options.CurrentPixelShader.Set("_*ShaderCombine*_");
    EXPECT_TRUE(bench.Shows(qRgb(155, 195, 235)));
    ASSERT_TRUE(bench.Chooses(2)); // which has none
    EXPECT_TRUE(bench.Shows(orange));
    ASSERT_TRUE(bench.Chooses(16));
    EXPECT_TRUE(bench.Shows(qRgb(155, 195, 235)));

    options.CurrentPixelShader.Set("broken.txt");
    // The message has to name both the file and the word the compiler stumbled over. The film is
    // then shown without a shader, and the next valid one works again.
    EXPECT_TRUE(bench.Until([&] { return !bench.Messages.filter("broken.txt").filter("nothing").isEmpty(); }));
    EXPECT_TRUE(bench.Shows(orange));
    options.CurrentPixelShader.Set("half.txt");
    EXPECT_TRUE(bench.Shows(qRgb(100, 60, 20)));
    options.CurrentPixelShader.Set("missing.txt");
    EXPECT_TRUE(bench.Shows(orange));
}

TEST(Presenters, AMarkedFilmStandsAsFfmpegShowsIt)
{
    const std::array<int, 4> matrices[] = { { 0, 1, -1, 0 }, { 0, -1, 1, 0 }, { -1, 0, 0, -1 }, { -1, 0, 0, 1 },
        { 1, 0, 0, -1 }, { 0, 1, 1, 0 }, { 0, -1, -1, 0 } };
    Showing bench([](TSettingsKey area) { area.WriteInteger("DoubleSampling", 2); }); // small as it is
    bool isFastest = false;
    for (const QString format : { "yuv420p", "yuv420p10le" }) {
        // A single frame is repeated, so whichever is on show can be compared with the first that
        // ffmpeg writes. The chroma planes are 171 by 107, odd in both directions, which puts the
        // turning of edges to the test.
        const QString film = Media(format + ".mp4",
            "-f lavfi -i testsrc=s=342x214:r=1:d=1,loop=30:1 -c:v libx264 -qp 0 -preset ultrafast -pix_fmt " + format);
        for (const auto& matrix : matrices) {
            const QString marked = Marked(film, matrix);
            SCOPED_TRACE(marked.toStdString());
            bench.Opening->EnterIdleState();
            // Seven matrices are an odd number, so the second format starts with the opposite
            // value and each matrix is tried in both modes.
            bench.Renderers->Options.FastestMode.Set(isFastest = !isFastest);
            ASSERT_TRUE(bench.Opens(marked));
            // A first value of zero means that the axes are swapped, and width and height with
            // them.
            EXPECT_EQ(bench.Player.Now.ShownSize, matrix[0] ? QSize(342, 214) : QSize(214, 342));
            // By default ffmpeg applies the matrix itself, and rawvideo has the planes one after
            // another without padding, just as PlanesOf lays them out.
            const QByteArray expected = Shell("ffmpeg -v error -i '" + marked + "' -frames 1 -f rawvideo -");
            EXPECT_TRUE(PlanesOf(bench.Shown(), format == "yuv420p" ? 1 : 2) == expected);
        }
    }
    ASSERT_TRUE(bench.Chooses(5)); // it isn't turned twice
    EXPECT_EQ(bench.Presenter()->GetVideoSize(), QSize(214, 342));
}

TEST(Presenters, AFilmThatTheKindRefusesGoesToTheReplacement)
{
    Showing bench;
    int questions = 0;
    bench.Renderers->Presentation.AskForReplacement = [&] { questions++; };
    auto& options = bench.Player.Options<TPresenterOptions>();
    ASSERT_TRUE(bench.Opens(
        Marked(Media("turned.mp4", "-f lavfi -i color=0xC87828:s=320x240:d=60 -preset ultrafast"), { 0, 1, -1, 0 })));
    const auto graph = bench.Playback->Graph();
    graph->Later([](FilterGraph& graph) { graph.SetConnector(nullptr); }); // nobody finds a converter
    options.VMRForceRGB.Set(true);
    bench.Renderers->Options.VideoTransType.Set(TRendererOptions::Never);
    // This succeeds although kind 5 is refused, because the replacement changes the presenter as
    // well.
    ASSERT_TRUE(bench.Chooses(5));
    EXPECT_TRUE(graph->FindByName("Video Renderer"));
    // Setting the option is enough to swap the replacement in the running graph; no kind is chosen
    // again.
    options.ReplaceOverlayMixerRen.Set(7);
    EXPECT_TRUE(bench.Until([&] { return graph->FindByName("Enhanced Video Renderer") && graph->Settle(); }));
    // Lets a question that is still queued arrive, so that a second one would be counted.
    QCoreApplication::processEvents();
    EXPECT_EQ(questions, 1);
    bench.Renderers->PictureScreen->Clear();
    EXPECT_TRUE(bench.Shows(orange));
}

TEST(Presenters, NullKindsShowNothingAndTakeTheFilmsTime)
{
    for (const int kind : { 17, 18 }) {
        SCOPED_TRACE(kind);
        Showing bench([&](TSettingsKey area) { area.WriteInteger("VideoRenderDevice", kind); });
        const QuickClock quick(10);
        const QString film =
            Media("silent.mkv", "-f lavfi -i testsrc=s=160x120:r=25:d=8 -c:v libx264 -preset ultrafast");
        const Time started = MachineTime();
        // Opens would wait in vain for a frame here.
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        EXPECT_FALSE(bench.Presenter());
        EXPECT_TRUE(bench.Until([&] { return !bench.Player.Now.IsRunning; }));
        // Frames that nobody shows must still be held until they are due, or the eight seconds
        // would pass as fast as the decoder runs. The 100 milliseconds allow for the edges of the
        // measurement.
        EXPECT_GE(MachineTime() - started, 8 * second - 100 * millisecond);
        EXPECT_FALSE(bench.Shown().plane[0]);

        // A stream that nothing has decoded so far is shown when another kind is chosen.
        bench.Opening->PlayEntry(OrangeFilm());
        ASSERT_TRUE(bench.Plays(OrangeFilm()));
        ASSERT_TRUE(bench.Chooses(3));
        EXPECT_TRUE(bench.Shows(orange));
        ASSERT_TRUE(bench.Chooses(kind));
        EXPECT_TRUE(bench.Shows(qRgb(0, 0, 0)));

        // For that film only.
        bench.Opening->EnterIdleState();
        // Opens needs a frame, which a null kind doesn't give, so its success shows that the last
        // choice ended with the film.
        EXPECT_TRUE(bench.Opens(OrangeFilm()));
    }
}
