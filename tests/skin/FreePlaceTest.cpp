#include "skin/window/FreePlace.h"

#include <gtest/gtest.h>

TEST(FreePlace, IsBesideTheMainWindowOrHidesLittle)
{
    const QRect film(100, 100, 640, 450), left(0, 0, 1280, 800), right(1280, 0, 1280, 800), small(0, 0, 1024, 600);
    const QSize list(360, 450), box(440, 230);
    const struct {
        const char* What;
        QSize Size;
        QRect Main; // with 30 pixels of buttons above the picture, and 60 below it
        QList<QRect> Others, Monitors;
        QPoint Place;
    } cases[] = {
        { "to the right", list, film, {}, { left }, { 740, 100 } },
        { "a low one below", box, film, { { { 740, 100 }, list } }, { left }, { 100, 550 } },
        { "to the left", list, film.translated(500, 0), {}, { left }, { 240, 100 } },
        { "at the edge, over 44 columns", list, film, {}, { { 0, 0, 1056, 600 } }, { 696, 0 } },
        { "over the picture, not the buttons", list, small, {}, { small }, { 664, 30 } },
        { "not on the other one", box, film, { { 0, 560, 700, 240 } }, { left }, { 740, 100 } },
        { "in a corner of the full screen", list, left, {}, { left }, { 920, 30 } },
        { "in the next corner", box, left, { { { 920, 30 }, list } }, { left }, { 0, 30 } },
        { "on the other monitor", list, left, {}, { left, right }, { 1280, 0 } },
        { "not across two monitors", list, film.translated(500, 0), { { 200, 0, 400, 800 } }, { left, right },
            { 1280, 100 } },
    };
    for (const auto& each : cases) {
        const QRect stage = each.Main.adjusted(0, 30, 0, -60);
        EXPECT_EQ(FreePlace(each.Size, each.Main, stage, each.Others, each.Monitors), each.Place) << each.What;
    }
}
