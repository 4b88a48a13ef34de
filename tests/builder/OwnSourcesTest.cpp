// Which files are read by a source of the player's own, with the choices that it comes with.
#include "tests/builder/Played.h"
#include "tests/disc/Discs.h"

namespace {

const QString tone = "-f lavfi -i sine=440:r=44100:d=1 ";
const QString cover = tone + "-f lavfi -i color=s=32x32:d=0.04 -map 0 -map 1 -disposition:v attached_pic -c:v png ";
const QString film = "-f lavfi -i testsrc=s=160x120:r=25:d=2 " + tone;

constexpr const char* own = "VTL ";
constexpr const char* handedOver = ""; // to the machine's reader, which is named after the file

struct Case {
    const char* File;
    const char* Taker; // how its name begins
    QString Made;
};

// clang-format off
const Case cases[] = {
    { "song.mp3",   "VTL MP3 Source",         tone },
    { "song.ogg",   "VTL OGG Source",         tone + "-c:a libvorbis" },
    { "song.flac",  "VTL FLAC Source",        tone },
    { "song.tta",   "VTL TTA Source",         tone },
    { "song.wv",    "VTL WavPack Source",     tone },
    { "song.m4a",   "VTL MOV/MP4 Source", tone + "-c:a alac" },
    { "song.ac3",   "VTL AC3/DTS Source",     tone },
    { "cover.flac", handedOver,               cover },
    { "song.eac3",  handedOver,               tone },
    { "film.ogg",   "VTL OGG/OGM Reader",     film + "-c:v libtheora -c:a libvorbis" },
};
// clang-format on

} // namespace

TEST(OwnSources, TakeWhatTheyPlayWhole)
{
    for (const Case& one : cases) {
        SCOPED_TRACE(one.File);
        const QString file = Media(QString("sources/") + one.File, one.Made);
        Choices choices;
        Played played(choices, { file });
        ASSERT_EQ(played.built.Outcome, S_OK);
        QString reader;
        for (const auto& filter : played.graph.Filters()) {
            if (Query<IFileSourceFilter>(filter))
                reader = filter->Name();
        }
        if (*one.Taker)
            EXPECT_TRUE(reader.startsWith(one.Taker)) << reader.toStdString();
        else
            EXPECT_FALSE(reader.startsWith(own)) << reader.toStdString();
        EXPECT_TRUE(played.ToEnd());
    }
}

// Each title has a clock of its own, which begins anew.
TEST(OwnSources, TitlesOfASetPlayOneBehindTheOther)
{
    Choices choices;
    Played set(choices, { SmallDvd() + "/VIDEO_TS/VTS_01_0.IFO" });
    ASSERT_EQ(set.built.Outcome, S_OK);
    EXPECT_NEAR(double(set.graph.Duration()) / second, 20, 0.2);
    for (const auto& [place, brightness] : { std::pair(5.5, 70), { 13.5, 154 }, { 18.5, 174 }, { 10.5, 90 } }) {
        ASSERT_TRUE(set.Seek(Time(place * second)));
        EXPECT_NEAR(set.pictures->Notes().front().brightness, brightness, 4) << place;
    }
}
