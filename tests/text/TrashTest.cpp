#include "platform/text/Trash.h"
#include "platform/text/Files.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <sys/resource.h>

TEST(Trash, KeepsEveryFileWithItsWayBack)
{
    const QTemporaryDir place;
    const QString folder = place.path() + '/', trash = folder + "data/Trash/";
    const auto restore = qScopeGuard([before = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", before); });
    qputenv("XDG_DATA_HOME", (folder + "data").toUtf8());
    const auto clean = qScopeGuard([&] { std::filesystem::remove_all(folder.toStdString()); }); // Qt would lose names

    const QString stem = QString("a b") + QChar(0xDCB0); // no UTF-8
    for (const char* ending : { ".mkv", ".2.mkv" }) {
        ASSERT_TRUE(WriteFile(folder + stem + ".mkv", ending));
        ASSERT_TRUE(SendToRecycleBin(folder + stem + ".mkv"));
        EXPECT_FALSE(FileExists(folder + stem + ".mkv"));
        EXPECT_EQ(ReadFile(trash + "files/" + stem + ending), ending);
        const QByteArray note = ReadFile(trash + "info/" + stem + ending + ".trashinfo").value_or("");
        EXPECT_TRUE(note.startsWith("[Trash Info]\nPath=" + folder.toUtf8() + "a%20b%B0.mkv\nDeletionDate=2"))
            << note.data();
    }

    const QString longest = folder + QString(251, u'x') + ".mkv";
    ASSERT_TRUE(WriteFile(longest, ""));
    EXPECT_TRUE(SendToRecycleBin(longest));
    EXPECT_FALSE(SendToRecycleBin(folder + "missing.mkv"));
    EXPECT_EQ(ListFolder(trash + "info").size(), 3u);
}

TEST(Trash, IsNoPlaceForAFileWhenTheDiskIsFull)
{
    const QTemporaryDir place;
    const auto restore = qScopeGuard([before = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", before); });
    qputenv("XDG_DATA_HOME", (place.path() + "/data").toUtf8());
    const QString film = place.path() + "/film.mkv";
    ASSERT_TRUE(WriteFile(film, "film"));
    EXPECT_TRUE(HasRecycleBin(film));
    EXPECT_TRUE(ListFolder(place.path() + "/data/Trash/info").empty());

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full { 0, usual.rlim_max };
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool hasRoom = HasRecycleBin(film);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(hasRoom);
}
