#include "core/CommandNames.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

TEST(CommandNames, EveryNameIsFound)
{
    const struct {
        QString Name;
        int Number;
        bool IsMenu;
    } rows[] = {
#define COMMAND(name, number) { #name, number, false },
#define MENU(name, number) { #name, number, true },
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
    };
    std::set<int> numbers;
    int menus = 0;
    for (const auto& row : rows) {
        EXPECT_EQ(CommandNumberByName(row.Name), row.Number) << row.Name.toStdString();
        EXPECT_EQ(CommandNumberByName(" \t" + row.Name.toLower() + ' '), row.Number);
        EXPECT_EQ(IsSubMenuCommand(row.Number), row.IsMenu) << row.Name.toStdString();
        numbers.insert(row.Number);
        menus += row.IsMenu;
    }
    EXPECT_EQ(std::size(rows), 443u);
    EXPECT_EQ(numbers.size(), 440u);
    EXPECT_EQ(menus, 43);
}

TEST(CommandNames, KindsOfSkinControls)
{
    EXPECT_EQ(CommandNumberByName(u"PlayPlay"), -1);
    EXPECT_EQ(CommandNumberByName(u"  "), -1);
    EXPECT_FALSE(IsSubMenuCommand(-1));
    EXPECT_EQ(SliderKindByName(u"slidervolume "), 1);
    EXPECT_EQ(SliderKindByName(u"TrackBarEQ1"), -1);
    EXPECT_EQ(TrackBarKindByName(u"TrackBarEQ1"), 5);
    EXPECT_EQ(TrackBarKindByName(u"SliderTrack"), 0);
    EXPECT_EQ(TrackBarKindByName(u"LabelTitle"), -1);
    EXPECT_EQ(LabelKindByName(u"labeltitle"), 24576);
    EXPECT_EQ(LabelKindByName(u""), -1);
}
