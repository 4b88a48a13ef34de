#include "platform/filters/SubtitlePackets.h"

#include "platform/filters/Container.h"
#include "tests/PictureSubtitles.h"
#include "tests/filters/CountingReader.h"

TEST(EarlierSubtitles, AreFoundWithoutReadingTheFilmBetweenThem)
{
    constexpr int length = 60;
    const QString lines = Folder() + "/earlier.srt";
    Shell("cat > '" + lines + "'",
        "1\n00:00:12,000 --> 00:00:21,000\nfirst\n\n2\n00:00:17,500 --> 00:00:22,000\nsecond\n\n"
        "3\n00:00:44,000 --> 00:00:52,000\nlast\n");
    const QString film = Media("earlier.mkv",
        QString("-f lavfi -i color=s=320x240:r=2:d=%1 -i '%2' -c:s srt -c:v rawvideo -cluster_time_limit 1000")
            .arg(length)
            .arg(lines));
    const QString old = Folder() + "/earlier-old.mkv"; // its index has no subtitles
    Shell(QString("mkvmerge -q -o '%1' --cues 1:none '%2'").arg(old, film));

    for (const QString& name : { film, old }) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const auto reader = std::make_shared<CountingReader>(file.readAll());
        Result result = S_OK;
        const auto container = Container::Open(reader, name, result);
        ASSERT_TRUE(container);
        container->Select({ 0, 1 });
        EarlierSubtitles earlier;
        for (const auto& [at, expected] : { std::pair(20, "first second"), { 50, "last" }, { 35, "" } }) {
            SCOPED_TRACE(name.toStdString() + " at " + std::to_string(at));
            ASSERT_EQ(container->Seek(at * second), at * second);
            reader->Count = 0;
            QByteArrayList found;
            const auto lines = earlier.Before(*container, at * second).value();
            for (const PacketPtr& packet : lines)
                found << QByteArray(reinterpret_cast<const char*>(packet->data), packet->size);
            EXPECT_STREQ(found.join(' ').constData(), expected);
            EXPECT_EQ(container->TimeOf(*container->Read()), at * second);
            if (name == film) {
                EXPECT_LT(reader->Count, reader->Bytes.size() / length * 7);
            }
        }
    }
}

// A seek doesn't wait for them there: they are looked for while the film goes on.
TEST(EarlierSubtitles, LeaveABroadcastWhereItIs)
{
    const QString film = Media("earlier.m2ts",
        "-f lavfi -i color=s=320x180:r=5:d=20 -i '" + PictureSubtitles("earlier.sup", { { 0, 500 }, { 7000, 12000 } })
            + "' -map 0 -map 1 -c:v mpeg2video -g 5 -c:s copy -mpegts_m2ts_mode 1");
    QFile file(film);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(file.readAll()), film, result);
    ASSERT_TRUE(container);
    container->Select({ 0, 1 });
    const auto keyFrame = container->Seek(10 * second);
    ASSERT_TRUE(keyFrame);
    const auto next = [&] { return container->TimeOf(*container->Read()); };
    const Time first = next();
    EarlierSubtitles earlier;
    bool mayGoOn = false; // the film comes first
    EXPECT_FALSE(earlier.Before(*container, *keyFrame, [&] { return std::exchange(mayGoOn, !mayGoOn); }));
    const auto lines = earlier.Before(*container, *keyFrame).value();
    ASSERT_FALSE(lines.empty());
    EXPECT_NEAR(double(container->TimeOf(*lines.back())), 7.0 * second, 0.1 * second);
    EXPECT_EQ(next(), first + second / 5);
}

TEST(TimedText, InAnotherCodePageStaysAsItIs)
{
    EXPECT_EQ(TextOfTimedText(QByteArray("\0\4\xC7\xD1\xB1\xDB", 6)), "\xC7\xD1\xB1\xDB");
    EXPECT_EQ(TextOfTimedText(QByteArray("\0\6\xFE\xFF\xD5\x5C\xAE\x00", 8)), "한글");
    EXPECT_EQ(TextOfTimedText(QByteArray("\0\13", 2) + QByteArray("한글자막").chopped(1)), "한글자") << "cut off";
}
