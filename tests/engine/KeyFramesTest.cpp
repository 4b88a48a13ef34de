#include "engine/KeyFrames.h"
#include "tests/Media.h"

TEST(KeyFrames, AreThoseThatFfprobeFinds)
{
    for (const QString name : { "keys.mkv", "keys.mp4", "keys.avi" }) {
        const QString coding = name.endsWith("avi") ? "-c:v mpeg4" : "-c:v libx264 -bf 2";
        const QString film =
            Media(name, "-f lavfi -i testsrc=s=64x48:r=30000/1001:d=8 -force_key_frames 0.7,2.3,6.1 -g 99 " + coding);
        const QByteArrayList found =
            Shell("ffprobe -v error -skip_frame nokey -show_entries frame=pts_time -of default=nw=1:nk=1 " + film)
                .trimmed()
                .split('\n');
        const std::vector<Time> listed = ReadKeyFrames(film, {});
        ASSERT_EQ(qsizetype(listed.size()), found.size()) << name.toStdString();
        for (qsizetype i = 0; i < found.size(); i++)
            EXPECT_NEAR(double(listed[size_t(i)]) / second, found[i].toDouble(), 1e-5) << name.toStdString();
    }
}
