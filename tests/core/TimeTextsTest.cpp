/*
 * Checks how durations, play positions and DVD times become text or packed digits. The play time
 * tests pass seconds through a small lambda that scales them to the unit FormatPlayTimeText takes,
 * and they set the default locale because the clock's text depends on it.
 */
#include "core/texts/TimeTexts.h"

#include "core/texts/DvdTime.h"

#include <QLocale>
#include <QRegularExpression>

#include <gtest/gtest.h>

TEST(TimeTexts, Durations)
{
    EXPECT_EQ(FormatSecondsText(3725), "01:02:05");
    // Without hours the minutes run past 59: 3725 = 62 * 60 + 5.
    EXPECT_EQ(FormatSecondsText(3725, false, true), "62:05");
    EXPECT_EQ(FormatSecondsText(3725, true), "3725");
    EXPECT_EQ(FormatSecondsText(-5), "00:00:-05");
    EXPECT_EQ(FormatMinSecText(65), "1분 5초");
    EXPECT_EQ(FormatMinSecText(65, true), "01분 05초");
    EXPECT_EQ(FormatMinSecText(120), "2분");
    EXPECT_EQ(FormatMinSecText(0), "");
}

TEST(TimeTexts, PlayTimes)
{
    QLocale::setDefault(QLocale::c());
    // Times count in steps of 100 ns.
    constexpr int64_t second = 10'000'000;
    const auto text = [](int mode, int64_t duration, bool showPercent = true) {
        return FormatPlayTimeText(mode, showPercent, false, duration * second, 150 * second);
    };
    // 600 - 150 leaves 450 seconds, 7:30 or 75 %.
    EXPECT_EQ(text(RemainingTime, 600), "00:07:30(75.00%)");
    // A position behind the end leaves zero, not a negative time.
    EXPECT_EQ(text(RemainingTime, 149, false), "00:00:00");
    // Without a duration nothing can remain, so the time played stands in.
    EXPECT_EQ(text(RemainingTime, 0, false), "00:02:30");
    EXPECT_EQ(text(PlayedOfTotalTime, 600), "00:02:30/00:10:00(25.00%)");
    EXPECT_EQ(text(PlayedTime, 0), "00:02:30(0.00%)");
    // An unknown mode gives no time, just the percentage.
    EXPECT_EQ(text(5, 600), "(25.00%)");
    EXPECT_EQ(text(TotalTime, 400'000, false), "111:06:40");
    // With the third argument true, the numbers are shown as they are, not as times.
    EXPECT_EQ(FormatPlayTimeText(PlayedOfTotalTime, false, true, 900, 30), "30/900");

    for (const auto language : { QLocale::C, QLocale::Korean, QLocale::Danish }) {
        QLocale::setDefault(QLocale(language));
        const QString clock = text(ClockAndPlayedTime, 600, false);
        // Languages differ in the separator and may put words around the time, so the pattern
        // allows both.
        EXPECT_TRUE(clock.contains(QRegularExpression("^\\[\\D*\\d+[:.]\\d\\d[:.]\\d\\d\\D*\\] 00:02:30/00:10:00$")))
            << clock.toStdString();
    }
    // The default locale belongs to the whole process, so later tests would inherit the last one
    // set here.
    QLocale::setDefault(QLocale::system());
}

TEST(TimeTexts, DvdTimes)
{
    const std::array<uint8_t, 9> fields { 9, 5, 9, 5, 3, 2, 1, 0, 3 };
    // Digits come out lowest first. The top one, C or binary 1100, is split into its lower two
    // bits, 0, and its upper two, 3.
    EXPECT_EQ(UnpackDvdTimecode(0xC1235959), fields);
    // Each byte becomes two decimal digits: 45 turns into 0x45.
    EXPECT_EQ(HmsfToBcd(12u << 24 | 45 << 16 | 23 << 8 | 1), 0x12452301u);
}
