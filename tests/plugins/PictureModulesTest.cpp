/*
 * Plays a generated still film through picture modules and compares the shown frame, sample by
 * sample, with what ffmpeg makes of the same film. TPictureBench opens the film, fetches the
 * reference and polls until both agree or the wait runs out, while the tests switch modules
 * between comparisons. The last test needs no player and calls the host's function table directly.
 */
#include "plugins/dsp/DspPlugIns.h"
#include "plugins/pictures/DScalerPlugIns.h"
#include "plugins/pictures/PluginHost.h"
#include "tests/engine/Bench.h"
#include "tests/plugins/Modules.h"
#include "video/VideoOptions.h"
#include "video/transform/TransformOptions.h"

namespace {

// Both are even, so each 4:2:0 chroma plane is exactly 160 by 120 samples.
constexpr int width = 320, height = 240;

// Plays one picture for as long as it takes.
struct TPictureBench : Bench {
    explicit TPictureBench(const std::function<void(TSettingsKey)>& prepare = {})
        : Bench(prepare)
    {
        Player.Options<TTransformOptions>().DoubleSampling.Use(TTransformOptions::ResizeNever);
        Player.Options<TTransformOptions>().NoMarginCaption.Use(false);
    }

    static QString StillFilm()
    {
        // At 25 frames a second, 0.04 s is a single frame; loop repeats it 5000 times, which lasts
        // about 200 s, and setpts numbers the copies. With -qp 0 the coding is lossless, so a test
        // can ask for a difference of 0.
        return Media("still.mkv",
            QStringLiteral("-f lavfi -i testsrc2=s=%1x%2:r=25:d=0.04,loop=5000:1,setpts=N/25/TB -pix_fmt yuv420p "
                           "-c:v libx264 -preset ultrafast -qp 0 -g 5000")
                .arg(width)
                .arg(height));
    }
    static QByteArray Reference(const QString& filters, const QString& more = {})
    {
        // The film is input 0 and whatever "more" adds becomes input 1. The raw output is Y, U and
        // V without padding, 115200 bytes, the same layout that Shown builds.
        return Shell("ffmpeg -v error -i '" + StillFilm() + "' " + more + " -filter_complex '" + filters
            + "' -frames:v 1 -pix_fmt yuv420p -f rawvideo -");
    }

    void Open()
    {
        TOpenRequest request;
        request.FileName = StillFilm();
        Opening->Open(request);
    }

    QByteArray Shown() const
    {
        QByteArray bytes;
        const Frame frame = Renderers->PictureScreen->Shown();
        for (int plane = 0; plane < 3 && frame.plane[plane]; plane++) {
            // Rows are copied one by one because the pitch may be larger than the visible width.
            // Without a first plane the result stays empty, which DifferenceNow takes as no match.
            for (int y = 0; y < (plane ? height / 2 : height); y++) {
                bytes.append(reinterpret_cast<const char*>(frame.plane[plane] + y * frame.pitch[plane]),
                    plane ? width / 2 : width);
            }
        }
        return bytes;
    }

    // In levels, of the samples that count. What is shown soon is what is asked for.
    int Difference(const QByteArray& wanted, const std::function<bool(int x, int y)>& counts = {})
    {
        // Two bytes differ by 255 at most, so 256 means that there was no comparable picture.
        int largest = 256;
        (void)Until([&] { return (largest = DifferenceNow(wanted, counts)) <= 2; });
        return largest;
    }

private:
    int DifferenceNow(const QByteArray& wanted, const std::function<bool(int x, int y)>& counts) const
    {
        const QByteArray shown = Shown();
        if (shown.size() != wanted.size() || shown.isEmpty())
            return 256;
        int largest = 0;
        for (qsizetype i = 0; i < shown.size(); i++) {
            // Chroma positions are doubled so that "counts" gets film coordinates for every plane.
            // Sample 96165 lies in V: (96165 - 76800) % 19200 = 165, which in rows of 160 is
            // column 5, row 1, and so stands for x = 10, y = 2.
            const int inPlane = int(i < width * height ? i : (i - width * height) % (width * height / 4));
            const int scale = i < width * height ? 1 : 2, row = width / scale;
            if (!counts || counts(inPlane % row * scale, inPlane / row * scale))
                largest = std::max(largest, std::abs(uint8_t(shown[i]) - uint8_t(wanted[i])));
        }
        return largest;
    }
};

} // namespace

TEST(PictureModules, BlendAKeyedLogoIntoTheFilm)
{
    TPictureBench bench;
    TDspPlugIns modules(bench.Player);
    bench.Open();
    EXPECT_LE(bench.Difference(bench.Reference("null")), 0);

    modules.Video().EnableDspModule(Example("dsp_logo"), 0, true);
    constexpr int side = 64, place = 16;
    // Alpha is 255 within 32 of the middle of the 64 pixels and 0 elsewhere, so this disc has a
    // hard edge.
    const QString disc = Media("disc.png",
        "-f lavfi -i color=0xFF8000:s=64x64,format=rgba,geq=r=255:g=128:b=0:a='255*lt(hypot(X-31.5\\,Y-31.5)\\,32)' "
        "-frames:v 1");
    // The centre is at 16 + 32 = 48 both ways. Samples 28 to 36 away from it are left out: (48,
    // 16) is 32 away and ignored, (48, 48) is compared.
    const auto isNoEdge = [](int x, int y) {
        return std::abs(std::hypot(x - place - side / 2, y - place - side / 2) - side / 2) > 4; // it is softened
    };
    const QByteArray overlaid = bench.Reference("[0][1]overlay=16:16", "-i '" + disc + "'");
    EXPECT_LE(bench.Difference(overlaid, isNoEdge), 2);

    // The module itself stays enabled; the option alone must bring back the plain film.
    bench.Player.Options<TVideoOptions>().UseVideoPlugIn.Set(false);
    EXPECT_LE(bench.Difference(bench.Reference("null")), 0);
}

TEST(PictureModules, FiltersAndDeinterlacersRunInAChainAndKeepTheirSettings)
{
    // These keys must be written before the host is built, so they go in through the bench.
    TPictureBench bench([](TSettingsKey area) {
        area.WriteString("DScalerFilterPath", QFileInfo(Example("FLT_invert")).path());
        area.WriteBool("UseDScalerFilter", true);
    });
    // Optional, so that the host can be destroyed and built again on the same player, as at a new
    // start.
    std::optional<TDScalerPlugIns> host(bench.Player);
    const auto find = [&](const char* name) -> TDScalerFilter& {
        const auto& filters = host->Filters();
        const auto found = std::ranges::find(filters, name, [](const auto& filter) { return filter->Name; });
        return found == filters.end() ? throw std::runtime_error(name) : **found;
    };
    // Sets the whole chain at once: filters not named are disabled. The order of the names has no
    // effect.
    const auto switchTo = [&](const QStringList& names) {
        for (const auto& filter : host->Filters())
            host->Enable(*filter, names.contains(filter->Name));
    };
    bench.Open();
    EXPECT_LE(bench.Difference(bench.Reference("null")), 0);

    const struct {
        QStringList Names;
        QString Same;
    } chains[] = {
        { { "Invert colours" }, "negate" },
        { { "Upside down" }, "vflip" },
        { { "Invert colours", "Upside down" }, "negate,vflip" },
    };
    for (const auto& chain : chains) {
        switchTo(chain.Names);
        EXPECT_LE(bench.Difference(bench.Reference(chain.Same)), 2) << chain.Same.toStdString();
    }

    const auto lumaRow = [](const QByteArray& picture, int y) { return picture.mid(y * width, width); };
    const QByteArray plain = bench.Reference("null"), negative = bench.Reference("negate");
    switchTo({ "Invert colours", "One field" });
    // Row 101 must be the negative of row 100, which takes both the inversion and the repeated
    // field.
    EXPECT_TRUE(bench.Until([&] { return lumaRow(bench.Shown(), 101) == lumaRow(negative, 100); }));
    switchTo({ "Mean of the rows" });
    // Row 100 was inverted until now, so its return to plain tells that the new chain is on
    // screen. Odd rows are then the mean of their neighbours, rounded up: 10 and 13 give 12.
    EXPECT_TRUE(bench.Until([&] { return lumaRow(bench.Shown(), 100) == lumaRow(plain, 100); }));
    for (int x = 0; x < width; x++) {
        const int mean = (uint8_t(plain[100 * width + x]) + uint8_t(plain[102 * width + x]) + 1) / 2;
        ASSERT_EQ(uint8_t(bench.Shown()[101 * width + x]), mean) << x;
    }

    // The slider acts while the film plays, and stands there at the next start.
    switchTo({ "Invert colours" });
    host->Change(find("Invert colours").Settings[0], 0);
    EXPECT_LE(bench.Difference(plain), 0);
    host.reset();
    host.emplace(bench.Player);
    // The filter is looked up anew, since a reference from before the reset would belong to the
    // old host.
    EXPECT_EQ(*find("Invert colours").Settings[0].value, 0);
    EXPECT_TRUE(find("Invert colours").Enabled);
    host->ChangeToDefault(find("Invert colours").Settings[0]);
    EXPECT_LE(bench.Difference(negative), 2);
}

TEST(PictureModules, AreServedByTheHost)
{
    IVTLPluginHost& host = PluginHost();
    VTLPlanarImage *image = nullptr, *other = nullptr;
    ASSERT_EQ(host.table->CreateImage(&host, 4, 4, &image), 0);
    ASSERT_EQ(host.table->CreateImage(&host, 8, 4, &other), 0);
    EXPECT_EQ(host.table->CreateImage(&host, -1, 1 << 30, &other), 1);

    // The first stored pixel is the key; the row order follows the height.
    const uint32_t pixels[16] = { 0xFF00FF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF };
    EXPECT_EQ(host.table->ImportRGB32(&host, pixels, 4, 5, image), 1) << "it is of another size";
    EXPECT_EQ(host.table->ImportRGB32(&host, pixels, 4, 4, image), 0);
    EXPECT_EQ(image->LumaMask[0], 0);
    EXPECT_GT(image->Y[1], 200);
    EXPECT_EQ(host.table->ImportRGB32(&host, pixels, 4, -4, image), 0);
    // With a negative height the first stored row is the bottom one: the key lands at 3 * 4 = 12
    // and its white neighbour at 13.
    EXPECT_EQ(image->LumaMask[12], 0);
    EXPECT_GT(image->Y[13], 200);

    // Three rows of 9 bytes make 27; rows padded to 12 would run past the end of the vector.
    std::vector<uint8_t> narrow(3 * 3 * 3, 90); // rows without padding
    VTLPlanarImage* small = nullptr;
    ASSERT_EQ(host.table->CreateImage(&host, 3, 3, &small), 0);
    EXPECT_EQ(host.table->ImportRGB24(&host, narrow.data(), 3, 3, small), 0);
    std::vector<uint8_t> back(narrow.size());
    EXPECT_EQ(host.table->ExportRGB24(&host, small, back.data(), 3, 3), 0);
    for (const uint8_t byte : back)
        EXPECT_NEAR(byte, 90, 2);
    for (VTLPlanarImage** each : { &image, &small, &other })
        EXPECT_EQ(host.table->FreeImage(&host, each), 0);
    EXPECT_EQ(image, nullptr);
}
