#include "filterbase/PostProcessor.h"
#include "tests/Media.h"
#include "tests/video/filters/Clip.h"
#include "video/filters/PostProcessPass.h"
#include "video/transform/FramePath.h"

#include <cmath>
#include <random>

namespace {

constexpr QSize usual(328, 240); // rows have padding

TClip Made(const QString& graph, int count = 6)
{
    return { usual,
        Shell(QString("ffmpeg -v error -f lavfi -i \"%1\" -frames:v %2 -pix_fmt yuv420p -f rawvideo -")
                  .arg(graph)
                  .arg(count)) };
}

TClip ByFfmpeg(const TClip& clip, const QString& filter)
{
    return { clip.Size,
        Shell("ffmpeg -v error " + clip.AsInput() + " -i - -vf \"" + filter + "\" -fps_mode passthrough -f rawvideo -",
            clip.Bytes) };
}

const TClip& Noisy()
{
    static const TClip clip = Made("testsrc2=s=328x240,noise=alls=12:allf=t");
    return clip;
}

TClip Flat(QSize size, char value, int count = 1)
{
    TClip clip { size, {} };
    clip.Bytes.fill(value, clip.PictureBytes() * count);
    return clip;
}

struct TDifference {
    int Most = 0;
    double Decibels = 0;
};

TDifference Between(const TClip& a, const TClip& b, int border = 8, int firstPicture = 0)
{
    EXPECT_EQ(a.Count(), b.Count());
    const auto first = MakePlanar(a.Size), second = MakePlanar(a.Size);
    TDifference difference;
    double squares = 0, count = 0;
    for (int i = firstPicture; i < std::min(a.Count(), b.Count()); i++) {
        a.Read(i, *first);
        b.Read(i, *second);
        for (size_t k = 0; k < 3; k++) {
            const TPixelPlane p = PlanesOf(*first)[k], q = PlanesOf(*second)[k];
            for (int y = border; y < p.Height - border; y++) {
                for (int x = border; x < p.Width - border; x++, count++) {
                    const int by = Distance(p.Row(y)[x], q.Row(y)[x]);
                    difference.Most = std::max(difference.Most, by);
                    squares += by * by;
                }
            }
        }
    }
    difference.Decibels = 10 * std::log10(255 * 255 * count / squares);
    return difference;
}

int LumaAt(const TClip& clip, int x, int y, int picture = 0)
{
    return uint8_t(clip.Bytes[picture * clip.PictureBytes() + y * clip.Size.width() + x]);
}

QString Kernel(const QString& weights, const QString& factor, const QString& planes = "012")
{
    QStringList options;
    for (const QChar plane : planes)
        options << QString("%1m='%2':%1rdiv=%3").arg(plane, weights, factor);
    return "convolution=" + options.join(':');
}

// Later systems have no libpostproc, and so ffmpeg has no such filter there.
bool CanTry(const QString& filter) { return !filter.startsWith("pp=") || TPostProcessor::IsThere(); }

} // namespace

TEST(PictureFilters, AgreeWithFfmpeg)
{
    const QString sharpen = "-1 -1 -1 -1 16 -1 -1 -1 -1";
    const std::tuple<QString, QString, int> cases[] = {
        { "ChangeLRFilter", "hflip", 0 }, { "InverseFilter", "lutyuv=y=255-val:u=255-val:v=255-val", 0 },
        { "GrayScaleFilter", "lutyuv=y=val:u=128:v=128", 0 },
        { "LowPassFilter", Kernel("1 1 1 1 1 1 1 1 1", "1/9"), 1 },
        { "HighPassFilter", Kernel("-1 -1 -1 -1 9 -1 -1 -1 -1", "1"), 0 },
        { "SharpenFilter", Kernel(sharpen, "1/8"), 1 }, { "MeanFilterUV", Kernel(sharpen, "1/8", "12"), 1 },
        { "MeanFilterY", Kernel("0 1 0 1 2 1 0 1 0", "1/6", "0"), 1 },
        { "LaplaceFilter", Kernel("-1 -1 -1 -1 8 -1 -1 -1 -1", "1") + ",lutyuv=y=val:u=128:v=128", 0 },
        { "EdgeFindFilter", Kernel("1 1 1 1 -2 1 -1 -1 -1", "1") + ",lutyuv=y=val:u=128:v=128", 0 },
        { "EdgeEnhanceFilter", Kernel("0 -1 0 -1 5 -1 0 -1 0", "1"), 0 },
        { "ColorEmbossFilter", Kernel("1 0 1 0 0 0 1 0 -2", "1"), 0 },
        { "Soften BlurStrength=128", Kernel("1 1 1 1 10 1 1 1 1", "1/18", "0"), 1 }, { "DeInterlace=1", "pp=li", 0 },
        { "DeInterlace=2", "pp=lb", 0 }, { "DeInterlace=3", "pp=ci", 0 }, { "DeInterlace=5", "pp=md", 0 },
        { "DeInterlace=6", "pp=fd", 0 },
        { "ImageOffset LumOffsetX=-4 LumOffsetY=6 ChromOffsetX=-2 ChromOffsetY=3", "crop=324:234:4:0,pad=328:240:0:6",
            0 },
        { "LevelControl FullLuma OnlyLuma LevelInMin=40 LevelInMax=200 LevelGamma=200",
            "lutyuv=y='255*sqrt(clip((val-40)/160,0,1))':u=val:v=val", 1 },
        { "InverseFilter GrayScaleFilter", "lutyuv=y=255-val:u=127:v=127", 0 }, // grey comes first
    };
    for (const auto& [ours, theirs, most] : cases) {
        if (!CanTry(theirs))
            continue;
        EXPECT_LE(Between(Noisy().With(ours), ByFfmpeg(Noisy(), theirs)).Most, most) << qPrintable(ours);
    }

    const TClip denoised = ByFfmpeg(Noisy(), "hqdn3d=2:1.5:3:2.25");
    EXPECT_GT(Between(Noisy().With("Denoise3DUse"), denoised).Decibels, 60);
    if (const QString deblocker = "pp='ha|128|7/va|128|7/dr/fq|5'"; CanTry(deblocker)) {
        EXPECT_GT(Between(Noisy().With("PostProcessMode"), ByFfmpeg(Noisy(), deblocker)).Decibels, 50);
    }
}

TEST(PictureFilters, LookTheSameWithoutLibpostproc)
{
    if (!TPostProcessor::IsThere())
        GTEST_SKIP() << "It isn't here to be compared with.";
    constexpr int identical = 100;
    const std::pair<QString, int> cases[] = {
        { "DeInterlace=1", identical },
        { "DeInterlace=2", identical },
        { "DeInterlace=3", identical },
        { "DeInterlace=5", identical },
        { "DeInterlace=6", identical },
        { "PostProcessMode=2 LumDering=0 ChromDering=0", identical },
        { "PostProcessMode", 48 },
        { "PostProcessMode PostProcAccDeBlk=0", 48 },
        { "PostProcessMode PPPreset=0 TempDeNoise", 48 },
        { "PostProcessMode LumLevelFix", 48 },
        { "PostProcessMode LumLevelFix FullYRange=0", 48 },
    };
    for (const TClip& film : { Noisy(), TClip { { 131, 97 }, Noisy().Bytes.first(131 * 97 * 9) } }) {
        for (const auto& [values, least] : cases) {
            const TFilterChoice choice = ChoiceOf(values);
            const auto with = [&](bool hasLibrary) {
                TPostProcessPass pass(hasLibrary);
                TClip result { film.Size, {} };
                const auto picture = MakePlanar(film.Size), work = MakePlanar(film.Size);
                for (int i = 0; i < film.Count(); i++) {
                    film.Read(i, *picture);
                    pass.PostProcessPicture(*work, *picture, *choice.Settings, {});
                    result.Add(*picture);
                }
                return result;
            };
            const int border = values.startsWith("DeInterlace") ? 0 : 8; // where a block's edge lacks neighbours
            EXPECT_GE(Between(with(false), with(true), border).Decibels, least) << qPrintable(values);
        }
    }
}

TEST(PictureFilters, ChangeNothingWhereNothingIsAsked)
{
    for (const char* values : { "", "SharpenMode=5 DeInterlace=8 PictureProperty", "IgnoreVideoFilter InverseFilter" })
        EXPECT_FALSE(ChoiceOf(values).HasWork()) << values;
    for (const char* values : { "Soften BlurStrength=1", "SharpenMode=1 XSharpenThreshold=0",
             "SharpenMode=2 USharpenStrength=0", "Denoise3DUse Denoise3DLum=0 Denoise3DCrom=0 Denoise3DTime=0",
             "PostProcessMode PPPreset=7", "LevelControl LevelInMin=0 LevelInMax=255" })
        EXPECT_EQ(Between(Noisy().With(values), Noisy(), 0).Most, 0) << values;
}

TEST(PictureFilters, DeinterlacersRemoveCombs)
{
    const TClip film =
        Made("color=gray:s=328x240:r=50,format=yuv420p,geq=lum='if(between(X-6*N,40,100)*between(Y,60,180),"
             "235,90+40*sin(X*1.3)*sin(Y*1.9))':cb=128:cr=128",
            12);
    const TClip woven = ByFfmpeg(film, "tinterlace=interleave_top"), upper = ByFfmpeg(film, "select='not(mod(n,2))'");
    const auto combs = [](const TClip& clip) {
        int count = 0;
        for (int y = 64; y < 176; y++) {
            for (int x = 0; x < usual.width(); x++) {
                const int here = LumaAt(clip, x, y, 3);
                count += here - LumaAt(clip, x, y - 1, 3) > 90 && here - LumaAt(clip, x, y + 1, 3) > 90;
            }
        }
        return count;
    };
    EXPECT_GT(combs(woven), 500);
    for (const char* values : { "DeInterlace=1", "DeInterlace=2", "DeInterlace=3", "DeInterlace=4", "DeInterlace=5",
             "DeInterlace=6", "DeInterlace=7", "DeInterlace=7 TomsMoVertF TomsMoSearchF=30" })
        EXPECT_EQ(combs(woven.With(values)), 0) << values;
    EXPECT_GT(Between(woven.With("DeInterlace=7"), upper, 8, 1).Decibels,
        Between(woven.With("DeInterlace=1"), upper, 8, 1).Decibels + 3);
}

TEST(PictureFilters, DeblockersHalveTheBlocks)
{
    const TClip coded = Made(
        "movie=" + Media("blocks.avi", "-f lavfi -i mandelbrot=s=328x240,gblur=sigma=2 -frames:v 3 -c:v mpeg4 -q:v 25"),
        3);
    const auto blocks = [](const TClip& clip) {
        const QString command =
            "ffmpeg -v error " + clip.AsInput() + " -i - -vf blockdetect,metadata=print:file=- -f null -";
        return Shell(command + " | awk -F= '/^lavfi.block=/ { sum += $2 } END { print sum }'", clip.Bytes).toDouble()
            / clip.Count();
    };
    const double before = blocks(coded);
    ASSERT_GT(before, 2);
    for (const QString values : { "PostProcMPlayer", "PostProcNic", "XVIDPostProcess XVIDPPDeringY", "FastSppDeblocker",
             "SPPDeblocker", "PP7Deblocker" }) {
        EXPECT_LT(blocks(coded.With("PostProcessMode PostProcMPlayer=0 " + values)), before / 2) << qPrintable(values);
    }

    // The decoder's quantisers take the place of the constant ones.
    for (const QString values : { "PostProcMPlayer", "PostProcNic", "SPPDeblocker" }) {
        const QString chosen = "PostProcessMode PostProcMPlayer=0 " + values;
        TFilterPasses passes;
        passes.Quantisers = { 21, true, std::vector<uint8_t>(21 * 15, 40) };
        const TClip constant = coded.With(chosen + " DeBlockStrenth_1=1024 SPPQuantization=20");
        EXPECT_EQ(Between(coded.Through(passes, ChoiceOf(chosen)), constant).Most, 0) << qPrintable(values);
    }
}

TEST(PictureFilters, SharpenersSteepenAnEdgeAndLeaveFlatsFlat)
{
    const TClip edge = Made("color=s=328x240,format=yuv420p,geq=lum='125+75*tanh((Y-100.3)/2)':cb=128:cr=128", 1);
    const auto steepest = [](const TClip& clip) {
        int most = 0;
        for (int y = 90; y < 110; y++)
            most = std::max(most, LumaAt(clip, 100, y + 1) - LumaAt(clip, 100, y));
        return most;
    };
    for (const char* values : { "SharpenMode=1", "SharpenMode=2", "SharpenMode=3 MSharpenThreshold=240",
             "SharpenMode=4", "UseWarSharpen WarSharpenMode=0", "UseWarSharpen" }) {
        const TClip sharp = edge.With(values);
        EXPECT_GT(steepest(sharp), steepest(edge)) << values;
        for (int i = 10; i < 60; i++)
            EXPECT_EQ(LumaAt(sharp, 3 * i, i), LumaAt(sharp, 10, 10)) << values;
        EXPECT_NEAR(LumaAt(sharp, 10, 10), 50, 1) << values;
    }
}

TEST(PictureFilters, MixInThePictureBeforeButNoneFromBeforeASeek)
{
    for (const char* values : { "MotionBlur", "Denoise", "Denoise3DUse", "Denoise3DUse Denoise3DHQ=0" }) {
        for (const bool seeks : { false, true }) {
            TFilterPasses passes;
            Flat(usual, 103, 10).Through(passes, ChoiceOf(values));
            if (seeks)
                passes.Forget();
            const int next = LumaAt(Flat(usual, 100).Through(passes, ChoiceOf(values)), 50, 50);
            EXPECT_TRUE(seeks ? next == 100 : next > 100 && next <= 103) << values << ": " << next;
        }
    }
}

TEST(PictureFilters, PaddingIsNotMeasured)
{
    const TClip bright = Flat({ 66, 120 }, 60, 40); // nearly half of each row is black padding
    EXPECT_EQ(LumaAt(bright.With("AutoLevelFilter"), 5, 5, 39), 60);
    EXPECT_GT(LumaAt(Flat({ 66, 120 }, 30, 40).With("AutoLevelFilter"), 5, 5, 39), 36);
    const TClip histogram = Flat({ 66, 120 }, 60).With("HistogramFilter IgnoreVideoFilter");
    EXPECT_EQ(LumaAt(histogram, 0, 119), 0);
    EXPECT_EQ(LumaAt(histogram, 0, 118), 60);
    EXPECT_NEAR(LumaAt(Flat({ 130, 120 }, 60, 40).With("LevelControl AutoInLevel FullLuma"), 5, 5, 39), 124, 4);
    const TClip deblocked = Flat({ 131, 120 }, 60).With("PostProcessMode PostProcMPlayer=0 FastSppDeblocker");
    EXPECT_EQ(LumaAt(deblocked, 130, 60), 60);
}

TEST(PictureFilters, EachRunsOnceWhicheverPassesThereAre)
{
    const QString values = "InverseFilter DeInterlace=2";
    for (const bool after : { false, true }) {
        TFilterPasses passes;
        const auto picture = MakePlanar(usual);
        TClip result { usual, {} };
        for (int i = 0; i < Noisy().Count(); i++) {
            Noisy().Read(i, *picture);
            if (i % 2 == 0)
                passes.RunFiltersBeforeResize(*picture, ChoiceOf(values, after));
            passes.RunFiltersAfterResize(*picture, ChoiceOf(values, after));
            result.Add(*picture);
        }
        EXPECT_LE(Between(result, Noisy().With(values)).Most, after ? 2 : 0); // the order changes the rounding
    }
}

TEST(PictureFilters, DeinterlacersGetTheColoursOfTheFieldsUnmixed)
{
    constexpr int side = 64;
    std::vector<uint8_t> rows(side * (side + 1));
    for (size_t i = 0; i < rows.size(); i++)
        rows[i] = i / side % 2 ? 200 : 60;
    Frame source;
    source.format = AV_PIX_FMT_YUV422P;
    source.size = { side, side };
    std::fill_n(source.plane, 3, rows.data());
    std::fill_n(source.pitch, 3, side);
    TTransformSettings settings;
    settings.Filters = ChoiceOf("DeInterlace=7");
    TGeometry geometry;
    geometry.Input = geometry.Output = source.size;
    geometry.Video = { {}, source.size };

    const auto working = MakePlanar(source.size);
    ASSERT_TRUE(TFramePath().ProcessFrame(source, true, geometry, settings, *working));
    EXPECT_EQ(PlanesOf(*working)[BluePlane].Row(11)[5], 60); // mixed, it would be 130
}

// What this finds shows best under the address sanitizer.
TEST(PictureFilters, TakeAnyStoredValueAndAnySize)
{
    std::mt19937 random(1);
    TFilterPasses passes;
    for (int round = 0; round < 24; round++) {
        TVideoFilterSettings settings;
        for (TOptionRow* row : settings.Rows()) {
            const int values[] = { INT_MIN, 0, 1, INT_MAX, row->Standard().toInt(), row->Standard().toInt() };
            row->Take(values[random() % std::size(values)]);
        }
        settings.IgnoreVideoFilter.Use(false);
        settings.DeInterlace.Use(round % 8);
        settings.SharpenMode.Use(round % 5);
        settings.WarSharpenMode.Use(round % 2);
        settings.AwarpsharpCM.Use(round % 3);
        for (const QSize size : { QSize(2, 2), { 3, 5 }, { 16, 16 }, { 33, 35 }, { 64, 32 }, { 64, 97 }, { 131, 2 } }) {
            TClip clip = Flat(size, 0, 2);
            std::ranges::generate(clip.Bytes, [&] { return char(random()); });
            EXPECT_EQ(clip.Through(passes, { settings, false }).Count(), 2);
        }
    }
}
