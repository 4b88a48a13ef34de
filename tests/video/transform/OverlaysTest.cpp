// What is drawn into the picture, also while it stands still.
#include "filterbase/frames/PlanarImage.h"
#include "tests/video/transform/Rig.h"
#include "video/presenters/Presenters.h"
#include "video/presenters/PresentingRenderer.h"
#include "video/source/VideoSource.h"

namespace {

QImage Filled(QSize size, QColor color)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(color);
    return picture;
}

// The luma of a picture is ten times its number; the fifth and later ones come after a gap.
QString Counting()
{
    return Media("counting.mkv",
        "-f lavfi -i color=s=320x240:r=25:d=0.8 -vf \"geq=lum='20+N*10':cb=128:cr=128,setpts='PTS+gte(N,4)*3'\" "
        "-fps_mode passthrough -c:v ffv1");
}
int NumberOf(const Frame& frame) { return frame.plane[0][0] / 10 - 2; }

TPictureControls Controls()
{
    TPictureControls controls;
    controls.SetSize({ 640, 360 });
    controls.SetPictures(
        { Filled({ 240, 32 }, Qt::gray), Filled({ 240, 32 }, Qt::white), Filled({ 280, 480 }, Qt::blue),
            Filled({ 8, 4 }, Qt::red), Filled({ 16, 16 }, Qt::red), Filled({ 16, 16 }, Qt::red) });
    controls.Status = { 0, 100 * second, 100 };
    return controls;
}

} // namespace

TEST(Overlays, ATextFadesInStaysAndFadesOutInsideThePicture)
{
    TOverlays overlays([] {});
    overlays.SetSize({ 400, 300 });
    overlays.DrawOsdText({ 0, 295 }, "Text", Qt::yellow);
    std::vector<int> opacities;
    while (overlays.IsMoving() && opacities.size() < 99) {
        const TCaptionPicture pieces = overlays.NextFrame(200).Texts;
        opacities.push_back(pieces.empty() ? 0 : pieces[0].Opacity);
        EXPECT_TRUE(pieces.empty() || pieces[0].Rect().bottom() == 299);
    }
    ASSERT_EQ(opacities.size(), 39u);
    EXPECT_EQ(std::ranges::count(opacities, 255), 21);
    EXPECT_EQ(
        std::vector({ opacities[8], opacities[30], opacities[37], opacities[38] }), std::vector({ 240, 225, 15, 0 }));
}

TEST(Overlays, LettersKeepTheirShapeWherePixelsAreWide)
{
    const auto sizeOfText = [](QSize picture, double pixelShape) {
        TOverlays overlays([] {});
        overlays.SetSize(picture, pixelShape);
        overlays.DrawOsdText({}, "Text", Qt::yellow);
        (void)overlays.NextFrame(200); // it is invisible at first
        const TCaptionPicture pieces = overlays.NextFrame(200).Texts;
        return pieces.empty() ? QSize() : pieces[0].Image.size();
    };
    const QSize square = sizeOfText({ 1024, 576 }, 1), wide = sizeOfText({ 720, 576 }, 64.0 / 45);
    EXPECT_GT(square.height(), 10);
    EXPECT_EQ(wide.height(), square.height());
    EXPECT_NEAR(wide.width() * 64.0 / 45, square.width(), 2);
}

TEST(PictureControls, KnowWhatIsUnderTheMouse)
{
    TPictureControls controls = Controls();
    for (const auto& [x, element] : { std::pair(5, 1), { 300, 0 }, { 530, 2 }, { 570, 3 }, { 630, 4 }, { 700, -1 } })
        EXPECT_EQ(controls.HitTestTitleBar({ x, 10 }, false), element) << x;
    EXPECT_EQ(controls.HitTestTitleBar({ 630, 10 }, true), 9);
    for (const auto& [point, element] : { std::pair(QPoint(5, 325), 1), { { 190, 325 }, 5 }, { { 5, 350 }, 7 },
             { { 190, 350 }, 11 }, { { 400, 340 }, 0 }, { { 620, 340 }, 6 }, { { 400, 300 }, -1 } })
        EXPECT_EQ(controls.HitTestControlPanel(point), element) << point.x() << " " << point.y();
    EXPECT_EQ(controls.PositionAt({ 400, 0 }), 50 * second);
    EXPECT_EQ(controls.PositionAt({ 9999, 0 }), 100 * second);
    EXPECT_EQ(controls.VolumeAt({ 620, 325 }), 100);
    EXPECT_EQ(controls.VolumeAt({ 620, 359 }), 0);

    controls.SetPictures({});
    EXPECT_EQ(controls.HitTestTitleBar({ 5, 0 }, false), -1);
    EXPECT_EQ(controls.HitTestControlPanel({ 5, 359 }), -1);
}

TEST(PictureControls, ThePanelFadesInAndOutAndThenRests)
{
    TPictureControls controls = Controls();
    const auto fade = [&](QPoint mouse) {
        controls.HitTestControlPanel(mouse);
        std::vector<int> opacities;
        for (int i = 0; i < 99 && controls.IsMoving(); i++) {
            const TCaptionPicture pieces = controls.NextFrame(200);
            opacities.push_back(pieces.empty() ? -1 : pieces[0].Opacity);
        }
        return opacities;
    };
    EXPECT_EQ(fade({ 400, 340 }), std::vector({ 50, 100, 150, 200 }));
    EXPECT_EQ(fade({ 400, 100 }), std::vector({ 150, 100, 50, 0, -1 }));
}

TEST(StillRepaint, DrawsOnThePictureThatIsShownAndGivesItBackUntouched)
{
    SetTestTime(MachineTime());
    Rig rig;
    rig.Open(Counting());
    (void)rig.Graph.Run();
    ASSERT_TRUE(rig.Graph.Settle());
    while (rig.Graph.Position() < 50 * millisecond)
        SetTestTime(MachineTime() + millisecond);
    EXPECT_TRUE(Rig::Until([&] { return NumberOf(rig.Shown()) == 1 && rig.Transform->Facts().Passed >= 4; }));
    (void)rig.Graph.Pause();
    EXPECT_TRUE(rig.Graph.Settle());
    EndTestTime();

    const QByteArray plain = rig.Bytes();
    rig.Transform->Overlays().DrawOsdText({ 100, 100 }, "Paused", Qt::yellow);
    ASSERT_TRUE(Rig::Until([&] { return rig.Bytes() != plain; }));
    EXPECT_EQ(NumberOf(rig.Shown()), 1);
    ASSERT_TRUE(Rig::Until([&] { return rig.Decoded(); }));
    EXPECT_EQ(rig.Bytes(), plain);
}

TEST(StillRepaint, ASettingActsOnAPausedPicture)
{
    Rig rig;
    rig.Open(Pattern());
    rig.Filters.ChangeTBFilter.Use(true);
    rig.Transform->RedrawFrame();
    const QByteArray flipped = FirstPicture(Pattern(), "vflip");
    EXPECT_TRUE(Rig::Until([&] { return rig.Bytes() == flipped; }));

    rig.Filters.RotateImage.Use(2);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] { return rig.Shown().size == QSize(240, 320); }));
    EXPECT_EQ(rig.Renderer->VideoSize(), QSize(240, 320));
}

TEST(StillRepaint, ASettingActsOnTheCoverOfARunningSongAndOnWhatStaysAtTheEnd)
{
    const QString cover = Media("cover.mkv", "-f lavfi -i testsrc2=s=320x240:r=25:d=0.04 -c:v ffv1");
    Rig rig;
    rig.Open(cover);
    (void)rig.Graph.Run();
    ASSERT_TRUE(rig.Graph.Settle());
    rig.Filters.ChangeTBFilter.Use(true);
    const QByteArray upright = FirstPicture(cover, "null"), flipped = FirstPicture(cover, "vflip");
    EXPECT_TRUE(Rig::Until([&] { return rig.Transform->RedrawFrame(), rig.Bytes() == flipped; }));

    (void)rig.Graph.Stop();
    rig.Filters.ChangeTBFilter.Use(false);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] { return rig.Bytes() == upright; }));
    rig.Filters.RotateImage.Use(2);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] { return rig.Shown().size == QSize(240, 320); }));
}

TEST(StillRepaint, ASettingActsAtOnceOnAFilmWhosePicturesAreFarApart)
{
    const QString film = Media("slides.mkv", "-f lavfi -i testsrc2=s=320x240:r=1/3:d=9 -c:v ffv1");
    const QByteArray first = FirstPicture(film, "vflip"), next = FirstPicture(film, "\"select=eq(n\\,1),vflip\"");
    Rig rig;
    rig.Open(film);
    (void)rig.Graph.Run();
    ASSERT_TRUE(Rig::Until([&] { return rig.Graph.Position() > second; }));
    rig.Filters.ChangeTBFilter.Use(true);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] { return rig.Bytes() == first; }));
    EXPECT_LT(rig.Graph.Position(), 3 * second);
    EXPECT_TRUE(Rig::Until([&] { return rig.Bytes() == next; })); // was made before
    EXPECT_LT(rig.Graph.Position(), 6 * second);
}

TEST(StillRepaint, ASlowFilmIsTurnedWithoutInterruptingItsSound)
{
    Rig rig;
    rig.Open(Media("slow.mkv", "-f lavfi -i testsrc2=s=320x240:r=2:d=9 -c:v ffv1"));
    (void)rig.Graph.Run();
    ASSERT_TRUE(Rig::Until([&] { return rig.Graph.Position() > second; }));
    rig.Filters.RotateImage.Use(2);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] { return rig.Shown().size == QSize(240, 320); }));
    EXPECT_EQ(rig.Transform->Input().SegmentStart(), 0) << "it was sought";
}

TEST(StillRepaint, AMessageGoesAlthoughNoPictureFollows)
{
    Rig rig;
    rig.Open(Pattern());
    rig.Transform->Overlays().DrawOsdText({ 100, 100 }, "The end", Qt::yellow);
    (void)rig.Graph.Run();
    EXPECT_TRUE(Rig::Until([&] { return !rig.Transform->Overlays().IsMoving(); }));
}

TEST(VideoTransform, AStepLeadsToTheNextPictureHoweverFarOffItIs)
{
    Rig rig;
    rig.Open(Counting());
    for (int number = 1; number < 7; number++) {
        std::optional<Time> place;
        ASSERT_TRUE(Rig::Until([&] { return (place = rig.Transform->PlaceAfter(IVideoFrameStep::On)); }));
        (void)rig.Graph.Seek(*place);
        ASSERT_TRUE(rig.Graph.Settle() && Rig::Until([&] { return NumberOf(rig.Shown()) != number - 1; }));
        EXPECT_EQ(NumberOf(rig.Shown()), number);
    }
}

TEST(VideoTransform, WatchersSeeThePictureWithAndWithoutCaptions)
{
    struct Captions : ICaptionSource {
        QImage White = Filled({ 16, 16 }, Qt::white);
        TCaptionPicture CaptionsAt(Time position, const TCaptionArea&) override
        {
            return position >= 80 * millisecond ? TCaptionPicture { { White, {} } } : TCaptionPicture {};
        }
    };
    std::atomic<int> luma[TVideoTransform::WatcherCount] = {};
    Rig rig;
    rig.Open(Counting());
    rig.Transform->SetCaptionSource(std::make_shared<Captions>());
    (void)rig.Graph.Seek(80 * millisecond);
    ASSERT_TRUE(rig.Graph.Settle());
    for (const auto who : { TVideoTransform::GrabPlain, TVideoTransform::GrabDrawn }) {
        rig.Transform->Watch(who, [&, who](const TPlanarImage& picture, const SampleProperties& sample) {
            if (sample.start == 0)
                luma[who] = picture.PlaneY[0];
        });
    }
    ASSERT_TRUE(Rig::Until([&] { return luma[TVideoTransform::GrabPlain] && luma[TVideoTransform::GrabDrawn]; }));
    EXPECT_EQ(luma[TVideoTransform::GrabPlain], 40);
    EXPECT_EQ(luma[TVideoTransform::GrabDrawn], 235);
}

TEST(VideoTransform, WhoCapturesSeesAFilmTurnedAsTheScreenDoes)
{
    const QByteArray turned = FirstPicture(Pattern(), "hflip,vflip").first(320 * 240); // its luma
    for (const auto flip : { &TVideoFilterSettings::ChangeTBFilter, &TVideoFilterSettings::ScreenReverse }) {
        Rig rig;
        (rig.Filters.*flip).Use(true);
        rig.Filters.ChangeLRFilter.Use(true);
        rig.Open(Pattern());
        std::atomic<int> seen = 0;
        constexpr TVideoTransform::TWatcher all[] = { TVideoTransform::CapturePlain, TVideoTransform::CaptureDrawn,
            TVideoTransform::GrabPlain, TVideoTransform::GrabDrawn };
        for (const auto who : all) {
            rig.Transform->Watch(who, [&, who](const TPlanarImage& picture, const TWatchedSample& sample) {
                QByteArray luma;
                for (int y = 0; y < picture.Height; y++)
                    luma.append(
                        reinterpret_cast<const char*>(picture.PlaneY) + y * picture.Width, picture.VisibleWidth);
                if (sample.start == 0 && luma == turned)
                    seen |= 1 << who;
            });
        }
        (void)rig.Graph.Seek(0);
        EXPECT_TRUE(Rig::Until([&] { return seen == 15; }));
        for (const auto who : all)
            rig.Transform->Watch(who, {});
    }
}

TEST(TextLayer, LiesInItsPlaceOverThePictureAndIsGoneAfterASeek)
{
    struct Exposed : TPresentingRenderer {
        using TPresentingRenderer::PictureComes, TPresentingRenderer::Reset;
        using TPresentingRenderer::TPresentingRenderer;
    };
    Exposed renderer(CLSID_VideoRenderer, std::make_shared<TPlainPresenter>());
    const auto screen = std::make_shared<Screen>(nullptr, QSize(320, 240));
    renderer.SetScreen(screen);

    QImage text(40, 20, QImage::Format_ARGB32_Premultiplied);
    text.fill(Qt::yellow);
    const QSize picture(640, 480);
    renderer.LayTexts({ { text, { 200, 100 } } }, picture, true);
    EXPECT_EQ(screen->Grab().pixelColor(101, 51), Qt::yellow);
    EXPECT_EQ(screen->Grab().pixelColor(118, 58), Qt::yellow);
    EXPECT_EQ(screen->Grab().pixelColor(122, 62), Qt::black);

    renderer.Presenter->SetDestinationPosition({ 160, 120, 160, 120 }); // as of a paused film's window
    EXPECT_EQ(screen->Grab().pixelColor(101, 51), Qt::black);
    EXPECT_EQ(screen->Grab().pixelColor(212, 147), Qt::yellow);
    renderer.Presenter->SetDefaultDestinationPosition();

    renderer.LayTexts({}, picture, false);
    renderer.PictureComes(0, MachineTime() + 60 * second);
    renderer.Reset(); // and with it what was to take the text away
    renderer.PictureComes(0, Screen::atOnce);
    EXPECT_EQ(screen->Grab().pixelColor(101, 51), Qt::black);
}

static void ShowBlackStill(Rig& rig)
{
    const auto renderer =
        std::make_shared<TPresentingRenderer>(CLSID_VideoRenderer, std::make_shared<TPlainPresenter>());
    renderer->SetScreen(rig.Shows);
    const auto source =
        std::make_shared<TVideoSource>(TFilterContext { &rig.Settings }, Filled({ 320, 240 }, Qt::black));
    for (const auto& filter : std::initializer_list<std::shared_ptr<Filter>> { source, rig.Transform, renderer })
        ASSERT_TRUE(Succeeded(rig.Graph.Add(filter, "Filter")));
    ASSERT_TRUE(Succeeded(rig.Graph.ConnectDirect(source->Output(), rig.Transform->Input()))
        && Succeeded(rig.Graph.ConnectDirect(rig.Transform->Output(), renderer->Input()))
        && Succeeded(rig.Graph.Run()));
}

TEST(TextLayer, AlsoLiesOverPicturesWithoutTimes)
{
    Rig rig;
    ShowBlackStill(rig);
    rig.Transform->Overlays().DrawOsdText({ 0, 0 }, "Text", Qt::yellow);
    EXPECT_TRUE(Rig::Until([&] {
        const QImage corner = rig.Shows->Grab().copy(0, 0, 40, 16);
        return qGray(corner.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixel(0, 0)) > 5;
    }));
}

TEST(TextLayer, TheInformationIsSeenAndGrabbedButCostsNoCopyOfThePicture)
{
    Rig rig;
    ShowBlackStill(rig);
    rig.Transform->Overlays().SetInfoPicture({ { Filled({ 16, 16 }, Qt::white), {} } });
    ASSERT_TRUE(Rig::Until([&] { return rig.Shows->Grab().pixelColor(4, 4) == Qt::white; }));
    EXPECT_TRUE(Rig::Until([&] { // the text may come before the picture
        const Frame still = rig.Shown();
        return still.plane[0] && still.plane[0][0] < 20;
    }));

    int grabbed = 0;
    const auto look = [&](const TPlanarImage& picture, const TWatchedSample&) { grabbed = picture.PlaneY[0]; };
    EXPECT_TRUE(rig.Transform->GrabShown(true, look));
    EXPECT_EQ(grabbed, 235);
}

TEST(TextLayer, TheInformationStandsOnItsHeadWithTheOutput)
{
    Rig rig;
    ShowBlackStill(rig);
    rig.Transform->Overlays().SetInfoPicture({ { Filled({ 16, 16 }, Qt::white), {} } });
    ASSERT_TRUE(Rig::Until([&] { return rig.Shows->Grab().pixelColor(4, 4) == Qt::white; }));
    rig.Filters.ScreenReverse.Use(true);
    rig.Transform->RedrawFrame();
    EXPECT_TRUE(Rig::Until([&] {
        const QImage seen = rig.Shows->Grab();
        return qGray(seen.pixel(4, 4)) < 20 && qGray(seen.pixel(4, seen.height() - 5)) > 235;
    }));
}
