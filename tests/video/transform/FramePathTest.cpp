// What the transform makes of a picture, held against what ffmpeg makes of it.
#include "filterbase/PostProcessor.h"
#include "tests/video/transform/Rig.h"
#include "video/transform/Geometry.h"

#include <cmath>
#include <random>

namespace {

double Psnr(const QByteArray& a, const QByteArray& b)
{
    if (a.size() != b.size() || a.isEmpty())
        return 0;
    double sum = 0;
    for (qsizetype i = 0; i < a.size(); i++)
        sum += std::pow(uint8_t(a[i]) - uint8_t(b[i]), 2);
    return 10 * std::log10(255.0 * 255 * double(a.size()) / std::max(sum, 1e-9));
}

using TValues = std::vector<std::pair<const char*, QVariant>>;
void Use(Rig& rig, const TValues& values)
{
    for (const auto& [name, value] : values)
        rig.Settings.Options().Find(QString(name))->Take(value);
}

QByteArray Doubles(std::initializer_list<double> numbers)
{
    return { reinterpret_cast<const char*>(numbers.begin()), qsizetype(numbers.size() * sizeof(double)) };
}

} // namespace

TEST(VideoTransform, WithDefaultSettingsTheScreenGetsTheDecodersOwnPlanes)
{
    for (const auto& [size, pixels] : { std::pair("854x480", "yuv420p"), { "854x480", "yuv420p10le" },
             { "320x240", "yuv422p" }, { "321x241", "yuv444p" }, { "320x240", "bgr0" } }) {
        Rig rig;
        rig.Settings.Options().Reload();
        rig.Open(Pattern(size, pixels));
        EXPECT_TRUE(rig.Decoded()) << size << " " << pixels;
    }
}

TEST(VideoTransform, TurnsFlipsAndMarginsEqualFfmpegs)
{
    const std::pair<TValues, const char*> cases[] = {
        { { { "RotateImage", 1 } }, "transpose=0" },
        { { { "RotateImage", 2 } }, "transpose=1" },
        { { { "RotateImage", 3 } }, "transpose=2" },
        { { { "RotateImage", 4 } }, "transpose=3" },
        { { { "ChangeTBFilter", 1 } }, "vflip" },
        { { { "ScreenReverse", 1 } }, "vflip" },
        { { { "ChangeTBFilter", 1 }, { "RotateImage", 2 } }, "vflip,transpose=1" },
        { { { "DeInterlace", 1 }, { "RotateImage", 2 } }, "pp=li,transpose=1" },
        { { { "LeftSpace", 10 }, { "RightSpace", 6 }, { "TopSpace", 10 }, { "BottomSpacePix", 8 } },
            "pad=336:272:10:24" },
        { { { "BottomSpacePix", 40 }, { "VideoMarginPos", 100 } }, "pad=320:280:0:40" },
        { { { "LeftSpace", -20 }, { "TopSpacePix", -10 }, { "BottomSpace", -10 } }, "crop=300:206:20:10" },
        { { { "RotateImage", 2 }, { "LeftSpace", -40 }, { "TopSpacePix", -20 } }, "transpose=1,crop=200:300:40:20" },
        { { { "LeftSpace", -5000 }, { "RightSpace", -5000 } }, "crop=2:240:318:0" },
        { { { "VideoExtendMode", 1 }, { "ImageExtXScale", Doubles({ 2 }) }, { "ImageExtYScale", Doubles({ 1 }) } },
            "pad=480:240:80:0" },
        { { { "VideoExtendMode", 2 }, { "ImageExtXScale", Doubles({ 2 }) }, { "ImageExtYScale", Doubles({ 1 }) } },
            "crop=320:160:0:40" },
        { { { "VideoExtendMode", 3 }, { "ImageExtXScale", Doubles({ 2 }) }, { "ImageExtYScale", Doubles({ 1, 1 }) } },
            "null" },
        { { { "BrightnessAmp", 128 } }, "\"lutyuv=y='min(val*2,255)'\"" },
        { { { "BrightnessAmp", 128 }, { "BottomSpacePix", 40 } }, "\"lutyuv=y='min(val*2,255)',pad=320:280\"" },
        { { { "PictureProperty", 1 }, { "LumGain", 64 }, { "LumOffset", 20 }, { "Saturation", 0 } },
            "lutyuv=y=val/2+20:u=128:v=128" },
        { { { "PictureProperty", 1 }, { "HUE", 180 } }, "lutyuv=u=256-val:v=256-val" },
        { { { "PictureProperty", 1 }, { "GammaCorrection", 200 } }, "\"lutyuv=y='255*sqrt(val/255)+0.5'\"" },
        { { { "PictureProperty", 1 }, { "HUE", 90 }, { "IgnoreVideoFilter", 1 } }, "null" },
    };
    const QString film = Pattern("320x240", "yuv420p", "lutyuv=y=clipval:u=clipval:v=clipval");
    for (const auto& [values, filters] : cases) {
        if (std::string_view(filters).starts_with("pp=") && !TPostProcessor::IsThere())
            continue; // later systems have no libpostproc, and so no such filter
        Rig rig;
        Use(rig, values);
        rig.Open(film);
        // Its look-up tables end at the limits of the range.
        const bool clips = values[0].first == std::string_view("BrightnessAmp") || QString(filters).contains("sqrt");
        QByteArray made = rig.Bytes(), expected = FirstPicture(film, filters);
        for (QByteArray* bytes : { &made, &expected }) {
            for (char& byte : *bytes)
                byte = clips ? char(std::min<uint8_t>(uint8_t(byte), 235)) : byte;
        }
        EXPECT_TRUE(made == expected) << filters << ": " << Psnr(made, expected) << " dB";
    }
}

TEST(VideoTransform, ResizesAsFfmpegDoesWithThatMethod)
{
    const std::pair<int, const char*> methods[] = { { 0, "fast_bilinear" }, { 1, "bilinear" }, { 2, "bicubic" },
        { 4, "neighbor" }, { 5, "area" }, { 7, "gauss" }, { 8, "sinc" }, { 9, "lanczos" }, { 10, "spline" } };
    for (const auto& [mode, name] : methods) {
        Rig rig;
        Use(rig, { { "DoubleSampling", 1 }, { "ResizeMode", mode }, { "MpNewSizeWidth", 800 } });
        rig.Open(Pattern());
        const QString filters = QStringLiteral("scale=640:480:flags=%1,pad=800:480:80:0").arg(name);
        EXPECT_GT(Psnr(rig.Bytes(), FirstPicture(Pattern(), filters)), 40) << name;
    }
}

TEST(VideoTransform, AnAnamorphicFilmKeepsItsShape)
{
    const TGeometrySettings cases[] = {
        { .Orientation = TOrientation::OfRotateImage(2) },
        { .LeftSpace = 100, .BottomSpace = 20 },
        { .Orientation = TOrientation::OfRotateImage(3), .RightSpace = -100, .TopSpacePix = 60 },
        { .ExtendShape = 2.35 },
        { .ExtendShape = 4.0 / 3, .ExtendCuts = true },
        { .LeftSpace = 64, .Resizing = TGeometrySettings::Always, .NewSize = { 640, 480 } },
        { .Resizing = TGeometrySettings::Always, .NewSizeMode = TTransformOptions::ScaledSize, .NewSizeMul = 1500 },
        { .Resizing = TGeometrySettings::Always, .NewSizeMode = TTransformOptions::ShapedSize, .NewShape = 2 },
    };
    for (const TGeometrySettings& settings : cases) {
        const TGeometry plan = PlanGeometry({ 720, 576 }, { 16, 9 }, settings);
        const double shown = plan.PixelShape() * plan.Video.width() / plan.Video.height();
        EXPECT_NEAR(settings.Orientation.Transposed ? 1 / shown : shown, 16.0 / 9, 0.01) << &settings - cases;
        if (settings.ExtendShape > 0) {
            EXPECT_NEAR(double(plan.Aspect.width()) / plan.Aspect.height(), settings.ExtendShape, 0.01);
        }
    }
}

TEST(VideoTransform, ColoursStayTheFilmsWhenSomethingIsDrawnIn)
{
    const struct {
        const char *Pixels, *Matrix, *Tag, *Range;
        Guid Output = {};
    } cases[] = {
        { "yuv420p", "bt601", "smpte170m", "tv" },
        { "yuv420p", "bt709", "bt709", "pc" },
        { "yuv420p10le", "bt2020", "bt2020nc", "tv" },
        { "yuv422p10le", "bt709", "bt709", "pc" },
        { "yuv444p", "bt709", "bt709", "tv" },
        { "yuv411p", "bt601", "smpte170m", "tv" },
        { "bgr0", "bt601", "rgb", "pc" },
        { "yuv420p10le", "bt2020", "bt2020nc", "pc", MEDIASUBTYPE_RGB32 },
        { "yuv444p", "bt709", "bt709", "pc", MEDIASUBTYPE_YUY2 },
    };
    const QColor film(200, 60, 40), drawn(30, 200, 90);
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.Pixels) + " " + one.Matrix + " " + one.Range);
        Rig rig;
        rig.Open(Media(QStringLiteral("patch%1.mkv").arg(&one - cases),
                     QStringLiteral("-f lavfi -i color=%1:s=320x240:d=0.2,format=rgb24 -vf scale=out_color_matrix=%2:"
                                    "out_range=%3:flags=accurate_rnd,setparams=color_primaries=bt709 -pix_fmt %4 "
                                    "-colorspace %5 -color_range %3 -c:v ffv1")
                         .arg("0x" + film.name().mid(1), one.Matrix, one.Range, one.Pixels, one.Tag)),
            one.Output);
        const auto distance = [&](QPoint at, QColor to) {
            const QColor seen = rig.Shows->Grab().pixelColor(at);
            return std::max({ std::abs(seen.red() - to.red()), std::abs(seen.green() - to.green()),
                std::abs(seen.blue() - to.blue()) });
        };
        EXPECT_LE(distance({ 40, 40 }, film), 3);
        QImage panel(64, 64, QImage::Format_RGB32);
        panel.fill(drawn);
        rig.Transform->Overlays().SetPanelImage(panel, 255);
        ASSERT_TRUE(Rig::Until([&] { return distance({ 160, 120 }, film) > 50; }));
        EXPECT_LE(distance({ 160, 120 }, drawn), 3);
        EXPECT_LE(distance({ 40, 40 }, film), 3);
    }
}

TEST(VideoTransform, Rec709DecidesOnlyForPicturesThatNameNoMatrix)
{
    const QString source = "-f lavfi -i testsrc2=d=0.2 -c:v ffv1 ";
    const std::pair<QString, AVColorSpace> films[] = { { Pattern(), AVCOL_SPC_BT709 },
        { Media("ranged.mkv", source + "-color_range tv"), AVCOL_SPC_BT709 },
        { Media("named.mkv", source + "-colorspace smpte170m"), AVCOL_SPC_SMPTE170M } };
    for (const auto& [film, matrix] : films) {
        SCOPED_TRACE(film.toStdString());
        Rig rig;
        rig.Filters.REC709.Use(true);
        rig.Open(film);
        EXPECT_EQ(rig.Shown().matrix, matrix);
        EXPECT_TRUE(rig.Decoded());
    }
}

TEST(VideoTransform, ALayoutThatIsSwitchedOffComesAsAnother)
{
    for (const char* name : { "Input444P", "ForceInputYV12" }) {
        Rig rig;
        Use(rig, { { name, name == std::string_view("ForceInputYV12") } });
        rig.Open(Pattern("320x240", "yuv444p"));
        EXPECT_EQ(rig.Transform->Facts().InputFormat, "YV12") << name;
    }
}

TEST(VideoTransform, AFilmThatGrowsMidwayPlaysOnWhileItIsResized)
{
    const QString film = Folder() + "/grows.ts";
    Shell("for part in 160x120:0 704x400:0.4; do ffmpeg -v error -f lavfi -i testsrc2=s=${part%:*}:d=0.4 -c:v libx264 "
          "-output_ts_offset ${part#*:} -bf 0 -f mpegts -; done > "
        + film);
    Rig rig;
    Use(rig, { { "DoubleSampling", 1 }, { "MpHoriSizeOnly", 1 } });
    rig.Open(film);
    EXPECT_EQ(rig.Shown().size, QSize(640, 480));
    (void)rig.Graph.Run();
    EXPECT_TRUE(Rig::Until([&] { return rig.Shown().size == QSize(640, 364); }));
}

TEST(VideoTransform, AFilterAboveThatWorksInPlaceKeepsItsBuffers)
{
    class TInPlace : public TransformFilter {
    public:
        TInPlace()
            : TransformFilter("In", "Out")
        {
        }

    protected:
        bool AcceptsInput(const MediaType&) const override { return true; }
        std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
        Result Receive(SampleRef sample) override { return Output().Deliver(std::move(sample)); }
    };
    Rig rig;
    rig.Open(Media("fast.mkv", "-f lavfi -i testsrc2=s=64x64:r=200:d=0.3 -c:v ffv1")); // many wait for their time
    ASSERT_TRUE(Succeeded(rig.Graph.Stop()) && rig.Graph.Settle());
    OutputPin& decoded = *rig.Transform->Input().Peer();
    const auto between = std::make_shared<TInPlace>();
    ASSERT_TRUE(Succeeded(rig.Graph.Disconnect(decoded)) && Succeeded(rig.Graph.Add(between, "Between"))
        && Succeeded(rig.Graph.ConnectDirect(decoded, between->Input()))
        && Succeeded(rig.Graph.ConnectDirect(between->Output(), rig.Transform->Input())));
    (void)rig.Graph.Run();
    EXPECT_TRUE(Rig::Until([&] { return rig.Transform->Facts().Frames == 60; }));
}

// For the sanitizers above all.
TEST(VideoTransform, SurvivesRandomSettingsSeeksAndSizes)
{
    const struct {
        const char* Name;
        int Least, Most;
    } settings[] = { { "RotateImage", 0, 4 }, { "ChangeTBFilter", 0, 1 }, { "ScreenReverse", 0, 1 },
        { "LeftSpace", -400, 99 }, { "RightSpace", -400, 99 }, { "TopSpace", -120, 30 }, { "BottomSpacePix", -99, 99 },
        { "VideoMarginPos", 0, 100 }, { "VideoExtendMode", -1, 8 }, { "DoubleSampling", 0, 2 },
        { "ResizeMode", -1, 13 }, { "ResizeInterlace", 0, 2 }, { "MpNewSizeMode", 0, 2 }, { "MpNewSizeMul", 0, 1100 },
        { "MpKeepOrgRate", 0, 1 }, { "MpNewSizeWidth", 0, 700 }, { "MpHoriSizeOnly", 0, 1 },
        { "MpLumBlurParam", -9, 200 }, { "MpCromSharpenParam", -9, 200 }, { "MpLanczosParam", -1, 12 },
        { "SmWarpHParam", 0, 3000 }, { "VideoAlign", 120, 130 }, { "PictureProperty", 0, 1 },
        { "GammaCorrectionG", 0, 400 }, { "GeFYV12Fix", 0, 1 }, { "Output_YV12", 0, 1 }, { "OutputYUY2", 0, 1 },
        { "HQYV12RGB", 0, 1 } };
    std::mt19937 random(15);
    const auto between = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
    QImage cells(42, 24, QImage::Format_RGB32);
    cells.fill(Qt::gray);
    std::vector<std::pair<const char*, const char*>> films { { "2x2", "yuv420p" }, { "3x5", "yuv444p" },
        { "321x241", "yuv420p" }, { "66x34", "gray" }, { "100x60", "yuv410p" }, { "7680x18", "yuv420p10le" },
        { "18x4320", "bgr0" } };
    if (qEnvironmentVariableIsSet("VIDEO_RANDOM_8K")) // it takes minutes
        films = { { "7680x4320", "yuv420p" } };
    for (const auto& [size, pixels] : films) {
        Rig rig;
        Use(rig, { { "ImageExtXScale", Doubles({ 4, 0, 16 }) }, { "ImageExtYScale", Doubles({ 3, 1, 0, 1 }) } });
        rig.Open(Pattern(size, pixels));
        TOverlays& overlays = rig.Transform->Overlays();
        overlays.WithControls([&](auto& controls) { controls.SetPictures({ cells, {}, cells, cells, cells, {} }); });
        for (int round = 0; round < 25; round++) {
            for (const auto& setting : settings) {
                const bool isHuge = QByteArray(size).size() > 6 && setting.Name == std::string_view("MpNewSizeMode");
                if (between(0, 3) == 0 && !isHuge)
                    Use(rig, { { setting.Name, between(setting.Least, setting.Most) } });
            }
            overlays.DrawOsdText({ between(-50, 400), between(-50, 400) }, "A text", Qt::yellow);
            overlays.WithControls([&](TPictureControls& controls) {
                controls.Status = { between(0, 9), between(0, 9), between(0, 100) };
                controls.HitTestTitleBar({ between(0, 50), 0 }, round % 2);
                controls.HitTestControlPanel({ between(0, 50), rig.Shown().size.height() - 1 });
            });
            const int64_t before = rig.Transform->Facts().Passed;
            (void)(between(0, 1) ? rig.Graph.Run() : rig.Graph.Pause());
            (void)rig.Graph.Seek(between(0, 200) * millisecond);
            ASSERT_TRUE(Rig::Until([&] { return rig.Transform->Facts().Passed > before; })) << size << " " << round;
        }
    }
}

TEST(VideoTransform, DeinterlacingLeavesLaterFilmsAloneThatDontNeedIt)
{
    const auto film = [](const char* name, const char* how) {
        return Media(
            name, QStringLiteral("-f lavfi -i testsrc2=s=320x240:r=25:d=0.4 -x264-params interlaced=%1").arg(how));
    };
    const struct {
        QString Film;
        bool WasOn, IsUntouched;
    } cases[] = {
        { film("woven.mkv", "1"), true, false }, { film("whole.mkv", "0"), true, true },
        { film("whole.mkv", "0"), false, false }, // switched on for this one, whatever it says
    };
    for (const auto& one : cases) {
        Rig rig;
        rig.Filters.DeInterlace.Use(one.WasOn);
        rig.Transform = std::make_shared<TVideoTransform>(TFilterContext { &rig.Settings });
        rig.Open(one.Film);
        rig.Filters.DeInterlace.Set(1);
        rig.Transform->RedrawFrame();
        EXPECT_TRUE(Rig::Until([&] { return !rig.Decoded() != one.IsUntouched; })) << &one - cases;
    }
}
