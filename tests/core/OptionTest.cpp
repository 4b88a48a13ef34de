#include "core/settings/Option.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

enum class TColor { Red, Green };

struct TTestOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;
    TOption<bool> Bold { *this, "Bold", true };
    TOption<int> Lines { *this, "Lines", 45, 10, 100 };
    TOption<double> Rate { *this, "Rate", 1.5 };
    TOption<TColor> Color { *this, "Color", TColor::Red };
    TOption<QString> Font { *this, "Font", "Sans" };
    TOption<QByteArray> Shape { *this, "Shape", "" };
    TOptionList<int> Wheel { *this, "Wheel", 1, 3, 0 };
};

} // namespace

TEST(Option, LoadsAndStoresItself)
{
    QTemporaryDir place;
    TSettingsStore store(place.filePath("a.ini"));
    const TSettingsKey key = store.Open("\\A");
    {
        TTestOptions first, second { "_1" };
        first.Load(key);
        second.Load(key);
        EXPECT_TRUE(first.Bold);
        EXPECT_EQ(QString(first.Font), "Sans");
        EXPECT_EQ(key.GetValueNames(), QStringList()); // reading writes nothing
        first.Bold.Set(false);
        first.Lines.Set(5000);
        first.Rate.Set(0.25);
        first.Color.Set(TColor::Green);
        first.Font.Set("Serif");
        first.Shape.Set(QByteArray("\x00\x01", 2));
        first.Wheel[3].Set(9);
        second.Font.Set("Mono");
        second.Lines.Use(20);
    }
    EXPECT_EQ(
        key.GetValueNames(), QStringList({ "Bold", "Lines", "Rate", "Color", "Font", "Shape", "Wheel3", "Font_1" }));
    TTestOptions again, other { "_1" };
    again.Load(key);
    other.Load(key);
    EXPECT_FALSE(again.Bold);
    EXPECT_EQ(again.Lines, 100);
    EXPECT_EQ(again.Rate, 0.25);
    EXPECT_EQ(again.Color, TColor::Green);
    EXPECT_EQ(QString(again.Font), "Serif");
    EXPECT_EQ(QByteArray(again.Shape), QByteArray("\x00\x01", 2));
    EXPECT_EQ(again.Wheel[3], 9);
    EXPECT_EQ(again.Wheel[1], 0);
    EXPECT_EQ(QString(other.Font), "Mono");

    again.Load(store.Open("\\Empty")); // another profile
    EXPECT_TRUE(again.Bold);
    EXPECT_EQ(QString(again.Font), "Sans");
}

TEST(Option, WhatMakesNoSenseLeavesTheStandard)
{
    QTemporaryDir place;
    TSettingsStore store(place.filePath("a.ini"));
    const TSettingsKey key = store.Open("\\A");
    key.WriteString("Bold", "thick");
    key.WriteString("Lines", "60");
    key.WriteInteger("Rate", 2);
    TTestOptions options;
    options.Load(key);
    EXPECT_TRUE(options.Bold);
    EXPECT_EQ(options.Lines, 60);
    EXPECT_EQ(options.Rate, 2.0);
}

TEST(Option, IsFoundByNameAndTellsOfChangesAlsoFromAnotherThread)
{
    struct TGroup : TOptionGroup {
        using TOptionGroup::TOptionGroup;
        TOption<int> Size { *this, "Size", 5, 1, 9 };
    };
    const QTemporaryDir folder;
    TSettingsStore settings(folder.path() + "/settings.ini");
    TGroup& first = settings.Options().Get<TGroup>();
    TGroup& other = settings.Options().Get<TGroup>("_1");
    EXPECT_EQ(settings.Options().Find(u"size_1"), &other.Size);
    EXPECT_EQ(&settings.Options().Get<TGroup>(), &first);

    QObject listener;
    QList<int> heard;
    first.OnChange(&listener, [&](const TOptionRow& row) { heard += row.Value().toInt(); });
    first.Size.Set(20);
    first.Size.Set(9); // no change
    other.Size.Set(2);
    std::thread([&] { first.Size.Set(3); }).join();
    EXPECT_EQ(heard, QList { 9 });
    QCoreApplication::processEvents();
    settings.SelectProfile("Night");
    settings.Options().Reload();
    EXPECT_EQ(heard, (QList { 9, 3, 5 }));
}
