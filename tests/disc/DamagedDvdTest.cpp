#include "Discs.h"

#include "platform/disc/DvdNavigator.h"
#include "platform/disc/RawDisc.h"
#include "tests/filters/Tools.h"

#include <sys/stat.h>

// Lengths and commands that make no sense reach the libraries that read discs.
TEST(DvdNavigator, DamagedDiscsEndWithoutAFault)
{
    RegisterMachineFilters();
    const QString source = SmallDvd() + "/VIDEO_TS/";
    for (int seed = 1; seed <= 12; seed++) {
        const QString disc = Folder() + "/damaged" + QString::number(seed);
        const QString share = seed % 2 ? "0.0001" : "0"; // of the tables' bits
        Shell("mkdir -p '" + disc + "/VIDEO_TS' && cd '" + source + "' && for file in *.IFO; do zzuf -s "
            + QString::number(seed) + " -r " + share + " <$file >'" + disc
            + "/VIDEO_TS/'$file; done; for file in *.VOB; do zzuf -s " + QString::number(seed) + " -r 0.002 <$file >'"
            + disc + "/VIDEO_TS/'$file; done");
        const auto navigator = std::make_shared<DvdNavigator>();
        FilterGraph graph;
        (void)graph.Add(std::make_shared<Recorder>(MEDIATYPE_Video, true), "Pictures");
        (void)graph.Add(std::make_shared<Recorder>(MEDIATYPE_Audio, true), "Sound");
        (void)graph.Add(navigator, "Disc");
        if (Failed(navigator->Load(disc)) || Failed(graph.RenderOutputs(*navigator)))
            continue;
        (void)graph.Run();
        navigator->PlayTitle(1 + seed % 2, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        navigator->SeekTo(5 * second);
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        (void)graph.Stop();
    }
}

// Two menus without pictures lead to each other.
TEST(DvdNavigator, MenusInACircleEndTheDisc)
{
    RegisterMachineFilters();
    (void)SmallDvd();
    const QString disc = Folder() + "/circle";
    Shell("export VIDEO_FORMAT=PAL; cd '" + Folder() + "'; cat >circle.xml; dvdauthor -o circle -x circle.xml",
        "<dvdauthor><vmgm><fpc>jump vmgm menu 1;</fpc><menus><pgc entry=\"title\"><pre>jump menu "
        "2;</pre></pgc><pgc><pre>jump menu 1;</pre></pgc>"
        "</menus></vmgm><titleset><titles><pgc><vob file=\"two.mpg\"/></pgc></titles></titleset></dvdauthor>");
    const auto navigator = std::make_shared<DvdNavigator>();
    FilterGraph graph;
    (void)graph.Add(std::make_shared<Recorder>(MEDIATYPE_Video, true), "Pictures");
    (void)graph.Add(navigator, "Disc");
    ASSERT_EQ(navigator->Load(disc), S_OK);
    (void)graph.RenderOutputs(*navigator);
    (void)graph.Run();
    EXPECT_TRUE(WaitForEvent(graph, EC_ERRORABORT));
}

// Nobody will ever write into them.
TEST(Discs, PipesAmongTheirFilesKeepNobodyWaiting)
{
    const QString disc = Folder() + "/pipes", table = disc + "/VIDEO_TS/VIDEO_TS.IFO", sheet = disc + "/songs.cue";
    Shell("mkdir -p '" + disc + "/VIDEO_TS'; cat >'" + sheet + "'",
        "FILE \"songs.bin\" BINARY\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n");
    for (const QString& pipe : { table, disc + "/songs.bin", disc + "/film.iso" })
        ASSERT_EQ(mkfifo(pipe.toUtf8().constData(), 0600), 0);
    for (const QString& place : { disc, table, disc + "/film.iso" })
        EXPECT_EQ(ReadDvdContents(place), nullptr);
    EXPECT_EQ(RawDisc::Open(sheet), nullptr);
}
