#include "engine/ArchiveList.h"

#include "platform/text/Files.h"
#include "tests/Media.h"
#include "tests/RarFile.h"

TEST(ArchiveList, HoldsTheMediaOfAnArchiveInItsOrder)
{
    const QString folder = Folder(), zip = folder + "/a,1.zip", rar = folder + "/b.RAR";
    Shell(QString("cd %1 && mkdir -p in && touch b.avi a.mp3 c.txt in/d.MKV in/no && zip -q '%2' b.avi a.mp3 c.txt "
                  "in/d.MKV in/no")
              .arg(folder, zip));
    TRarFile file;
    for (const char* name : { "x.txt", "songs\\y.mp3", "z.mkv" })
        file.Add(name, "words");
    ASSERT_TRUE(WriteFile(rar, file.Ended()));
    const auto list = [](const QString& archive) {
        QStringList shown;
        for (const TPlayListEntry& entry : EntriesOfListOrArchive(archive, "*.AVI;*.MKV;*.MP3;*.TXT"))
            shown += entry.FileName + ' ' + entry.ShownTitle();
        return shown;
    };
    const QString inZip = "zip://" + zip, inRar = "rar://" + rar;
    EXPECT_EQ(list(zip), QStringList({ inZip + ",0 b.avi", inZip + ",1 a.mp3", inZip + ",3 d.MKV" }));
    EXPECT_EQ(list(rar), QStringList({ inRar + ",1 y.mp3", inRar + ",2 z.mkv" }));
    EXPECT_TRUE(list(folder + "/none.zip").isEmpty());
}
