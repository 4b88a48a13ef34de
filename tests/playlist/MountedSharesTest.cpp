#include "playlist/MountedShares.h"

#include <QDir>

#include <gtest/gtest.h>

TEST(MountedShares, AddressesOfFileManagersLeadToTheDesktopsFolders)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // or a desktop would be asked for the others
    const QString shares = qEnvironmentVariable("XDG_RUNTIME_DIR") + "/gvfs/";
    const QString ssh = "sftp:host=cellar,port=22022,user=jo", samba = "smb-share:server=cellar,share=old%20films",
                  web = "dav:host=cellar,ssl=true,prefix=%2Fdav";
    for (const QString& share : { ssh, samba, web })
        ASSERT_TRUE(QDir().mkpath(shares + share));

    const struct {
        QString Address, Found;
    } cases[] = {
        { "sftp://jo@cellar:22022/films/B%C3%BCcher%20%231%20&%20100%25.mkv",
            shares + ssh + "/films/Bücher #1 & 100%.mkv" },
        { "sftp://cellar:22022/a.mkv", shares + ssh + "/a.mkv" },
        { "sftp://eve@cellar:22022/a.mkv", {} },
        { "sftp://jo@cellar/a.mkv", {} },
        { "smb://HOME;jo@Cellar/Old%20films/a.mkv", {} },
        { "smb://Cellar/Old%20films/a.mkv", shares + samba + "/a.mkv" },
        { "smb://cellar/music/a.mp3", {} },
        { "davs://cellar/dav/a.mkv", shares + web + "/a.mkv" },
        { "dav://cellar/dav/a.mkv", {} },
        { "http://cellar/dav/a.mkv", {} },
        { "/films/a.mkv", {} },
    };
    for (const auto& each : cases)
        EXPECT_EQ(NameOnMountedShare(each.Address), each.Found.isEmpty() ? each.Address : each.Found);
    const QStringList album { "sftp://cellar:22022/a%20b/1.mp3", "/a%20b/1.mp3",
        "sftp://cellar:22022/a%20b/100%25.mp3" };
    const QString found = shares + ssh + "/a b/";
    EXPECT_EQ(NamesOnMountedShares(album), QStringList({ found + "1.mp3", album[1], found + "100%.mp3" }));
    QDir(shares).removeRecursively();
}
