// Which source an item gets by the lists of the engines, and how it plays there.
#include "Bench.h"

#include "filterbase/graph/GraphTools.h"

TEST(Engines, TakeWhatTheirListsName)
{
    const QString film = Film("listed.mkv", 4), decoy = Folder() + "/film.rarbg.mkv";
    Shell("cp " + film + " " + decoy);
    const QString voice = Media("voice.ra", "-f lavfi -i sine=r=8000:d=4 -c:a real_144 -ac 1 -f rm");
    const QString oldVoice = // in which only the player's own parser finds each place
        Text("old.ra", QByteArray(".ra\xFD\0\3\0\x18", 8) + QByteArray(19, 0) + "\4lpcJ" + QByteArray(4000, 0));
    const struct {
        const char* List;
        const char* Types;
        QString File;
        const char* Source; // null: none of theirs
    } cases[] = {
        { "MPlayerString", ".NRG .mkv", film, "VTL MPlayer Source Filter" },
        { "QuickTimeString", "mov,mkv;.MKV", film, "VTL QuickTime Source Filter" },
        { "RealMediaBaseString", "/LISTED.", film, "VTL RealMedia Source Filter" },
        { "MPlayerString", ".NRG", film, nullptr },
        { "MPlayerString", ".NRG", decoy, nullptr },
        { "MPlayerString", ".NRG", voice, "VTL RealMedia Source Filter" },
        { "MPlayerString", ".NRG", oldVoice, "VTL RA Source" },
    };
    const QuickClock clock(4);
    for (const auto& one : cases) {
        SCOPED_TRACE(one.File.toStdString() + " " + one.Types);
        Bench bench([&](const TSettingsKey& area) { area.WriteString(one.List, one.Types); });
        bench.Opening->PlayEntry(one.File);
        ASSERT_TRUE(bench.Plays(one.File));
        QStringList names;
        for (const TListedFilter& filter : ListGraphFilters(*bench.Playback->Graph(), false))
            names += filter.Filter->Name();
        EXPECT_EQ(names.filter("VTL R").size() + names.filter("VTL Q").size() + names.filter("VTL MP").size(),
            one.Source ? 1 : 0)
            << names.join('|').toStdString();
        EXPECT_TRUE(!one.Source || names.contains(one.Source));
        EXPECT_EQ(bench.Player.Now.HasPicture, !one.File.endsWith(".ra"));
        EXPECT_TRUE(bench.IsAtLeast(2 * second));
        bench.Playback->SeekTo(3 * second, { true, false });
        EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; })); // at its end
        EXPECT_EQ(bench.Reports.size(), 0);
    }
}

// A source that decodes by itself hides nothing about the file.
TEST(Engines, MusicIsStillKnownByWhatWasStored)
{
    Bench bench;
    bench.Opening->PlayEntry(Media("song.mp3", "-f lavfi -i sine=r=44100:d=3 -b:a 128k"));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    EXPECT_TRUE(bench.Playback->Graph()->FindByName("VTL MP3 Source(BASS)"));
    EXPECT_EQ(bench.Player.Now.Sound.Type, "mp3");
    EXPECT_EQ(bench.Player.Now.Sound.BitRate, 128);
    EXPECT_EQ(bench.Player.Now.Sound.SampleRate, 44100);
}

TEST(Engines, RawFramesAreNamedByTheirKind)
{
    const QString tone = "-f lavfi -i sine=r=48000:d=3 -strict -2 ";
    for (const auto& [file, kind] : { std::pair(Media("named.ac3", tone + "-c:a ac3"), "ac3"),
             std::pair(Media("named.dts", tone + "-c:a dca"), "dts") }) {
        Bench bench;
        bench.Opening->PlayEntry(file);
        ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
        EXPECT_EQ(bench.Player.Now.Sound.Type, kind);
    }
}
