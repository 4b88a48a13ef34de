/*
 * Runs the ASF parser on films and songs made by ffmpeg and compares the result with ffprobe, or
 * with what is known of the input: 6 s at 25 pictures a second are 150 pictures. Other cases come
 * from changing the bytes of such a file: it is cut in half, its sound is declared to be spread,
 * or a flag is set. One test needs no file and gives ReadAsfPacket a packet written out by hand.
 */
#include "demux/asf/AsfPacket.h"
#include "demux/asf/AsfParser.h"
#include "tests/demux/AgainstFfprobe.h"

namespace {

QString Film(const QString& name, const QString& how = {})
{
    // `how` stands behind both inputs, so it can add a third one as well as choose codecs and
    // tracks. The seed makes the noise the same in each run.
    return Media("asf-" + name, "-f lavfi -i testsrc2=s=96x72:r=25:d=6 -f lavfi -i anoisesrc=d=6:seed=1 " + how);
}

} // namespace

TEST(Asf, AgreesWithFfprobe)
{
    const std::pair<const char*, const char*> films[] = {
        { "plain.wmv", "-c:v wmv2 -g 40" },
        { "small-packets.wmv", "-packet_size 300 -map 0 -map 1 -map 1 -b:a 32k" },
        { "mpeg4.asf", "-c:v mpeg4 -c:a libmp3lame" },
        { "late.wmv", "-output_ts_offset 100" },
        { "broadcast.asf", "-seekable 0" },
        { "song.wma", "-vn" },
    };
    for (const auto& [name, how] : films)
        EXPECT_EQ(DifferencesFromFfprobe(Film(name, how), ProbeAsfParser), "") << name;
}

TEST(Asf, AFileThatWasCutEndsEarly)
{
    const QByteArray film = BytesOfFile(Film("plain.wmv", "-c:v wmv2 -g 40"));
    const auto file = Opened(film.first(film.size() / 2), ProbeAsfParser);
    // The film was written with 6 s, so a length that ignores the cut would fail. It has to follow
    // the last picture that is left.
    EXPECT_NEAR(double(file->Duration), double(*ReadAllPackets(*file).Pictures.back().Start), second / 10);
    EXPECT_LT(file->Duration, 4 * second);
}

TEST(Asf, SaysShapeLanguageAndChapters)
{
    const QString chapters = FileOfBytes("asf-chapters.txt",
        ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=2\ntitle=One\n"
        "[CHAPTER]\nTIMEBASE=1/1\nSTART=2\nEND=6\ntitle=둘\n");
    const auto file = Opened(
        BytesOfFile(Film("told.wmv", "-i " + chapters + " -aspect 16:9 -metadata:s:a language=ger")), ProbeAsfParser);
    // 96x72 alone would be 4:3, so 16:9 shows that the stated shape is used.
    EXPECT_EQ(std::pair(file->Video()->AspectX, file->Video()->AspectY), std::pair(16, 9));
    EXPECT_EQ(file->Audio()->Language, "ger");
    ASSERT_EQ(file->Chapters.size(), 2u);
    EXPECT_EQ(file->Chapters[1].Name, "둘");
    EXPECT_NEAR(double(file->Chapters[1].Start), 2 * second, millisecond);
}

TEST(Asf, ARecordingIsMpeg2)
{
    const auto file =
        Opened(BytesOfFile(Film("recording.asf", "-c:v mpeg2video -bf 2 -vtag 'DVR ' -strict -2")), ProbeAsfParser);
    EXPECT_EQ(file->Video()->Bitmap().biCompression, FourCC("MPG2"));
    const auto frames = ReadAllPackets(*file).Pictures;
    EXPECT_EQ(frames.size(), 150u);
    EXPECT_TRUE(std::ranges::all_of(frames, [](const TDemuxPacket& frame) { return frame.Start.has_value(); }));
}

TEST(Asf, SmallObjectsShareAPayload)
{
    // Sizes 2, 1 and 3 stand before the three objects. The third is object 7 + 2 = 9, at 1000 + 2
    // * 20 = 1040 ms. The two zeros at the end would read as two empty objects if the padding
    // weren't taken off first.
    const QByteArray packet = QByteArray::fromHex("820000 08 5d 02 00000000 0000" // two bytes of padding
                                                  "81 07 e8030000 01 14" // from object 7 and 1 s on, 20 ms each
                                                  "02aaaa 01bb 03cccccc 0000");
    const auto payloads = ReadAsfPacket(packet, packet.size());
    ASSERT_EQ(payloads.size(), 3u);
    EXPECT_EQ(payloads[2].Data, "\xCC\xCC\xCC");
    EXPECT_EQ(payloads[2].Object, 9u);
    EXPECT_EQ(payloads[2].At, 1040 * millisecond);
}

TEST(Asf, SoundThatIsSpreadIsPutTogether)
{
    QByteArray song = BytesOfFile(Film("song.wma", "-vn"));
    const QByteArray stored = ReadAllPackets(*Opened(song, ProbeAsfParser)).Sound.at(0).Data;
    const auto length = char(stored.size() / 6);
    const QByteArray unspread = QByteArray(1, 1) + char(stored.size()) + char(stored.size() >> 8);
    // Declares the sound as spread over 2 packets of 3 chunks, a chunk being a sixth of the stored
    // object. The sound itself stays as it is, so the parser has to reorder it. Five bytes replace
    // five, so nothing behind them moves.
    song.replace(
        song.indexOf(unspread), 5, QByteArray(1, 2) + char(3 * length) + char(3 * length >> 8) + length + '\0');
    QByteArray expected;
    // The first chunk of both packets, then the second of both, then the third. The division by 6
    // may leave some bytes over, hence startsWith below.
    for (const int chunk : { 0, 3, 1, 4, 2, 5 })
        expected += stored.mid(chunk * length, length);
    EXPECT_TRUE(ReadAllPackets(*Opened(song, ProbeAsfParser)).Sound.at(0).Data.startsWith(expected));
}

TEST(Asf, WhatWouldBeLostIsHandedOver)
{
    EXPECT_EQ(WhyNotKept(BytesOfFile(Film("cover.wma", "-vn -t 1 -metadata WM/Picture=x")), ProbeAsfParser),
        "a cover picture");

    QByteArray song = BytesOfFile(Film("song.wma", "-vn"));
    const qsizetype streamProperties = song.indexOf("\x91\x07\xDC\xB7");
    // Behind the 24 bytes of the object's id and size, byte 49 is the upper half of the stream's
    // flags, and its top bit marks encryption.
    song[streamProperties + 24 + 49] = char(0x80);
    EXPECT_EQ(WhyNotKept(song, ProbeAsfParser), "encryption");
}

TEST(Asf, AStreamThatIsOnlyListedIsNotChosen)
{
    // select=0 drops the pictures of the first track, so the 150 must come from the second.
    const auto file =
        Opened(BytesOfFile(Film("listed.wmv", "-map 0 -map 0 -filter:v:0 select=0 -c:v wmv2")), ProbeAsfParser);
    EXPECT_EQ(file->VideoTracks.size(), 2u);
    EXPECT_EQ(ReadAllPackets(*file).Pictures.size(), 150u);
}
