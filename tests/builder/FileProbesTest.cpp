/*
 * Checks IsAVIDamaged against a complete film, the same film cut to three shorter lengths, and
 * inputs that are not AVI or do not exist.
 */
#include "engine/builder/FileProbes.h"

#include "tests/builder/Tools.h"

namespace {

QString Cut(const QString& file, const QString& name, double share)
{
    QFile whole(file), part(Folder() + '/' + name);
    EXPECT_TRUE(whole.open(QIODevice::ReadOnly) && part.open(QIODevice::WriteOnly));
    part.write(whole.read(qint64(double(whole.size()) * share)));
    return part.fileName();
}

} // namespace

TEST(FileProbes, SeeWhetherAnAviFileIsWhole)
{
    const QString whole = Film("film.avi", "-c:v mpeg4 -c:a mp3");
    EXPECT_FALSE(IsAVIDamaged(whole));
    for (const double share : { 0.9, 0.5, 0.01 })
        EXPECT_TRUE(IsAVIDamaged(Cut(whole, "cut.avi", share))) << share;
    // A palette isn't expected there.
    EXPECT_TRUE(IsAVIDamaged(Media("palette.avi", "-f lavfi -i testsrc=d=1 -pix_fmt pal8 -c:v rawvideo")));
    // Sound in another container and a missing file both count as undamaged, so false does not
    // promise a readable AVI.
    EXPECT_FALSE(IsAVIDamaged(Song("song.wav")));
    EXPECT_FALSE(IsAVIDamaged(Folder() + "/nothing"));
}
