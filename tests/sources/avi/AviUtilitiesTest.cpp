/*
 * Tests the helpers that judge an AVI index, list key frames, pick the files that can be joined
 * and change the frame rate. The files are made on the spot, then cut, lengthened or altered in
 * single bytes to get the damaged kinds. Where a true answer is needed from elsewhere, ffprobe
 * gives it.
 */
#include "sources/avi/AviUtilities.h"

#include "platform/text/Files.h"
#include "tests/Media.h"

namespace {

// 75 pictures with a key frame at every 25th, thus at 0, 1 and 2 seconds.
const QString film = "-f lavfi -i testsrc2=s=128x96:r=25:d=3 -f lavfi -i sine=d=3 -c:v mpeg4 -g 25 ";

// Writes the first part of a file beside it and leaves the file itself as it was, so that one film
// serves several cuts.
QString Cut(const QString& file, double share)
{
    const QString name = file + ".cut";
    const QByteArray bytes = ReadFile(file).value();
    EXPECT_TRUE(WriteFile(name, QByteArrayView(bytes).first(qsizetype(share * double(bytes.size())))));
    return name;
}

TEST(AviUtilities, KnowWhichIndexIsUsable)
{
    const QString whole = Media("whole.avi", film);
    EXPECT_EQ(CheckAVIIndex(whole), IndexedAvi);
    QByteArray longer = ReadFile(whole).value();
    // A second RIFF part that the index at the end of the first knows nothing of. The length is
    // given because the literal has zero bytes, at which it would end otherwise.
    longer += QByteArray("RIFF\x20\0\0\0AVIXLIST\x14\0\0\0movi", 24);
    ASSERT_TRUE(WriteFile(Folder() + "/longer.avi", longer));
    EXPECT_EQ(CheckAVIIndex(Folder() + "/longer.avi"), IndexedStart);
    QByteArray wrong = ReadFile(whole).value();
    // An entry has four fields of four bytes, the size being the last. Byte 14 is the third of the
    // size, lowest first, so 0x40 there adds 0x400000.
    wrong[wrong.indexOf("01wb", wrong.lastIndexOf("idx1") + 400) + 14] = '\x40'; // a size of 4 MB
    ASSERT_TRUE(WriteFile(Folder() + "/wrong.avi", wrong));
    EXPECT_EQ(CheckAVIIndex(Folder() + "/wrong.avi"), DamagedAvi);
    for (const double share : { 0.01, 0.5, 0.95 })
        EXPECT_EQ(CheckAVIIndex(Cut(whole, share)), DamagedAvi) << share;
    EXPECT_EQ(CheckAVIIndex(Media("palette.avi", "-f lavfi -i testsrc=d=1 -pix_fmt pal8 -c:v rawvideo")), DamagedAvi);
    EXPECT_EQ(CheckAVIIndex(Media("song.wav", "-f lavfi -i sine=d=1")), NoAvi);
    EXPECT_EQ(CheckAVIIndex(Folder() + "/nothing"), NoAvi);
}

TEST(AviUtilities, ListKeyFramesWithAndWithoutAnIndex)
{
    const QString whole = Media("whole.avi", film);
    std::vector<Time> expected;
    for (const QByteArray& line : Shell("ffprobe -v error -select_streams v -show_entries packet=dts_time,flags "
                                        "-of csv=p=0 '"
             + whole + "' | grep K")
                                      .trimmed()
                                      .split('\n'))
        expected.push_back(std::llround(line.split(',')[0].toDouble() * second));
    EXPECT_EQ(expected.size(), 3u);
    EXPECT_EQ(GetAVIKeyFrameList(whole), expected);
    // The cut takes away the index at the end, but the last key frame is at two of three seconds
    // and still there.
    EXPECT_EQ(GetAVIKeyFrameList(Cut(whole, 0.97)), expected);
}

TEST(AviUtilities, JoinOnlyWhatContinuesTheFirst)
{
    const QString first = Media("whole.avi", film), second = Media("second.avi", film),
                  stereo = Media("stereo.avi", film + "-ac 2 ");
    QStringList files { first, second, stereo, first };
    TrimAVIJoinList(files);
    // The stereo file goes, and so does the repeated first file after it.
    EXPECT_EQ(files, QStringList({ first, second }));
}

TEST(AviUtilities, ChangeTheRateInPlace)
{
    const QString file = Media("slower.avi", film);
    EXPECT_TRUE(WriteAVIFrameRate(file, 12'000, 1001));
    EXPECT_FALSE(WriteAVIFrameRate(file, 0, 1));
    // Read after the refused call too, so this also shows that a rate of zero changed nothing.
    const QByteArray rate =
        Shell("ffprobe -v error -select_streams v -show_entries stream=r_frame_rate -of csv=p=0 '" + file + "'");
    EXPECT_EQ(rate.trimmed().toStdString(), "12000/1001");
}

} // namespace
