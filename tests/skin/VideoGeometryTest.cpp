#include "skin/window/VideoGeometry.h"

#include <gtest/gtest.h>

// The expected rectangles were worked out by hand, for a film of 720 x 480 that is flagged 16:9.
static TVideoShape WideFilm(TScreenRatio mode) { return { { 720, 480 }, { 853, 480 }, mode, { 1, 1 }, {} }; }

TEST(VideoGeometry, EachRatioFitsOrFills)
{
    const QSize area(1000, 600);
    const struct {
        TScreenRatio Mode;
        QSize Fitted, Filled;
    } rows[] = {
        { NoRatio, { 1000, 563 }, { 1066, 600 } },
        { SourceRatio, { 900, 600 }, { 1000, 667 } },
        { OutputRatio, { 1000, 563 }, { 1066, 600 } },
        { Ratio4To3, { 800, 600 }, { 1000, 750 } },
        { Ratio16To9, { 1000, 562 }, { 1067, 600 } }, // 562.5 goes to the even number
        { Ratio185, { 1000, 541 }, { 1110, 600 } },
        { Ratio235, { 1000, 426 }, { 1410, 600 } },
        { UserRatio, { 600, 600 }, { 1000, 1000 } },
    };
    for (const auto& row : rows) {
        EXPECT_EQ(FittedSize(WideFilm(row.Mode), area, false), row.Fitted) << row.Mode;
        EXPECT_EQ(FittedSize(WideFilm(row.Mode), area, true), row.Filled) << row.Mode;
    }
}

TEST(VideoGeometry, AFixedFrameStandsInTheMiddleEvenWhenItIsTooLarge)
{
    const QSize area(1000, 600);
    EXPECT_EQ(CalcVideoRect(WideFilm(Ratio4To3), SingleFrame, area, false), QRect(180, 60, 640, 480));
    EXPECT_EQ(CalcVideoRect(WideFilm(SourceRatio), HalfFrame, area, false), QRect(320, 180, 360, 240));
    EXPECT_EQ(CalcVideoRect(WideFilm(NoRatio), OneAndHalfFrame, area, false), QRect(-139, -60, 1279, 720));
    EXPECT_EQ(CalcVideoRect(WideFilm(UserRatio), DoubleFrame, area, true), QRect(20, -180, 960, 960));
}

TEST(VideoGeometry, AWideMonitorWithANarrowGridNeverCutsAFittedPicture)
{
    TVideoShape shape { { 640, 480 }, { 640, 480 }, OutputRatio, {}, { { 16, 9 }, { 1024, 768 } } };
    EXPECT_EQ(shape.Display(), QSize(640, 640));
    EXPECT_EQ(FittedSize(shape, { 1024, 768 }, false), QSize(768, 768));
    EXPECT_EQ(FittedSize(shape, { 1024, 300 }, false), QSize(300, 300));
    shape.Monitor.Pixels = { 1920, 1080 };
    EXPECT_EQ(shape.Display(), QSize(640, 480));
}

TEST(VideoGeometry, TheNearestRatioIsChosen)
{
    EXPECT_EQ(NearestRatio({ 640, 480 }), Ratio4To3);
    EXPECT_EQ(NearestRatio({ 1280, 720 }), Ratio16To9);
    EXPECT_EQ(NearestRatio({ 1920, 1038 }), Ratio185);
    EXPECT_EQ(NearestRatio({ 1920, 800 }), Ratio235);
    EXPECT_EQ(NearestRatio({ 640, 0 }), NoRatio);
    for (const QSize own : { QSize(720, 1280), QSize(270, 480), QSize(1080, 1440), QSize(1080, 1080) })
        EXPECT_EQ(NearestRatio(own), OutputRatio) << own.width();
    for (const QSize stored : { QSize(720, 480), QSize(480, 480), QSize(352, 576) }) // of 4:3, without saying so
        EXPECT_EQ(NearestRatio(stored), Ratio4To3) << stored.width();
}

TEST(VideoGeometry, PanAndScanCutsTowardsZeroAndLeavesATenth)
{
    EXPECT_EQ(TPanScan({ -17, -17, 34, 34 }).AppliedTo({ 0, 18, 1000, 563 }), QRect(-170, -77, 1340, 754));
    TPanScan margins;
    for (int i = 0; i < 60; i++)
        margins = margins.After({ 1, 0, -2, 0 });
    EXPECT_EQ(margins.Width, -90);

    // Three times its size, it still shows its lower right corner.
    margins = {};
    for (int i = 0; i < 100; i++)
        margins = margins.After({ -1, -1, 2, 2 });
    EXPECT_EQ(margins, TPanScan({ -100, -100, 200, 200 }));
    for (int i = 0; i < 400; i++)
        margins = margins.After({ -1, -1, 0, 0 });
    EXPECT_EQ(margins.AppliedTo({ 0, 0, 100, 100 }), QRect(-270, -270, 300, 300));
}
