/*
 * Checks the FLV parser against ffprobe on files made by ffmpeg, and against tags built here byte
 * by byte for what ffmpeg does not readily write. Flv puts the file's header before tags that Tag
 * has made, and either can be joined with real files. The tests cover agreement, the reasons for
 * declining a file, recovery from damage, and the size and data of VP6 pictures.
 */
#include "demux/flv/FlvParser.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/WrittenBytes.h"

namespace {

const QString pictures = "-f lavfi -i testsrc2=s=160x120:r=25:d=8 ", sound = "-f lavfi -i sine=d=8 ";

QByteArray Tag(int type, uint32_t stamp, const QByteArray& data)
{
    // The low 24 bits of the stamp come first and its top byte behind them. The header has 1 + 3 +
    // 3 + 1 + 3 = 11 bytes, which the size behind the data counts too, while the size in front
    // counts the data alone.
    return char(type) + Big(data.size(), 3) + Big(stamp, 3) + Big(stamp >> 24, 1) + Zeros(3) + data
        + Big(11 + data.size(), 4);
}

QByteArray Flv(const QByteArray& tags) { return "FLV\x01\x01" + Big(9, 4) + Zeros(4) + tags; }

} // namespace

TEST(FlvParser, AgreesWithFfprobe)
{
    // The last file starts at 16,774 s. Three bytes of milliseconds end at 16,777.216 s, so its
    // stamps need the top byte after about three seconds.
    const std::pair<QString, QString> files[] = {
        { "mp3.flv", pictures + sound + "-c:v flv -g 40 -c:a mp3 -ar 48000" },
        { "pcm.flv", pictures + sound + "-c:v flv -s 176x144 -c:a pcm_s16le -ar 11025 -ac 2" },
        { "adpcm.flv", pictures + sound + "-c:v flv -s 300x258 -g 500 -c:a adpcm_swf -ar 22050" },
        { "short sound.flv", pictures + "-f lavfi -i sine=d=1 -c:v flv -c:a nellymoser -ar 8000" },
        { "sound.flv", sound + "-c:a mp3" }, { "no metadata.flv", pictures + "-c:v flv -flvflags no_metadata" },
        { "top byte.flv", pictures + sound + "-c:v flv -c:a mp3 -output_ts_offset 16774" }, // passes 2^24 ms
    };
    for (const auto& [name, what] : files)
        EXPECT_EQ(DifferencesFromFfprobe(Media(name, what), ProbeFlvParser), "") << name.toStdString();
}

TEST(FlvParser, HandsOverWhatItWouldLose)
{
    const QByteArray one = BytesOfFile(Media("silent.flv", pictures + "-c:v flv"));
    // Cutting off 13 bytes removes the header of 9 and the empty size of 4, so that only tags are
    // joined on. Joined to itself, the file starts again at its first stamp, and the clock goes
    // back. In 0x29 the bit 0x20 marks a filtered tag, and 9 a picture.
    const std::pair<QByteArray, const char*> cases[] = {
        { BytesOfFile(Media("h264.flv", pictures + "-t 1 -c:v libx264")), "picture codec 7 is not known" },
        { BytesOfFile(Media("aac.flv", pictures + sound + "-t 1 -c:v flv -c:a aac")), "sound format 10 is not known" },
        { one + one.mid(13), "the clock jumps" },
        { one + Zeros(8 << 20), "a hole" },
        { one + Tag(8, 8000, "\x2E sound"), "a track begins, or changes its codec, within the file" },
        { Flv(Tag(18, 0, "\x02" + Big(10, 2) + "onTextData") + one.mid(13)), "subtitles" },
        { Flv(Tag(0x29, 0, "secret")), "encryption" },
    };
    for (const auto& [bytes, reason] : cases)
        EXPECT_EQ(WhyNotKept(bytes, ProbeFlvParser), reason);
}

TEST(FlvParser, ReadsOnBehindDamage)
{
    QByteArray bytes = BytesOfFile(Media("silent.flv", pictures + "-c:v flv"));
    const auto whole = ReadAllPackets(*Opened(bytes, ProbeFlvParser)).Pictures;
    // The bytes overwritten are as many as a tag's header has. Read as one, they would be a
    // picture tag of 0x090909 bytes, so the sizes can't lead on to the next tag.
    bytes.replace(whole[50].Position, 11, QByteArray(11, '\x09'));
    const auto damaged = ReadAllPackets(*Opened(bytes, ProbeFlvParser)).Pictures;
    ASSERT_EQ(damaged.size(), whole.size() - 1);
    // Only picture 50 is gone, so the one behind it has moved up into its place.
    EXPECT_EQ(damaged[50].Data, whole[51].Data);
}

TEST(FlvParser, Vp6HasItsAdjustedSizeAndLosesItsPrefix)
{
    const QByteArray frame = QByteArray::fromHex("0046 0F14 0F14"); // a key frame of 15 rows and 20 columns
    // 15 rows and 20 columns of 16 pixels make 320 by 240. The byte 0x28 takes 2 from the width
    // and 8 from the height, which leaves 318 by 232. The second prefix is that of VP6 with
    // transparency, whose three further bytes tell where the transparency begins, here right
    // behind the 6 bytes of the frame.
    for (const QByteArray& prefix : { QByteArray("\x14\x28"), "\x15\x28" + Big(frame.size(), 3) }) {
        const auto file = Opened(Flv(Tag(9, 0, prefix + frame) + Tag(9, 40, prefix + frame)), ProbeFlvParser);
        EXPECT_EQ(file->Video()->Bitmap().biWidth, 318);
        EXPECT_EQ(file->Video()->Bitmap().biHeight, 232);
        EXPECT_EQ(file->NextPacket(file->VideoQueue)->Data, frame);
    }
}
