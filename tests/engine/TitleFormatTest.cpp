#include "engine/TitleFormat.h"
#include "engine/TagTitle.h"
#include "tags/MediaTags.h"
#include "tests/engine/Bench.h"

TEST(TitleFormat, Language)
{
    const QHash<QString, QString> fields = { { "title", "One, two" }, { "album", "it's $upper(a)) [x] 100%" },
        { "year", "1999" }, { "filename", "/films/a.b.mkv" },
        { "comment",
            "a\x01"
            "b" } };
    const std::pair<const char*, const char*> cases[] = {
        { "[%artist% - ]%TITLE%", "One, two" },
        { "$if2(%title%,x)", "One, two" },
        { "$if(%artist%,a,$lower(%album%))", "it's $upper(a)) [x] 100%" },
        { "%comment% $upper(c)", "a b C" },
        { "[a[%title%]]5%%", "5%" },
        { "[a%year%%open", "[a1999" },
        { "$num(7,3) $cut(abcdef,3) $pad(ab,5) $cut(ab,-1).", "007 abc ab ." },
        { "$abbr(Foo Bar,2)/$abbr(Foo Bar,3)/$abbr(Foo Bar)", "Foo Bar/FB/FB" },
        { "$caps(mcDONALD o)/$caps2(mcDONALD o)", "Mcdonald O/McDONALD O" },
        { "$filepart(%filename%) $fileext(%filename%)", "a.b .mkv" },
        { "'$upper(%year%)' $upper(a')'b) $what(a,b)", "$upper(1999) A)B a,b" },
        { "%cmp(:year<2000)%/%cmp(:year>=1999)%/%cmp(:year>1999)%/%cmp(:year=1999)%/%tagln(007)%",
            "1999/1999//1999/7" },
        { "a$upper(b", "a" },
    };
    for (const auto& [format, title] : cases)
        EXPECT_EQ(FormatTitle(format, [&](const QString& name) { return fields.value(name); }).toStdString(), title);

    const auto first = [](const QString& name) { return name == u"rating" ? QString("4") : QString(); };
    EXPECT_EQ(FormatTitle(
                  "%cmp(:rating>3)%/%tagln(:rating)%", [](const QString&) { return QString(); }, first),
        "4/4");
}

TEST(TitleFormat, TagsGiveTheExactTitle)
{
    Bench bench([](TSettingsKey area) {
        area.WriteString("AdvTitleFormat", "$if2(%artist%,?): [%album%/]%title% %channels%");
    });
    const QString song = Media(
        "tagged.mp3", "-f lavfi -i sine=d=30 -metadata 'artist=Ke$ha & Co, (live' -metadata 'title=[a] $cut(b,0)'");
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    EXPECT_EQ(bench.Title.toStdString(), "Ke$ha & Co, (live: [a] $cut(b,0) mono");
}

TEST(TitleFormat, AnAlbumInOneFileTellsTheLengthOfTheSong)
{
    Bench bench;
    bench.Player.Now.FileName = "/m/album.flac";
    bench.Player.Now.Duration = 75 * second;
    TMediaTags tags; // of the file
    tags.Duration = 3'600'000;
    EXPECT_EQ(FormatTagTitle(bench.Player, "/m/album.flac", tags, "%lengthf%"), "00.01.15");
}

// Nobody wants a list of "Artist - ".
TEST(TitleFormat, WithoutATitleTheFileHasItsName)
{
    const struct {
        const char *Format, *WithTitle, *Without;
    } cases[] = {
        { "", "A - T(B)", "" },
        { "%track%. %artist% - %title%", ". A - T", "" },
        { "%artist%[ - %title%]", "A - T", "A" },
        { "$if2(%title%,$filepart(%filename%))", "T", "song" },
        { "%album%", "B", "B" },
        { "%title% %lengthf%", "T 00.01.15", "" },
    };
    for (const auto& [format, withTitle, without] : cases) {
        const Bench bench([&](TSettingsKey area) { area.WriteString("AdvTitleFormat", format); });
        TMediaTags tags;
        std::tie(tags.Title, tags.Artist, tags.Album, tags.Duration) = std::tuple("T", "A", "B", 75000);
        EXPECT_EQ(FormatTagTitle(bench.Player, "/m/song.mp3", tags), withTitle) << format;
        tags.Title.clear();
        EXPECT_EQ(FormatTagTitle(bench.Player, "/m/song.mp3", tags), without) << format;
    }
}
