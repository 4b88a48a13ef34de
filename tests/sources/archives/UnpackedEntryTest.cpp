/*
 * Tests an archive entry that can be read while it is still being unpacked. The unpacker is a
 * callback that writes to a device, and a reader waits until the bytes at its position have come.
 * The tests compare reads at random places, free a reader and a writer that would otherwise go on
 * for ages, and look at the errors when the entry can't be stored.
 */
#include "sources/archives/UnpackedEntry.h"
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

TEST(UnpackedEntry, GivesEveryByteBeforeAndAfterAllHaveCome)
{
    std::mt19937 random(1);
    QByteArray whole(3'500'000, '\0');
    std::ranges::generate(whole, [&] { return char(random()); });
    const auto unpack = [&](QIODevice& target) {
        for (qsizetype at = 0; at < whole.size(); at += 70'000)
            ASSERT_GT(target.write(whole.mid(at, 70'000)), 0);
    };
    TUnpackedEntry entry(unpack, 1, 1 << 20); // it is larger than the archive says, and most of it goes to the disk
    for (int i = 0; i < 300; i++) {
        // A read near the end is short: at 3,450,000 it gives 50,000 bytes, and mid() cuts the
        // expected ones in the same way.
        const auto at = qsizetype(random() % uint32_t(whole.size()));
        QByteArray read(100'000, '\0');
        const size_t count = entry.ReadAt(at, std::as_writable_bytes(std::span(read.data(), size_t(read.size()))));
        ASSERT_EQ(read.first(qsizetype(count)), whole.mid(at, read.size())) << at;
    }
    EXPECT_EQ(entry.Size(), whole.size());
}

TEST(UnpackedEntry, FreesWhoWaitsAndStopsWhenNobodyWantsIt)
{
    std::atomic<bool> isStopped { false };
    {
        TUnpackedEntry entry(
            [&](QIODevice& target) {
                // Nothing but a refused write ends this loop. The entry's destructor has to bring
                // that about and wait for it, as isStopped is checked right after the block.
                while (target.write("a", 1) == 1)
                    std::this_thread::yield();
                isStopped = true;
            },
            int64_t(1) << 50, int64_t(1) << 50);
        std::thread person([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            entry.Interrupt(true);
        });
        // The position is far beyond what one byte at a time can reach, so the interruption is
        // what ends the wait.
        std::byte one {};
        EXPECT_THROW(entry.ReadAt(int64_t(1) << 40, { &one, 1 }), EReadFailed);
        person.join();
    }
    EXPECT_TRUE(isStopped);
}

TEST(UnpackedEntry, SaysBeforehandThatTheDiskHasNoPlaceForIt)
{
    const auto isDiskFull = [](int64_t announced) -> std::optional<bool> {
        TUnpackedEntry entry([](QIODevice& target) { target.write("a", 1); }, announced, 1 << 20);
        try {
            entry.AwaitStart(1);
            return {};
        } catch (const ENotStored& error) {
            return error.IsDiskFull;
        }
    };
    EXPECT_EQ(isDiskFull(int64_t(1) << 50), true);
    const auto disk = std::filesystem::space(NativeName(CacheHome()).toStdString());
    EXPECT_EQ(isDiskFull(int64_t(disk.available) - (100 << 20)), true) << "others need some too";

    const QByteArray cache = qgetenv("XDG_CACHE_HOME");
    qputenv("XDG_CACHE_HOME", "/proc"); // where nobody makes a file
    // The third argument of the entry is 1 MB: two need a file, while exactly one still stays in
    // memory.
    EXPECT_EQ(isDiskFull(2 << 20), false);
    EXPECT_EQ(isDiskFull(1 << 20), std::nullopt) << "it needs none";
    // A variable that was not set is null and is removed again, which is not the same as setting
    // it empty.
    cache.isNull() ? qunsetenv("XDG_CACHE_HOME") : qputenv("XDG_CACHE_HOME", cache);
}
