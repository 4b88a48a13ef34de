#include "platform/filters/Container.h"

#include "platform/filters/FileReader.h"
#include "tests/Media.h"
#include "tests/filters/CountingReader.h"

// The last time of a recording says little about its length when advertisements were cut out.
TEST(Container, TakesOffTheLengthWhatTheTimesLeaveOut)
{
    QByteArray film;
    for (const char* from : { "0", "600" }) {
        QFile part(Media("from" + QString(from) + ".ts",
            QString("-f lavfi -i color=s=64x48:r=25:d=8 -g 25 -c:v mpeg2video -output_ts_offset ") + from));
        ASSERT_TRUE(part.open(QIODevice::ReadOnly));
        film += part.readAll();
    }
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(film), "joined.ts", result);
    ASSERT_TRUE(container);
    EXPECT_GT(container->Duration(), 600 * second);
    container->Select({ 0 });
    while (container->Read()) { }
    EXPECT_NEAR(double(container->Duration()) / second, 16, 0.5);
}

// Its index lists what hasn't come yet.
TEST(Container, ASeekBeyondAHalfCopiedFilmLeadsNearTheLastPicturesThere)
{
    QFile file(Media(
        "half-copied.mp4", "-f lavfi -i testsrc=s=160x120:r=5:d=180 -g 25 -c:v mpeg4 -qscale 5 -movflags faststart"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    Result result = S_OK;
    const auto container =
        Container::Open(std::make_shared<CountingReader>(file.read(file.size() / 2)), "half-copied.mp4", result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    for (const int place : { 100, 130, 170 }) {
        const auto reached = container->Seek(place * second, Container::KeyFrame::Before);
        EXPECT_NEAR(double(reached.value_or(0)) / second, 85, 10) << place;
    }
}

TEST(Container, GoesBackToTheFirstPictureOfAListOnTheDisk)
{
    const QString list = Media("list.m3u8",
        "-f lavfi -i testsrc=s=64x48:r=25:d=6 -f lavfi -i sine=d=6 -g 25 -c:v libx264 -c:a aac -f hls -hls_time 2 "
        "-hls_playlist_type vod");
    const auto reader = std::make_shared<FileReader>();
    ASSERT_EQ(reader->Load(list), S_OK);
    Result result = S_OK;
    const auto container = Container::Open(Query<IAsyncReader>(&reader->Output()), list, result);
    ASSERT_TRUE(container);
    container->Select({ 0, 1 });
    for (const int place : { 3, 0 })
        ASSERT_TRUE(container->Seek(place * second));
    PacketPtr picture = container->Read();
    while (picture && picture->stream_index != 0)
        picture = container->Read();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->flags & AV_PKT_FLAG_KEY);
    EXPECT_NEAR(double(container->TimeOf(*picture)) / second, 0, 0.1);
}
