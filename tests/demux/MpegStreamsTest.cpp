// Program and transport streams.

#include "demux/mpeg/MpegParser.h"
#include "tests/demux/AgainstFfprobe.h"

namespace {

// The options in how come behind both inputs, so they apply to the output: input 0 is the pictures
// at 25 frames a second, input 1 the noise, whose fixed seed makes it the same in each run. Both
// inputs last as long as seconds says.
QString Film(const QString& name, const QString& how, int seconds = 6)
{
    return Media("mpeg-" + name,
        QString("-f lavfi -i testsrc2=s=96x72:r=25:d=%1 -f lavfi -i anoisesrc=r=48000:d=%1:seed=1 ").arg(seconds)
            + how);
}

// Both end in a space because callers append straight to them. A later -g overrides the one here,
// which puts key frames at most 30 frames, or 1.2 seconds, apart.
const QString h264 = "-c:v libx264 -preset veryfast -g 30 -bf 3 ", mpeg2 = "-c:v mpeg2video -bf 2 ";

// A name on "m2ts" ends with "ts" too and so gets the parser of transport streams.
TParserProbe ProbeFor(const QString& name) { return name.endsWith("ts") ? ProbeMpegTSParser : ProbeMpegPSParser; }

// Every packet of 188 bytes is changed.
QByteArray Repacked(const QByteArray& stream, const std::function<QByteArray(QByteArray)>& change)
{
    QByteArray changed;
    // A change that returns nothing drops its packet, and one that returns more bytes shifts all
    // that follow.
    for (qsizetype at = 0; at < stream.size(); at += 188)
        changed += change(stream.mid(at, 188));
    return changed;
}

// The PID is the low 13 bits of the second and third bytes: 47 41 00 gives 0x4100 & 0x1FFF =
// 0x100.
int PidOf(const QByteArray& packet) { return PeekBE16(packet, 1) & 0x1FFF; }

} // namespace

TEST(MpegStreams, AgreeWithFfprobe)
{
    // Times in these streams count 90,000 a second in 33 bits and wrap after about 95,443.7
    // seconds, so six seconds from 95440 run across the wrap. Those of "late.vob" pass 2^32, at
    // about 47,721.9 seconds, where the top bit becomes set.
    const struct {
        const char* name;
        QString how;
        int seconds = 6;
    } films[] = {
        { "h264.ts", h264 + "-c:a aac" },
        { "long.ts", h264 + "-g 200 -c:a mp2", 40 },
        { "h264.m2ts", h264 + "-c:a ac3 -ac 6" },
        { "private.m2ts", h264 + "-c:a aac" },
        { "wraps.ts", h264 + "-c:a aac -output_ts_offset 95440" },
        { "open-groups.ts", h264 + "-x264-params open-gop=1:slices=3:cqm=jvt -flags +ildct -c:a libmp3lame" },
        { "two-sounds.ts", mpeg2 + "-map 0 -map 1 -map 1 -c:a:0 mp2 -c:a:1 dca -b:a:1 768k -strict -2", 2 },
        { "mpeg4.ts", "-c:v mpeg4 -bf 2 -c:a aac" },
        { "sound.ts", "-vn -c:a aac" },
        { "mpeg1.mpg", "-c:v mpeg1video -bf 2 -c:a mp2" },
        { "mpeg2.vob", mpeg2 + "-c:a ac3 -ac 6 -f dvd" },
        { "late.vob", mpeg2 + "-c:a mp2 -output_ts_offset 47720" },
        { "mpeg4.mpg", "-c:v mpeg4 -c:a mp2" },
    };
    for (const auto& [name, how, seconds] : films) {
        // The leeways are chosen by the text of the options: "libx264" stands in each film made
        // with h264, and "aac" does not match "ac3".
        const TLeeway leeway { .PicturesAreReframed = how.contains("x264"), .SoundIsReframed = how.contains("aac") };
        // No difference is an empty string. A film that differs does not keep the rest from being
        // compared.
        EXPECT_EQ(DifferencesFromFfprobe(Film(name, how, seconds), ProbeFor(name), leeway), "") << name;
    }
}

// Several small frames share a packet of a program stream, and only the first has a time there.
TEST(MpegStreams, FramesWithoutATimeGetTheirs)
{
    for (const QString& codec : { h264, mpeg2, QString("-c:v mpeg4 -bf 2 ") }) {
        // The second word of the options is the encoder, such as "libx264" of "-c:v libx264 ...".
        const QString name = codec.section(' ', 1, 1) + "-small";
        // At 30 kbit/s the frames are small enough for several to fit into one packet. The
        // transport stream is the reference: the copy made from it below holds the same frames, so
        // their times must come out equal.
        const QString stamped = Film(name + ".ts", codec + "-an -b:v 30k");
        const QString sparse = Media("mpeg-" + name + ".vob", "-i " + stamped + " -c copy");
        const auto expected = ReadAllPackets(*Opened(BytesOfFile(stamped), ProbeMpegTSParser)).Pictures;
        const auto file = Opened(BytesOfFile(sparse), ProbeMpegPSParser);
        const auto frames = ReadAllPackets(*file).Pictures;
        // The loop uses one index for both lists, so a difference in size has to end the test
        // here.
        ASSERT_EQ(frames.size(), expected.size());
        Time lastKey = 0;
        for (size_t i = 0; i < frames.size(); i++) {
            SCOPED_TRACE(name.toStdString() + ", frame " + std::to_string(i));
            ASSERT_EQ(frames[i].Start, expected[i].Start);
            // Frames come in decoding order. One shown before the key frame it follows, say at
            // 1.16 s behind a key frame at 1.2 s, belongs to an earlier key frame when sought, so
            // lastKey would be the wrong answer for it.
            if (*frames[i].Start <= lastKey)
                continue;
            // This comes before the seek, so that a key frame is expected to lead to itself.
            lastKey = frames[i].IsKey ? *frames[i].Start : lastKey;
            ASSERT_EQ(file->Seek(*frames[i].Start), lastKey);
            // Seek's answer alone is not enough: the queue must really continue with that key
            // frame.
            ASSERT_EQ(file->NextPacket(file->VideoQueue).value().Start, lastKey);
        }
    }
}

TEST(MpegStreams, SayTheirFormats)
{
    // Neither 100 nor 74 is a multiple of 16, the size of H.264's macroblocks, so the stream has
    // to carry a cropping.
    const auto wide = Opened(
        BytesOfFile(Film("wide.ts", h264 + "-s 100x74 -aspect 16:9 -metadata:s:a language=kor", 1)), ProbeMpegTSParser);
    // This type goes with units that have their lengths before them instead of start codes, which
    // the loop below checks.
    EXPECT_EQ(wide->Video()->Bitmap().biCompression, FourCC("AVC1"));
    EXPECT_EQ(std::pair(wide->Video()->AspectX, wide->Video()->AspectY), std::pair(16, 9));
    EXPECT_EQ(wide->Video()->FrameDuration, second / 25);
    EXPECT_EQ(wide->Audio()->Language, "kor");

    // The lengths of a frame's units add up to it.
    for (const TDemuxPacket& frame : ReadAllPackets(*wide).Pictures) {
        // Each unit is a big-endian length of 32 bits and that many bytes. A start code left in
        // place would be read as a length of 1 and soon lead astray.
        TByteReader units(frame.Data);
        while (!units.AtEnd())
            ASSERT_TRUE(units.Skip(units.ReadBE32()));
    }

    const auto disc = Opened(BytesOfFile(Film("wide.vob", mpeg2 + "-aspect 16:9", 1)), ProbeMpegPSParser);
    EXPECT_EQ(disc->Video()->CodecId, mpeg2VideoCodec);
    EXPECT_EQ(std::pair(disc->Video()->AspectX, disc->Video()->AspectY), std::pair(16, 9));
}

TEST(MpegStreams, PlainSoundOfADiscKeepsItsSamples)
{
    // With s32 the disc holds 24 bits a sample, so ffmpeg's side is asked for s24le.
    for (const auto& [format, plain] : { std::pair("s16", "s16le"), std::pair("s32", "s24le") }) {
        // The second channel is a quieter copy of the first, so exchanged channels would show in
        // the bytes.
        const QString film = Film(QString(format) + ".vob",
            mpeg2 + "-ac 2 -af 'pan=stereo|c0=c0|c1=0.3*c0' -c:a pcm_dvd -sample_fmt " + format, 1);
        QByteArray samples;
        // On a disc the samples are big-endian, while ffmpeg is asked for little-endian ones
        // below. The joined packets must therefore be reordered already and free of headers.
        for (const TDemuxPacket& packet : ReadAllPackets(*Opened(BytesOfFile(film), ProbeMpegPSParser)).Sound)
            samples += packet.Data;
        EXPECT_TRUE(samples == Shell("ffmpeg -v error -i " + film + " -f " + plain + " -")) << format;
    }
}

TEST(MpegStreams, BytesAroundThePacketsChangeNothing)
{
    const QByteArray stream = BytesOfFile(Film("h264.ts", h264 + "-c:a aac"));
    const auto expected = ReadAllPackets(*Opened(stream, ProbeMpegTSParser));
    // Each variant keeps the film itself: 16 more bytes make packets of 204, 100 bytes are the
    // stump of a packet, PID 0 is the table that lists the programmes, and the 77 bytes go in
    // behind 300 whole packets.
    const std::pair<const char*, QByteArray> variants[] = {
        { "204 bytes", Repacked(stream, [](QByteArray packet) { return packet.append(16, 'x'); }) },
        { "a piece before", stream.right(100) + stream },
        { "no tables", Repacked(stream, [](QByteArray packet) { return PidOf(packet) == 0 ? QByteArray() : packet; }) },
        { "bytes between", QByteArray(stream).insert(188 * 300, QByteArray(77, 'x')) },
    };
    for (const auto& [name, bytes] : variants) {
        const auto read = ReadAllPackets(*Opened(bytes, ProbeMpegTSParser));
        // Only the data are compared here, not the times.
        EXPECT_TRUE(std::ranges::equal(read.Pictures, expected.Pictures, {}, &TDemuxPacket::Data, &TDemuxPacket::Data))
            << name;
        EXPECT_TRUE(std::ranges::equal(read.Sound, expected.Sound, {}, &TDemuxPacket::Data, &TDemuxPacket::Data))
            << name;
    }
}

TEST(MpegStreams, ARecordingMayBeginBetweenKeyFrames)
{
    const QByteArray whole = BytesOfFile(Film("long.ts", h264 + "-g 200 -c:a mp2", 40));
    // A quarter of the size need not fall on the border of a packet. Key frames may be 200 frames,
    // or 8 seconds, apart, so the piece can begin with pictures that cannot be decoded.
    const auto piece = Opened(whole.sliced(whole.size() / 4), ProbeMpegTSParser);
    const TAllPackets all = ReadAllPackets(*Opened(whole, ProbeMpegTSParser)), rest = ReadAllPackets(*piece);
    // Both end with the same picture, so the difference of its two times is what the piece has
    // lost at its front. Its own times start anew.
    const Time cut = *all.Pictures.back().Start - *rest.Pictures.back().Start;
    const auto isSame = [cut](const TDemuxPacket& one, const TDemuxPacket& ofAll) {
        return one.Data == ofAll.Data && one.IsKey == ofAll.IsKey && *one.Start + cut == ofAll.Start;
    };
    // Pointers to the members let pictures and sound go through the same checks.
    for (const auto kind : { &TAllPackets::Pictures, &TAllPackets::Sound }) {
        const auto &seen = rest.*kind, &expected = all.*kind;
        // The bit rate is steady enough for three quarters of the bytes to hold about three
        // quarters of the packets.
        EXPECT_NEAR(double(seen.size()) / double(expected.size()), 0.75, 0.01);
        // The two lists are lined up at their ends, since it is the beginning that was cut off.
        EXPECT_TRUE(std::ranges::equal(seen, std::span(expected).last(seen.size()), isSame));
    }
    piece->Seek(second); // where no key frame lies before
    EXPECT_TRUE(piece->NextPacket(piece->VideoQueue)->IsKey);
}

TEST(MpegStreams, LargeFramesAreWhole)
{
    // 0.12 seconds at 25 frames a second are three frames. Noise without loss hardly shrinks: a
    // raw frame is 1024 * 768 * 1.5 = 1,179,648 bytes, far beyond what the 16-bit length of a PES
    // packet can state.
    const QString film = Media("mpeg-large.ts",
        "-f lavfi -i 'nullsrc=s=1024x768:d=0.12,format=yuv420p,noise=alls=100:allf=t' -c:v libx264 -preset ultrafast "
        "-qp 0");
    const auto frames = ReadAllPackets(*Opened(BytesOfFile(film), ProbeMpegTSParser)).Pictures;
    ASSERT_EQ(frames.size(), 3u);
    // The last frame is the one with no other behind it to show where it ends.
    EXPECT_GT(frames.back().Data.size(), 1 << 20);
}

TEST(MpegStreams, EachProgrammeHasItsOwnSound)
{
    // ffmpeg numbers the PIDs from 0x100 in the order of the maps: sound, pictures, pictures,
    // sound. Programme 1 has 0x101 and 0x103. The first sound in the file, 0x100, belongs to
    // programme 2, so taking simply the first of each kind would fail.
    const QString film = Film("programmes.ts",
        mpeg2 + "-map 1 -map 0 -map 0 -map 1 -program program_num=1:st=1:st=3 -program program_num=2:st=0:st=2", 1);
    const auto file = Opened(BytesOfFile(film), ProbeMpegTSParser);
    EXPECT_EQ(file->VideoQueue.StreamId, 0x101);
    EXPECT_EQ(file->AudioQueue.StreamId, 0x103);
    EXPECT_EQ(file->Parser().ProgrammeOf(0x100), 2);
}

TEST(MpegStreams, WhatWouldBeLostIsHandedOver)
{
    const auto made = [](const char* name, const QString& how, int seconds = 1) {
        return BytesOfFile(Film(name, how, seconds));
    };
    // Film puts its two inputs first, so this one is number 2. The maps take the pictures and the
    // subtitles and leave the sound out.
    const QString subtitle = "-f sup -i "
        + FileOfBytes("mpeg-picture.sup",
            QByteArray::fromHex("50470000000000000000160013006000481000008000000100000000000000005047000000000000000014"
                                "0007000001eb8080ff"
                                "50470000000000000000150013000000c000000c000200020101000001010000"
                                "50470000000000000000800000"
                                "50470000afc80000000016000b0060004810000100000000"
                                "50470000afc800000000800000"))
        + " -map 0 -map 2 ";
    const QByteArray plain = made("h264.ts", h264 + "-c:a aac", 6);
    const QByteArray longer = made("long.ts", h264 + "-g 200 -c:a mp2", 40);
    // Each reason is a part of the expected text. The bit 0x80 in a packet's fourth byte marks its
    // contents as scrambled. Joined films jump back by their own length, or ahead from about 40 to
    // 500 seconds. The last two go to the parser of the other kind of stream.
    const struct {
        QByteArray bytes;
        TParserProbe probe;
        const char* reason;
    } files[] = {
        { made("hevc.ts", "-c:v libx265 -x265-params log-level=none"), ProbeMpegTSParser, "type 0x24" },
        { made("hevc.mpg", "-c:v libx265 -x265-params log-level=none"), ProbeMpegPSParser, "known codec" },
        { made("opus.ts", mpeg2 + "-map 0 -map 1 -map 1 -c:a:0 mp2 -c:a:1 libopus"), ProbeMpegTSParser, "not known" },
        { made("eac3.ts", mpeg2 + "-c:a eac3"), ProbeMpegTSParser, "not known" },
        { made("eac3-dvb.ts", mpeg2 + "-c:a eac3 -mpegts_flags system_b"), ProbeMpegTSParser, "not known" },
        { made("latm.ts", mpeg2 + "-c:a aac -mpegts_flags latm"), ProbeMpegTSParser, "not known" },
        { made("subtitles.ts", subtitle + mpeg2 + "-c:s dvbsub"), ProbeMpegTSParser, "subtitles" },
        { made("subtitles.vob", subtitle + mpeg2 + "-c:s dvdsub"), ProbeMpegPSParser, "subtitles" },
        { Repacked(
              plain, [](QByteArray packet) { return packet.replace(3, 1, QByteArray(1, char(packet[3] | 0x80))); }),
            ProbeMpegTSParser, "encryption" },
        { plain + plain, ProbeMpegTSParser, "jumps" },
        { longer + longer, ProbeMpegTSParser, "jumps" },
        { longer + made("later.ts", h264 + "-c:a mp2 -output_ts_offset 500", 12), ProbeMpegTSParser, "jumps" },
        { plain, ProbeMpegPSParser, "not taken" },
        { made("wide.vob", mpeg2 + "-aspect 16:9"), ProbeMpegTSParser, "not taken" },
    };
    for (const auto& file : files) {
        const std::string why = WhyNotKept(file.bytes, file.probe);
        // Several entries share a reason, so the message gives the index in the table.
        EXPECT_NE(why.find(file.reason), why.npos) << "file " << &file - files << ": " << why;
    }
}

// A trailer before the film, or a pause that was cut out: too little to be seen from a few places.
TEST(MpegStreams, SeeksKeepToTheTimesShownBehindAJump)
{
    const auto piece = [](int start, int seconds) {
        return BytesOfFile(Film(QString("from-%1-%2.ts").arg(start).arg(seconds),
            mpeg2 + QString("-s 32x32 -b:v 20k -c:a mp2 -b:a 32k -output_ts_offset %1").arg(start), seconds));
    };
    // Its times run from 10 to 100 seconds.
    const QByteArray first = piece(10, 90);
    // From 96 the times step back by 4 seconds and some occur twice; from 112 they leave a gap of
    // 12.
    for (const int start : { 96, 112 }) {
        SCOPED_TRACE(start);
        const auto file = Opened(first + piece(start, 110), ProbeMpegTSParser);
        const auto frames = ReadAllPackets(*file).Pictures;
        // Shown times run on over the joint: 90 and 110 seconds make 200, whichever way the jump
        // goes.
        EXPECT_NEAR(double(*frames.back().Start), 200 * second, second / 2);
        for (const TDemuxPacket& frame : frames) {
            // The joint is at 90 seconds, and only key frames near it are sought.
            if (!frame.IsKey || frame.Start < 85 * second || frame.Start > 110 * second)
                continue;
            ASSERT_EQ(file->Seek(*frame.Start), frame.Start);
            // With a start of 96, the stamp 98 stands in both pieces, at 88 and at 92 seconds as
            // shown. The position in the file tells which of the two was reached.
            ASSERT_EQ(file->NextPacket(file->VideoQueue).value().Position, frame.Position);
            ASSERT_NEAR(double(file->NextPacket(file->AudioQueue).value().Start.value()), double(*frame.Start), second);
        }
    }
}
