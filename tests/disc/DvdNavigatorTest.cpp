#include "Discs.h"

#include "platform/disc/DvdNavigator.h"
#include "tests/filters/Tools.h"

namespace {

struct DvdRecording {
    explicit DvdRecording(const QString& place = SmallDvd())
        : pictures(std::make_shared<Recorder>(MEDIATYPE_Video, true))
        , sound(std::make_shared<Recorder>(MEDIATYPE_Audio, true))
    {
        RegisterMachineFilters();
        (void)graph.Add(pictures, "Pictures");
        (void)graph.Add(sound, "Sound");
        (void)graph.Add(disc, "Disc");
        EXPECT_EQ(disc->Load(place), S_OK);
        EXPECT_TRUE(Succeeded(graph.RenderOutputs(*disc)));
        (void)graph.Run();
    }

    // How bright the picture on the screen is.
    int Brightness() const
    {
        const auto notes = pictures->Notes();
        return notes.empty() ? -1 : notes.back().brightness;
    }

    bool Until(const std::function<bool()>& holds)
    {
        for (int i = 0; i < 4000 && !holds(); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return holds();
    }

    bool Shows(DvdPlace::Kind domain, int brightness)
    {
        const bool does =
            Until([&] { return disc->Place().Domain == domain && std::abs(Brightness() - brightness) <= 3; });
        EXPECT_TRUE(does) << "domain " << disc->Place().Domain << ", brightness " << Brightness() << " instead of "
                          << brightness << ", title " << disc->Place().TitleNumber << " at "
                          << disc->Place().Position / millisecond;
        return does;
    }

    FilterGraph graph;
    std::shared_ptr<Recorder> pictures, sound;
    std::shared_ptr<DvdNavigator> disc = std::make_shared<DvdNavigator>();
};

} // namespace

TEST(DvdNavigator, MenusLeadToTitlesAndTitlesBackToMenus)
{
    DvdRecording dvd;
    ASSERT_TRUE(dvd.Shows(DvdPlace::Menu, 30));
    EXPECT_NEAR(dvd.pictures->Notes().front().brightness, 30, 3); // not what the disc shows in other regions
    EXPECT_EQ(dvd.disc->Contents().Menus[0].Kinds, 1u << IDvdControl::TitleMenu);
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 1; }));
    dvd.disc->MoveButton(IDvdControl::Down);
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 2; }));
    dvd.disc->PressButton();
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 150));
    EXPECT_EQ(dvd.disc->Place().TitleNumber, 2);
    dvd.disc->SeekTo(7 * second);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 178));
    ASSERT_TRUE(dvd.Shows(DvdPlace::Menu, 30));
    dvd.disc->PressAt({ 150, 230 });
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50));
    dvd.disc->StepChapter(1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 66));
    EXPECT_EQ(dvd.disc->Place().Chapter, 2);
    dvd.disc->StepChapter(1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 82));
    dvd.disc->StepChapter(1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Menu, 30));
}

// Else the next key would begin at another button than the one that is seen.
TEST(DvdNavigator, AButtonStaysChosenWhileItsMenuMoves)
{
    DvdRecording dvd(SmallDvd(true));
    const auto shows = [&](size_t pictures) {
        return [&dvd, pictures] { return dvd.pictures->Notes().size() > pictures; };
    };
    ASSERT_TRUE(dvd.Until(shows(15))); // the disc is read ahead by then
    dvd.disc->MoveButton(IDvdControl::Down);
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 2; }));
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button != 2 || shows(60)(); }));
    EXPECT_EQ(dvd.disc->Place().Button, 2);
}

// By then the disc's program has begun it anew, with the first button.
TEST(DvdNavigator, TheMarkedButtonActsShortlyBeforeItsMenuBeginsAnew)
{
    DvdRecording dvd(SmallDvd(true));
    const auto shows = [&](size_t pictures) {
        return [&dvd, pictures] { return dvd.pictures->Notes().size() > pictures; };
    };
    ASSERT_TRUE(dvd.Until(shows(15)));
    dvd.disc->MoveButton(IDvdControl::Down);
    ASSERT_TRUE(dvd.Until(shows(130)));
    ASSERT_EQ(dvd.disc->Place().Button, 2);
    dvd.disc->PressButton();
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Domain == DvdPlace::Title; }));
    EXPECT_EQ(dvd.disc->Place().TitleNumber, 2);
}

// Title 2 chooses button 1 at once, and a drive may take a second to get there.
TEST(DvdNavigator, APressedButtonStaysMarkedUntilItsTitleBegins)
{
    DvdRecording dvd;
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 1; }));
    dvd.disc->MoveButton(IDvdControl::Down);
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 2; }));
    dvd.disc->PressButton();
    DvdPlace place;
    do { // without a rest, as a file leads there within milliseconds
        place = dvd.disc->Place();
        ASSERT_NE(place.Button, 1);
    } while (place.Domain != DvdPlace::Title);
}

// As many discs do once a language was chosen.
TEST(DvdNavigator, AButtonMayMarkAnotherOne)
{
    DvdRecording dvd;
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 1; }));
    dvd.disc->MoveButton(IDvdControl::Down);
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 2; }));
    dvd.disc->PressAt({ 150, 480 });
    EXPECT_TRUE(dvd.Until([&] { return dvd.disc->Place().Button == 1; }));
}

// Else the keys would wait for its menu.
TEST(DvdNavigator, ATitleAloneHasBegunAlsoAtItsEnd)
{
    DvdRecording dvd;
    ASSERT_TRUE(dvd.disc->PlayAlone(2));
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 150));
    dvd.disc->SeekTo(7 * second);
    const Time lastPicture = dvd.disc->Contents().Titles[1].Length - 40 * millisecond;
    ASSERT_TRUE(dvd.Until([&] { return dvd.disc->Place().Position >= lastPicture - millisecond; }));
    EXPECT_TRUE(dvd.disc->Place().HasBegun);
}

TEST(DvdNavigator, ASeekShowsTheAskedForPicture)
{
    DvdRecording dvd;
    dvd.disc->PlayTitle(1, 1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50));
    (void)dvd.graph.Pause();
    for (const double place : { 5.0, 2.5, 10.9, 0.0, 7.02 }) {
        dvd.pictures->Forget();
        dvd.disc->SeekTo(Time(place * second));
        ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50 + 4 * int(place)));
        EXPECT_NEAR(double(dvd.disc->Place().Position) / second, place, 0.05);
    }
}

TEST(DvdNavigator, ScanningShowsPicturesBothWays)
{
    DvdRecording dvd;
    dvd.disc->PlayTitle(1, 1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50));
    dvd.disc->Scan(4);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 82));
    dvd.disc->Scan(-2);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 62));
    dvd.disc->Scan(1);
    dvd.sound->Forget();
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 70));
    EXPECT_GT(dvd.sound->Count(), 0u);
}

// Of title 1 two seconds are damaged, and the end of title 2 is missing.
TEST(DvdNavigator, WhatCantBeReadIsPassedOver)
{
    Shell("cd '" + Folder() + "' && cp -r '" + SmallDvd()
        + "' scratched && cd scratched/VIDEO_TS && second=$(($(stat -c %s VTS_01_1.VOB) / 2048 / 20)) && "
          "dd if=/dev/zero of=VTS_01_1.VOB bs=2048 seek=$((4 * second)) count=$((2 * second)) conv=notrunc && "
          "truncate -s $((17 * second * 2048)) VTS_01_1.VOB");
    DvdRecording dvd(Folder() + "/scratched");
    dvd.disc->PlayTitle(1, 1);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50));
    dvd.disc->SeekTo(3 * second);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 50 + 4 * 9));
    dvd.disc->PlayTitle(2, 2);
    ASSERT_TRUE(dvd.Shows(DvdPlace::Title, 150 + 4 * 4));
    ASSERT_TRUE(dvd.Shows(DvdPlace::Menu, 30));
}
