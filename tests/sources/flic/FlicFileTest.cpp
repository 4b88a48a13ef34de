#include "sources/flic/FlicFile.h"

#include "platform/text/Files.h"
#include "tests/Media.h"
#include "tests/demux/WrittenBytes.h"

#include <random>

namespace {

constexpr int width = 41, height = 13;

QByteArray Chunk(int type, const QByteArray& data)
{
    return Little(uint64_t(data.size()) + 6, 4) + Little(uint64_t(type), 2) + data;
}

QByteArray Frame(const QByteArrayList& chunks)
{
    const QByteArray data = chunks.join();
    return Little(uint64_t(data.size()) + 16, 4) + Little(0xF1FA, 2) + Little(uint64_t(chunks.size()), 2)
        + QByteArray(8, 0) + data;
}

QByteArray Random(std::mt19937& random, int count)
{
    QByteArray bytes;
    for (int i = 0; i < count; i++)
        bytes += char(random());
    return bytes;
}

QByteArray Headed(bool isFlc, const QByteArray& frames)
{
    const QByteArray header = Little(uint64_t(frames.size()) + 128, 4) + Little(isFlc ? 0xAF12 : 0xAF11, 2)
        + Little(5, 2) + Little(width, 2) + Little(height, 2) + Little(8, 2) + Little(3, 2) + Little(isFlc ? 71 : 5, 4);
    return header.leftJustified(128, '\0') + frames;
}

// Every kind of chunk, with runs, skips and single pixels.
QByteArray Animation(bool isFlc)
{
    std::mt19937 random(7);
    QByteArray all;
    QByteArray colours = Little(1, 2) + QByteArray(2, 0) + Random(random, 768);
    if (!isFlc) {
        for (qsizetype i = 4; i < colours.size(); i++)
            colours[i] = char(colours[i] & 0x3F);
    }
    QByteArray runs;
    for (int y = 0; y < height; y++)
        runs += QByteArray(1, 2) + char(11) + char(random()) + char(-30) + Random(random, 30);
    all += Frame({ Chunk(isFlc ? 4 : 11, colours), Chunk(15, runs) });

    QByteArray changes = isFlc ? Little(2, 2) : Little(3, 2) + Little(2, 2); // two rows, from the fourth on
    for (int y = 0; y < 2; y++) {
        if (isFlc)
            changes += Little(0x10000 - 3, 2) + Little(2, 2) + char(4) + char(3) + Random(random, 6) + char(2)
                + char(-5) + Random(random, 2);
        else
            changes +=
                char(2) + QByteArray(1, 5) + char(7) + Random(random, 7) + char(1) + char(-9) + Random(random, 1);
    }
    all += Frame({ Chunk(isFlc ? 7 : 12, changes) });
    all += Frame({ Chunk(13, {}) });
    all += Frame({ Chunk(16, Random(random, (width + 3) / 4 * 4 * height)) });
    all += Frame({});
    return Headed(isFlc, all);
}

QByteArray PictureOf(TFlicFile& file, int frame)
{
    file.Decode(frame, [] { return false; });
    QByteArray pixels;
    for (int y = 0; y < file.Height(); y++) {
        for (const uint8_t pixel : file.Row(y))
            pixels += Little(file.Palette()[pixel], 4);
    }
    return pixels;
}

TEST(FlicFile, ShowsWhatFfmpegShows)
{
    for (const bool isFlc : { false, true }) {
        const QString name = Folder() + (isFlc ? "/a.flc" : "/a.fli");
        const QByteArray bytes = Animation(isFlc);
        ASSERT_TRUE(WriteFile(name, bytes));
        const QByteArray theirs =
            Shell("ffmpeg -v error -i '" + name + "' -f rawvideo -pix_fmt bgr0 -fps_mode passthrough -");
        TMemorySource source(bytes);
        TFlicFile file(source);
        ASSERT_TRUE(file.Open());
        EXPECT_EQ(file.FrameCount(), 5);
        EXPECT_EQ(file.FrameTime(), isFlc ? 71 * millisecond : 5 * second / 70);
        for (const int frame : { 0, 1, 2, 3, 4, 1, 3, 0 }) { // also backwards
            QByteArray picture = PictureOf(file, frame),
                       their = theirs.mid(frame * width * height * 4, width * height * 4);
            for (qsizetype i = 3; i < their.size(); i += 4)
                their[i] = 0;
            EXPECT_EQ(picture, their) << (isFlc ? "FLC, frame " : "FLI, frame ") << frame;
        }
    }
}

TEST(FlicFile, BeginsAnewAfterItsEnd)
{
    const QByteArray twoColours = Little(1, 2) + QByteArray(1, 1) + char(2) + "abcdef";
    const QByteArray oneRow = Little(3, 2) + Little(1, 2) + char(1) + char(5) + char(-9) + char(2);
    std::mt19937 random(3);
    const QByteArray bytes = Headed(false,
        Frame({ Chunk(4, twoColours), Chunk(12, oneRow) })
            + Frame({ Chunk(4, Little(1, 2) + QByteArray(2, 0) + Random(random, 768)),
                Chunk(16, Random(random, width * height)) }));
    TMemorySource source(bytes);
    TFlicFile file(source);
    ASSERT_TRUE(file.Open());
    const QByteArray first = PictureOf(file, 0);
    EXPECT_NE(PictureOf(file, 1), first);
    EXPECT_EQ(PictureOf(file, 0), first);
}

TEST(FlicFile, SurvivesDamage)
{
    std::mt19937 random(1);
    for (int i = 0; i < 3000; i++) {
        QByteArray bytes = Animation(i % 2);
        for (int changes = 0; changes < 6; changes++)
            bytes[qsizetype(128 + random() % size_t(bytes.size() - 128))] = char(random() % 3 ? random() : 0);
        TMemorySource source(bytes);
        TFlicFile file(source);
        for (int frame = 0; file.Open() && frame < file.FrameCount(); frame++)
            file.Decode(frame, [] { return false; });
    }
}

} // namespace
