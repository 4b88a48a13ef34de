#include "skin/window/ChosenPlace.h"

#include <gtest/gtest.h>

namespace {

constexpr QSize listSize(360, 400), boxSize(440, 230);

const TSurroundings::TMonitor laptop { { 0, 0, 1280, 800 }, { 0, 0, 1280, 770 } }, // with a panel at its lower edge
    projector { { 1280, 0, 1920, 1080 }, { 1280, 0, 1920, 1080 } };

using TMonitors = std::vector<TSurroundings::TMonitor>;

TSurroundings Film(const QRect& place, const TMonitors& monitors = { laptop })
{
    return { monitors, place, place, { 0, 30, 0, 60 }, false };
}

TSurroundings FullScreen(const QRect& place, const QRect& filled, const TMonitors& monitors = { laptop })
{
    return { monitors, place, filled, { 0, 30, 0, 60 }, true };
}

TSideWindowNow LeftAt(QPoint place, QSize size, const TSurroundings& around)
{
    TChosenPlace chosen;
    chosen.Size = size;
    chosen.Overlaps = false;
    chosen.Take({ place, size }, around);
    chosen.GlueTo(around.Main);
    return { chosen, size, size == listSize ? 200 : size.height() };
}

} // namespace

TEST(ChosenPlace, LeadsBackWheneverThereIsRoom)
{
    const TMonitors both { laptop, projector };
    const QRect film(100, 100, 640, 450), wider(100, 100, 800, 600), small(100, 100, 320, 240), large(0, 0, 1280, 770),
        onProjector = film.translated(1400, 0);
    const TSideWindowNow beside = LeftAt({ 740, 100 }, listSize, Film(film)),
                         apart = LeftAt({ 900, 300 }, listSize, Film(film)),
                         above = LeftAt({ 100, 100 }, listSize, Film({ 100, 500, 640, 200 })),
                         partly = LeftAt({ 1100, 100 }, listSize, Film(film)),
                         low = LeftAt({ 900, 500 }, listSize, Film(film)),
                         away = LeftAt({ 2000, 300 }, listSize, Film(film, both)),
                         overFilm = LeftAt({ 800, 200 }, listSize, FullScreen(film, laptop.Whole, both));
    TSideWindowNow larger = above;
    larger.Size *= 1.25;
    const struct {
        const char* What;
        TSideWindowNow List;
        TSurroundings Now;
        QRect Place;
    } cases[] = {
        { "beside a wider film", beside, Film(wider), { { 900, 100 }, listSize } },
        { "over one as large as the screen", beside, Film(large), { { 920, 30 }, listSize } },
        { "or on the other monitor", beside, Film(large, both), { { 1280, 0 }, listSize } },
        { "and beside a small one again", beside, Film(small, both), { { 420, 100 }, listSize } },
        { "in full screen where it will be afterwards", beside, FullScreen(small, laptop.Whole),
            { { 420, 100 }, listSize } },
        { "but away from the film, if another monitor is free", beside, FullScreen(film, laptop.Whole, both),
            { { 1280, 100 }, listSize } },
        { "unless a hand has put it there", overFilm, FullScreen(film, laptop.Whole, both),
            { { 800, 200 }, listSize } },
        { "with the film to another monitor", beside, Film(onProjector, both), { { 2140, 100 }, listSize } },
        { "alone where it was left", apart, Film(wider), { { 900, 300 }, listSize } },
        { "as far in sight as it was left", partly, Film(wider), { { 1100, 100 }, listSize } },
        { "in sight, while its monitor is away", away, Film(film), { { 740, 100 }, listSize } },
        { "and on that when it is back", away, Film(film, both), { { 2000, 300 }, listSize } },
        { "away from the film, in a larger skin", larger, Film({ 100, 620, 640, 100 }), { { 100, 120 }, larger.Size } },
        { "no lower than the screen, where its buttons are", low, Film(film), { 900, 500, 360, 270 } },
    };
    for (const auto& each : cases)
        EXPECT_EQ(PlacesNow({ each.List }, each.Now)[0], each.Place) << each.What;
}

TEST(ChosenPlace, IsNotTakenByTheOtherOne)
{
    const QRect film(100, 100, 640, 200);
    const TSideWindowNow list = LeftAt({ 740, 100 }, listSize, Film(film)), unplaced { {}, boxSize, boxSize.height() };
    const std::vector<QRect> full = PlacesNow({ list, unplaced }, FullScreen(film, laptop.Whole));
    EXPECT_EQ(full[0], QRect({ 740, 100 }, listSize));
    EXPECT_FALSE(full[1].intersects(full[0]));
    EXPECT_EQ(PlacesNow({ list, unplaced }, Film(film))[1], QRect({ 100, 300 }, boxSize));

    // Room for one, and nobody has placed them yet.
    const TSurroundings low = Film({ 160, 31, 640, 448 }, { { { 0, 0, 1280, 720 }, { 0, 0, 1280, 690 } } });
    const TSideWindowNow high { {}, { 360, 453 }, 200 };
    EXPECT_EQ(PlacesNow({ high, unplaced }, low)[0], QRect({ 800, 31 }, high.Size));

    TSideWindowNow larger = list, box = LeftAt({ 740, 500 }, boxSize, Film(film)); // below the list
    larger.Size *= 1.25;
    for (const bool isLeftSo : { false, true }) {
        box.Chosen.Overlaps = isLeftSo;
        const std::vector<QRect> places = PlacesNow({ larger, box }, Film(film));
        EXPECT_EQ(places[0], QRect({ 740, 100 }, larger.Size));
        EXPECT_EQ(places[1].intersects(places[0]), isLeftSo);
    }

    // In a larger skin over a song's low window there is room for both, if the box makes room for the list.
    const QRect song(160, 86, 640, 240);
    TSideWindowNow bigList = LeftAt({ 800, 86 }, listSize, Film(song)),
                   bigBox = LeftAt({ 160, 326 }, boxSize, Film(song));
    bigList.Size = { 540, 680 };
    bigBox.Size = { 660, 348 };
    const std::vector<QRect> crowded = PlacesNow({ bigList, bigBox }, Film(song));
    EXPECT_FALSE(crowded[0].intersects(crowded[1])) << crowded[1].x();

    // In twice its size, the list stands beside the film as before, and the box makes room for it.
    const QRect screen(0, 0, 1600, 900), film100(200, 100, 640, 448), film200(200, 100, 640, 536);
    const TMonitors one { { screen, screen } };
    bigList = LeftAt({ 840, 100 }, listSize, Film(film100, one));
    bigBox = LeftAt({ 200, 548 }, boxSize, Film(film100, one));
    bigList.Size = { 720, 900 };
    bigBox.Size = { 880, 464 };
    const std::vector<QRect> doubled = PlacesNow({ bigList, bigBox }, Film(film200, one));
    EXPECT_EQ(doubled[0], QRect(880, 0, 720, 900));
    EXPECT_FALSE(doubled[0].intersects(doubled[1]));
}
