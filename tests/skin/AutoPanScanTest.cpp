#include "skin/window/AutoPanScan.h"

#include "skin/window/GeometryOptions.h"

#include <gtest/gtest.h>

TEST(AutoPanScan, TakesItsShareOfTheEmptyBands)
{
    TGeometryOptions options;
    const auto margins = [&](QSize video, bool hasSubtitles = false) {
        return CalcScreenFitMargins(options, video, { 1280, 1024 }, hasSubtitles);
    };
    EXPECT_FALSE(margins({ 1920, 1080 }));
    options.AutoPanAndScanUse.Use(true);
    options.AutoPanAndScanPos.Use(100);
    EXPECT_EQ(margins({ 1920, 1080 }), TPanScan(-14, -14, 29, 29));
    EXPECT_EQ(margins({ 1920, 1080 }, true), TPanScan(-14, -20, 29, 29));
    EXPECT_EQ(margins({ 600, 600 }), TPanScan());

    options.AutoPanAndScanUnder.Use(1); // for films that are narrower than the shape
    EXPECT_EQ(margins({ 1920, 1080 }), TPanScan());
    EXPECT_EQ(margins({ 600, 600 }), TPanScan(-8, -8, 17, 17));

    options.AutoPanAndScanWidth.Use("abc");
    EXPECT_FALSE(margins({ 600, 600 }));
}
