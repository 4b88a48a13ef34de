#include "platform/graph/TrackChoice.h"

#include <gtest/gtest.h>

TEST(TrackChoice, GoesByTheWishesAndThenByTheFlags)
{
    constexpr TrackFlags none, byDefault { .isDefault = true }, forced { .isDefault = true, .isForced = true },
        comment { .isDefault = true, .isComment = true };
    const struct {
        std::vector<TrackFacts> tracks;
        QStringList wishes;
        int chosen;
    } cases[] = {
        { {}, {}, -1 },
        { { { "", "jpn", none }, { "", "eng", byDefault } }, {}, 1 },
        { { { "", "eng", comment }, { "", "eng", byDefault } }, {}, 1 },
        { { { "", "eng", byDefault }, { "", "jpn", none } }, { "JPN" }, 1 },
        { { { "Signs", "eng", forced }, { "", "eng", none }, { "", "eng", byDefault } }, { "ENG" }, 2 },
        { { { "", "kor", forced }, { "", "eng", none }, { "", "jpn", none } }, { "KO", "EN" }, 1 },
        { { { "", "kor", forced }, { "", "jpn", none } }, { "KO", "EN" }, 0 },
        { { { "", "eng", none }, { "", "pt-BR", none }, { "", "ger", none } }, { "DE", "POR" }, 2 },
        // A title may name the language, or anything else; a part of a word is no language.
        { { { "Digital", "", none }, { "Russian", "", none }, { "In Italian", "", none } }, { "US", "ITA" }, 2 },
        { { { "", "eng", none }, { "French", "fre", none } }, { "JPN", "EN" }, 0 },
        { { { "", "eng", none }, { "Director's commentary", "eng", none } }, { "commentary" }, 1 },
        { { { "", "eng", none } }, { "KOR" }, -1 },
    };
    for (const auto& [tracks, wishes, chosen] : cases)
        EXPECT_EQ(ChooseTrack(tracks, wishes), chosen) << wishes.join(' ').toStdString();
}
