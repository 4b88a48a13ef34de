#include "core/streams/CachedStream.h"
#include "core/streams/FileListStream.h"
#include "core/streams/GrowingFileStream.h"
#include "platform/text/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <atomic>
#include <random>

namespace {

QByteArray Noise(qsizetype size)
{
    std::mt19937 random(5);
    QByteArray bytes(size, Qt::Uninitialized);
    std::generate(bytes.begin(), bytes.end(), [&] { return char(random()); });
    return bytes;
}

// Counts what is asked of it; as a live one it can't go back.
class TSource : public QIODevice {
public:
    explicit TSource(const QByteArray& bytes, bool isLive = false)
        : bytes(bytes)
        , isLive(isLive)
    {
        open(ReadOnly | Unbuffered);
    }
    bool isSequential() const override { return isLive; }
    qint64 size() const override { return bytes.size(); }
    bool seek(qint64 target) override
    {
        at = target;
        return !isLive && QIODevice::seek(target);
    }

    std::atomic<int> Reads = 0;
    std::atomic<bool> Fails = false;
    std::atomic<bool> Hangs = false; // but for the first bytes

protected:
    qint64 readData(char* data, qint64 length) override
    {
        Reads++;
        if (at > 0)
            Hangs.wait(true);
        if (Fails) {
            setErrorString("gone");
            return -1;
        }
        const QByteArray part = bytes.mid(at, length);
        std::copy(part.begin(), part.end(), data);
        at += part.size();
        return part.size();
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const QByteArray bytes;
    const bool isLive;
    qint64 at = 0;
};

} // namespace

TEST(CachedStream, EndsWhereItsSourceEnds)
{
    TCachedStream stream(std::make_unique<TSource>(Noise(100)), 65536);
    EXPECT_EQ(stream.size(), 100);
    EXPECT_EQ(stream.read(200), Noise(100));
    EXPECT_EQ(stream.read(200), "");
    EXPECT_FALSE(stream.seek(500));
    EXPECT_EQ(stream.pos(), 100);
    EXPECT_TRUE(stream.seek(99));
    EXPECT_EQ(stream.read(1), Noise(100).last(1));
}

TEST(CachedStream, RandomReadsGiveWhatTheSourceHolds)
{
    const QByteArray bytes = Noise(1 << 20);
    TCachedStream stream(std::make_unique<TSource>(bytes), 1); // as small as can be
    std::mt19937 random(1);
    qint64 at = 0;
    for (int i = 0; i < 1000; i++) {
        if (i % 3) {
            at =
                i % 2 ? qint64(random() % size_t(bytes.size())) : std::min<qint64>(at + random() % 70000, bytes.size());
            ASSERT_TRUE(stream.seek(at));
        }
        const QByteArray part = stream.read(random() % 90000);
        ASSERT_EQ(part, bytes.mid(at, part.size()));
        at += part.size();
        ASSERT_EQ(stream.pos(), at);
    }
}

TEST(CachedStream, GoingBackInsideTheWindowCostsNoRead)
{
    auto source = std::make_unique<TSource>(Noise(100000));
    const TSource& counted = *source;
    TCachedStream stream(std::move(source), 1 << 20);
    const QByteArray all = stream.read(100001); // up to the end, so the worker rests
    const int reads = counted.Reads;
    EXPECT_TRUE(stream.seek(10));
    EXPECT_EQ(stream.read(50000), all.mid(10, 50000));
    EXPECT_LE(counted.Reads, reads + 1); // it may look once more whether the source has grown
}

TEST(CachedStream, ALiveSourceGoesForwardsOnly)
{
    const QByteArray bytes = Noise(1 << 20);
    TCachedStream stream(std::make_unique<TSource>(bytes, true), 65536);
    EXPECT_EQ(stream.size(), 0);
    EXPECT_EQ(stream.read(10), bytes.first(10));
    EXPECT_TRUE(stream.seek(0));
    EXPECT_EQ(stream.read(10), bytes.first(10));
    EXPECT_TRUE(stream.seek(900000));
    EXPECT_EQ(stream.read(1000), bytes.mid(900000, 1000));
    EXPECT_FALSE(stream.seek(5));
    EXPECT_EQ(stream.read(1000), bytes.mid(901000, 1000));
}

TEST(CachedStream, GivesWhatItHasWhileItsSourceHangs)
{
    auto source = std::make_unique<TSource>(Noise(1 << 20));
    TSource& hanging = *source;
    hanging.Hangs = true;
    TCachedStream stream(std::move(source), 65536);
    EXPECT_EQ(stream.size(), 1 << 20);
    EXPECT_EQ(stream.read(10), Noise(1 << 20).first(10));
    std::this_thread::sleep_for(std::chrono::milliseconds(2100)); // it looks up the size again
    std::atomic<bool> isReleased = false;
    const std::jthread rescue([&](std::stop_token stop) {
        for (int i = 0; i < 100 && !stop.stop_requested(); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        isReleased = true;
        hanging.Hangs = false;
        hanging.Hangs.notify_all();
    });
    EXPECT_EQ(stream.size(), 1 << 20);
    EXPECT_EQ(stream.read(10), Noise(1 << 20).mid(10, 10));
    EXPECT_FALSE(isReleased);
}

TEST(CachedStream, AFailureIsNoEnd)
{
    auto source = std::make_unique<TSource>(Noise(300000));
    TSource& failing = *source;
    failing.Fails = true;
    TCachedStream stream(std::move(source), 65536);
    char byte;
    EXPECT_EQ(stream.read(&byte, 1), -1);
    EXPECT_EQ(stream.errorString(), "gone");
    failing.Fails = false;
    EXPECT_EQ(stream.read(300000), Noise(300000));
}

TEST(CachedStream, AGrowingFileIsReadOn)
{
    QTemporaryDir place;
    const QString name = place.filePath("a.ts");
    TGrowingFileStream writer(name, QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered);
    TCachedStream stream(
        std::make_unique<TGrowingFileStream>(name, QIODevice::ReadOnly | QIODevice::Unbuffered), 65536);
    for (const char* part : { "one", "two", "three" }) {
        writer.write(part);
        EXPECT_EQ(stream.read(100), part);
    }
    EXPECT_EQ(writer.size(), 11);
    try {
        TGrowingFileStream missing(place.filePath("none"));
        FAIL();
    } catch (const EStreamError& error) {
        EXPECT_EQ(
            QString(error.what()), "Cannot open file \"" + place.filePath("none") + "\". No such file or directory");
    }
}

TEST(FileListStream, JoinsItsParts)
{
    QTemporaryDir place;
    const QByteArray bytes = Noise(60);
    TFileListStream stream;
    EXPECT_EQ(stream.read(5), "");
    qsizetype at = 0;
    for (const int size : { 10, 20, 30 }) {
        const QString name = place.filePath(QString::number(size));
        ASSERT_TRUE(WriteFile(name, bytes.mid(at, size)));
        at += size;
        EXPECT_EQ(stream.AddFile(name), at);
    }
    EXPECT_EQ(stream.read(100), bytes);
    EXPECT_TRUE(stream.seek(25));
    EXPECT_EQ(stream.read(10), bytes.mid(25, 10));
    EXPECT_EQ(stream.FileIndexAt(29), 1);
    EXPECT_EQ(stream.FileIndexAt(30), 2);
    EXPECT_EQ(stream.FileStart(2), 30);
    EXPECT_FALSE(stream.seek(61));
    EXPECT_EQ(stream.pos(), 60);
}
