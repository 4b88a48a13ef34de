#include "subtitles/LineEditing.h"

#include <gtest/gtest.h>

TEST(LineEditing, MarkupComesBackAsTheSameLineAndLeavesItsTwinAlone)
{
    TSubtitleTrack document(SubtitleLock());
    ASSERT_TRUE(document.LoadFromText("<SAMI>\n<SYNC Start=5000 End=6000><P Class=KRCC>first", "a.smi"));
    const TLinePlace twin = InsertLine(document, 0, { .Start = 5000, .Duration = 700 });
    SetLineMarkup(document, twin, "<font color=red>100%d</font> <<한글\nand <b>more", true);
    const TCaptionLine typed = *LineAt(document, twin);
    EXPECT_EQ(typed.Text, "100%d <한글\rand more");
    EXPECT_EQ(typed.Styles.front().Color, 0xFFu);
    EXPECT_EQ(typed.Duration, 700);

    SetLineMarkup(document, twin, MarkupOfLine(typed), true);
    EXPECT_TRUE(LineAt(document, twin)->Text == typed.Text && LineAt(document, twin)->Styles == typed.Styles);
    EXPECT_EQ(LineAt(document, { 0, 0 })->Text, "first");
    EXPECT_GT(document.Changes, 0);
}

TEST(LineEditing, ShiftedLinesAreFoundAtTheirNewTimes)
{
    TSubtitleTrack document(SubtitleLock());
    ASSERT_TRUE(document.LoadFromText(
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a<SYNC Start=2000><P Class=KRCC>b<SYNC Start=3000><P Class=KRCC>c",
        "a"));
    const TLinePlaces moved = ShiftLines(document, { { 0, 0 }, { 0, 1 }, { 3, 3 } }, 1500);
    EXPECT_TRUE(moved == (TLinePlaces { { 0, 0 }, { 0, 2 } }));
    EXPECT_EQ(document.GetCaptionsAt(3200 * 10'000).Text, "c");
    EXPECT_EQ(document.GetCaptionsAt(3600 * 10'000).Text, "b");
}
