#include "engine/ArchiveList.h"

#include "platform/text/CodePage.h"
#include "platform/text/Files.h"
#include "tests/Media.h"
#include "tests/RarFile.h"

TEST(ArchiveList, HoldsTheMediaOfAnArchiveSortedByName)
{
    const QString folder = Folder(), zip = folder + "/a,1.zip", rar = folder + "/b.RAR";
    Shell(
        QString("cd %1 && mkdir -p in && touch b.avi a.mp3 c.txt in/d.MKV in/no 0.m3u in/._d.MKV && zip -q '%2' b.avi "
                "a.mp3 c.txt in/d.MKV in/no 0.m3u in/._d.MKV")
            .arg(folder, zip));
    TRarFile file;
    for (const char* name : { "x.txt", "songs\\y.mp3", "z.mkv" })
        file.Add(name, "words");
    ASSERT_TRUE(WriteFile(rar, file.Ended()));
    const auto list = [](const QString& archive) {
        QStringList shown;
        for (const TPlayListEntry& entry : EntriesOfListOrArchive(archive, "*.AVI;*.M3U;*.MKV;*.MP3;*.TXT"))
            shown += entry.FileName + ' ' + entry.ShownTitle();
        return shown;
    };
    const QString inZip = "zip://" + zip, inRar = "rar://" + rar;
    EXPECT_EQ(list(zip), QStringList({ inZip + ",1 a.mp3", inZip + ",0 b.avi", inZip + ",3 d.MKV" }));
    EXPECT_EQ(list(rar), QStringList({ inRar + ",1 y.mp3", inRar + ",2 z.mkv" }));
    EXPECT_TRUE(list(folder + "/none.zip").isEmpty());
}

TEST(ArchiveList, SortsNamesInForeignCodePagesAsTheyAreShown)
{
    const QByteArray before = ProcessCodePage();
    SetProcessCodePage("CP1251");
    const auto restored = qScopeGuard([&] { SetProcessCodePage(before); });
    TRarFile file;
    const QStringList names { "Песни/Вечер на рейде.mp3", "Песни/Песня о друге.mp3", "Песни/Родина слышит.mp3",
        "Песни/Тёмная ночь.mp3" };
    for (const QString& name : names)
        file.Add(BytesInCodePage(name, "CP866"), "words");
    ASSERT_TRUE(WriteFile(Folder() + "/songs.rar", file.Ended()));
    QStringList shown;
    for (const TPlayListEntry& entry : EntriesOfListOrArchive(Folder() + "/songs.rar", "*.MP3"))
        shown += "Песни/" + entry.ShownTitle();
    EXPECT_EQ(shown, names);
}

TEST(ArchiveList, EachVolumeStandsForTheFirst)
{
    const auto volumes = RarVolumes("film.avi", QByteArray(3000, 'a'), 1000);
    for (size_t i = 0; i < volumes.size(); i++)
        ASSERT_TRUE(WriteFile(QString("%1/film.part%2.rar").arg(Folder()).arg(i + 1), volumes[i]));
    for (const char* name : { "/film.part1.rar", "/film.part3.rar" }) {
        const auto entries = EntriesOfListOrArchive(Folder() + name, "*.AVI");
        ASSERT_EQ(entries.size(), 1u) << name;
        EXPECT_EQ(entries[0].FileName, "rar://" + Folder() + "/film.part1.rar,0") << name;
    }
}

TEST(ArchiveList, HoldsWhatIsInADiscImage)
{
    const auto list = [](const QString& files) {
        static int number = 0;
        const QString disc = QString("%1/disc%2").arg(Folder()).arg(number++);
        Shell(QString(
            "mkdir -p '%1/in' && cd '%1' && touch %2 && genisoimage -quiet -input-charset utf-8 -J -r -o '%1.iso' .")
                  .arg(disc, files));
        QStringList shown;
        for (const TPlayListEntry& entry : EntriesOfListOrArchive(disc + ".iso", "*.AVI;*.MP4;*.MP3;*.VOB"))
            shown += entry.FileName.section(',', -1) + ' ' + entry.ShownTitle();
        return shown;
    };
    EXPECT_EQ(list("a.txt 'b, 긴 이름의 노래.mp3' in/c.mp4"), QStringList({ "1 b, 긴 이름의 노래.mp3", "2 c.mp4" }));
    EXPECT_EQ(list("'a song.mp3'"), QStringList("0 a song.mp3"));
    EXPECT_TRUE(list("film.avi").isEmpty()) << "it plays as the image itself";
    EXPECT_TRUE(list("a.mp3 && mkdir VIDEO_TS && touch VIDEO_TS/VTS_01_1.VOB").isEmpty()) << "it is a DVD";
}

TEST(ArchiveList, AnImageOfSongsIsReadByItsSheet)
{
    constexpr int sector = 2352, sectorsOfSecond = 75;
    const QString disc = Folder() + "/songs";
    ASSERT_TRUE(WriteFile(disc + ".bin", QByteArray(2 * sectorsOfSecond * sector, 'a')));
    ASSERT_TRUE(WriteFile(disc + ".CUE",
        "FILE \"songs.bin\" BINARY\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 01 00:01:00\n"));
    const auto entries = EntriesOfListOrArchive(disc + ".bin", "*.AVI");
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[1].FileName, disc + ".CUE/Track02.cda");
}

TEST(ArchiveList, NobodyWaitsForAPipe)
{
    for (const char* extension : { "zip", "rar", "iso", "cue" }) {
        const QString pipe = Folder() + "/pipe." + extension;
        Shell("mkfifo '" + pipe + "'");
        EXPECT_TRUE(EntriesOfListOrArchive(pipe, "*").empty()) << extension;
        EXPECT_FALSE(IsSubtitleArchive(pipe, "*", "SRT")) << extension;
    }
}
