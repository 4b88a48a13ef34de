// Files that ffmpeg makes, read by us and by ffprobe.
#include "tags/MediaTags.h"

#include "platform/text/Files.h"

#include <QBuffer>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

extern "C" {
#include <libavutil/log.h>
}

namespace {

const QString title = "봄날의 노래, 2부", artist = "Tom & 제리", album = "Été";

QByteArray OutputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(60'000)) << program.toStdString();
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}

struct TCase {
    const char* Name;
    const char* Source;
    const char* Encoder;
};

void PrintTo(const TCase& tried, std::ostream* out) { *out << tried.Name; }

class AgainstFfprobe : public testing::TestWithParam<TCase> { };

} // namespace

TEST_P(AgainstFfprobe, TagsLengthAndBitRateAgree)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(GetParam().Name);
    OutputOf("ffmpeg",
        QStringList { "-v", "error", "-f", "lavfi", "-i", GetParam().Source } + QString(GetParam().Encoder).split(' ')
            + QStringList { "-metadata", "title=" + title, "-metadata", "artist=" + artist, "-metadata",
                "album=" + album, "-metadata", "track=3/12", file });
    const QJsonObject format =
        QJsonDocument::fromJson(OutputOf("ffprobe", { "-v", "error", "-show_format", "-of", "json", file }))["format"]
            .toObject();

    const auto tags = ReadMediaTags(file);
    ASSERT_TRUE(tags);
    EXPECT_EQ(tags->Title, title);
    EXPECT_EQ(tags->Artist, artist);
    EXPECT_EQ(tags->Album, album);
    const double duration = format["duration"].toString().toDouble(), rate = format["bit_rate"].toString().toDouble();
    ASSERT_GT(duration, 0);
    ASSERT_GT(rate, 0);
    EXPECT_NEAR(tags->Duration.value_or(0) / 1000. / duration, 1, 0.01)
        << tags->Duration.value_or(0) << " " << duration;
    EXPECT_NEAR(tags->BitRate * 1000 / rate, 1, 0.01) << tags->BitRate << " " << rate;

    // Damaged files may say anything, but neither fault nor hang; the sanitizers see more than this test.
    av_log_set_level(AV_LOG_FATAL);
    QByteArray damaged = ReadFile(file).value();
    std::mt19937 random(1);
    for (int i = 0; i < 500; i++) {
        const qsizetype at = qsizetype(random() % 700);
        const char before = std::exchange(damaged[at], char(random()));
        QBuffer bytes(&damaged);
        bytes.open(QIODevice::ReadOnly);
        ReadMediaTags(bytes);
        if (i % 8 != 0)
            damaged[at] = before;
    }
}

INSTANTIATE_TEST_SUITE_P(Formats, AgainstFfprobe,
    testing::Values(TCase { "constant.mp3", "anoisesrc=d=30:a=0.3", "-b:a 128k -ac 2 -id3v2_version 3 -write_id3v1 1" },
        TCase { "mono.mp3", "sine=d=30", "-b:a 64k" }, // its first frame has another rate
        TCase { "variable.mp3", "sine=d=30", "-q:a 4 -id3v2_version 4" },
        TCase { "speech.mp3", "anoisesrc=d=30:r=22050:a=0.3", "-q:a 6 -ac 1 -id3v2_version 3" },
        TCase { "plain.ogg", "anoisesrc=d=30:a=0.3", "-c:a libvorbis -ac 2" },
        TCase { "fine.ogg", "anoisesrc=d=30:r=96000:a=0.3", "-c:a libvorbis -ac 2" },
        TCase { "windows.wma", "anoisesrc=d=30:a=0.3", "-c:a wmav2 -b:a 128k -ac 2" },
        TCase { "lossless.flac", "sine=d=30", "-c:a flac" },
        TCase { "modern.opus", "anoisesrc=d=30:a=0.3", "-c:a libopus" },
        TCase { "bought.m4a", "anoisesrc=d=30:a=0.3", "-c:a aac" }));

TEST(Tags, NameEveryArtist)
{
    const struct {
        const char* Name;
        QByteArray Between; // two values
    } files[] = { { "two.wv", QByteArray(1, '\0') },
        { "two.m4a", QByteArray::fromHex("00000015") + "data" + QByteArray::fromHex("0000000100000000") } };
    const QTemporaryDir folder;
    for (const auto& [name, between] : files) {
        const QString file = folder.filePath(name);
        const QByteArray one = "누구", reserved(between.size(), '|');
        OutputOf("ffmpeg",
            { "-v", "error", "-f", "lavfi", "-i", "sine=d=1", "-metadata", "artist=" + one + reserved + "Other",
                file });
        QByteArray bytes = ReadFile(file).value();
        const qsizetype at = bytes.indexOf(one + reserved) + one.size();
        bytes.replace(at, between.size(), between);
        if (const qsizetype size = at - one.size() - 16; bytes.sliced(size + 4, 4) == "data") // which held both
            bytes[size + 3] = char(16 + one.size());
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::ReadOnly);
        EXPECT_EQ(ReadMediaTags(buffer).value_or(TMediaTags()).Artist, "누구, Other") << name;
    }
}
