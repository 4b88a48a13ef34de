/*
 * Checks the Ogg parser against ffprobe on films from ffmpeg, and against exact values on an OGM
 * file written here byte by byte. Ogm joins pages whose packets come from OgmHeader and Comments,
 * and WithChecksum completes each page. WithoutTimesUntil erases times from finished pages and so
 * has to renew their checksums. The tests read and seek in what Opened returns, and ask WhyNotKept
 * for the reason of a refusal.
 */
#include "demux/ogg/OggParser.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/WrittenBytes.h"

#include <QtEndian>

namespace {

// The sine has ffmpeg's default of 44100 samples a second, which the tests below count on unless
// they give -ar.
const QString pictures = "-f lavfi -i testsrc2=s=150x110:r=25:d=8 ", sound = "-f lavfi -i sine=d=8 ";

QByteArray WithChecksum(QByteArray page)
{
    uint32_t sum = 0;
    // The checksum lies within the bytes it covers, at 22, and counts as zero there. The sum
    // starts at 0 and takes the highest bit first, with no inversion at the end, unlike the CRC-32
    // of zip.
    for (const char byte : page.replace(22, 4, Zeros(4))) {
        sum ^= uint32_t(uint8_t(byte)) << 24;
        for (int bit = 0; bit < 8; bit++)
            sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
    }
    return page.replace(22, 4, Little(sum, 4));
}

// A page of whole packets.
QByteArray Page(int serial, int number, int64_t granule, const QByteArrayList& packets)
{
    // A packet's length is a row of 255s and a last value below 255: 600 gives 255, 255, 90, and
    // 510 gives 255, 255, 0, where the 0 is needed to end the packet. Their count has one byte, so
    // a page can take at most 255 of them.
    QByteArray lacing;
    for (const QByteArray& packet : packets)
        lacing += QByteArray(packet.size() / 255, '\xFF') + char(packet.size() % 255);
    // The 2 marks the first page of a stream, so each serial has to begin with number 0.
    return WithChecksum("OggS" + Big(number ? 0 : 2, 2) + Little(granule, 8) + Little(serial, 4) + Little(number, 4)
        + Zeros(4) + char(lacing.size()) + lacing + packets.join());
}

// Its pages of data say no time until that of a page: -1, as if no packet ended on them.
QByteArray WithoutTimesUntil(int64_t granule, QByteArray file)
{
    for (qsizetype at = 0, next; at >= 0; at = next) {
        // A negative next means that this is the last page, and it also ends the loop.
        next = file.indexOf("OggS", at + 1);
        const qsizetype size = (next < 0 ? file.size() : next) - at;
        const int64_t own = qFromLittleEndian<int64_t>(file.constData() + at + 6);
        // Pages of headers have the time 0 and stay as they are, and so does the last page. The
        // new bytes are as many as the old, so next remains right.
        if (own > 0 && own < granule && next >= 0)
            file.replace(at, size, WithChecksum(file.mid(at, size).replace(6, 8, QByteArray(8, '\xFF'))));
    }
    return file;
}

QByteArray OgmHeader(const QByteArray& kind, const QByteArray& subtype, Time unit, int samples, const QByteArray& own)
{
    // A granule of samples steps lasts one unit. With a second and 8000, the granule 1280 is at
    // 160 ms.
    return "\x01" + kind.leftJustified(8, '\0') + subtype + Little(52, 4) + Little(unit, 8) + Little(samples, 8)
        + Little(1, 4) + Zeros(4) + Little(16, 4) + own + Zeros(4);
}

QByteArray Comments(const QByteArrayList& comments)
{
    // The four zeros are the length of an empty vendor name. Each comment has its own length
    // before it, and a byte of 1 closes the packet.
    QByteArray packet = "\x03vorbis" + Zeros(4) + Little(comments.size(), 4);
    for (const QByteArray& comment : comments)
        packet += Little(comment.size(), 4) + comment;
    return packet + "\x01";
}

// Twenty seconds of pictures, plain sound and text, and two chapters.
QByteArray Ogm()
{
    // Streams 1, 2 and 3 are pictures, sound and text. Ogg wants the first pages of all streams
    // before any other page. Their comments are page 1, so data starts with page 2.
    QByteArray file = Page(1, 0, 0, { OgmHeader("video", "MSVC", 40 * millisecond, 1, Little(64, 4) + Little(48, 4)) })
        + Page(2, 0, 0, { OgmHeader("audio", "0001", second, 8000, Little(1, 2) + Little(2, 2) + Little(16000, 4)) })
        + Page(3, 0, 0, { OgmHeader("text", Zeros(4), millisecond, 1, Zeros(8)) })
        + Page(1, 1, 0, { Comments({ "CHAPTER01=00:00:00.000", "CHAPTER01NAME=Intro", "CHAPTER02=00:05:10.5" }) })
        + Page(2, 1, 0, { Comments({ "LANGUAGE=English" }) }) + Page(3, 1, 0, { Comments({ "LANGUAGE=ger" }) });
    for (int page = 0; page < 100; page++) {
        QByteArrayList frames, samples;
        for (int frame = 5 * page; frame < 5 * page + 5; frame++) {
            // The 8 marks a key frame, here each 33rd: 0, 33, 66 and so on.
            frames += char(frame % 33 ? 0 : 8) + QByteArray::number(frame).repeated(100);
            // In \x88 the 8 is joined by the size of a length field, two bytes, which says 320
            // samples: 40 ms at 8000 a second, as long as a picture.
            samples += "\x88" + Little(320, 2) + Little(frame, 2).repeated(320);
        }
        // A page's granule is that of its last packet's start, counted in frames for pictures and
        // in samples for sound.
        file += Page(1, 2 + page, 5 * page + 4, frames) + Page(2, 2 + page, (5 * page + 4) * 320, samples);
        // The text goes where its time belongs: page 10 holds the pictures from 2.0 seconds on,
        // and the granule 2000 is in milliseconds, as is its duration of 1000.
        if (page == 10)
            file += Page(3, 2, 2000, { "\x88" + Little(1000, 2) + "Hallo\r\n" + Zeros(1) });
    }
    return file;
}

} // namespace

TEST(OggParser, AgreesWithFfprobe)
{
    // In "long granules.ogg" the samples start at 89476 * 48000 = 4,294,848,000 and pass 2^32
    // about 2.5 seconds later.
    const std::pair<QString, QString> files[] = {
        { "film.ogv", pictures + sound + "-c:v libtheora -g 50 -c:a libvorbis" },
        { "two sounds.ogv", pictures + sound + "-map 0 -map 1 -map 1 -c:v libtheora -c:a:0 flac -c:a:1 libvorbis" },
        { "large frames.ogv", pictures + "-t 1 -s 640x480 -vf noise=alls=60 -c:v libtheora -q:v 10 -g 7" },
        { "vorbis.ogg", sound + "-c:a libvorbis -page_duration 100000" }, { "flac.oga", sound + "-c:a flac" },
        { "speex.spx", sound + "-c:a libspeex -ar 16000 -frames_per_packet 2" },
        { "long granules.ogg", sound + "-c:a libvorbis -ar 48000 -output_ts_offset 89476" }, // passes 2^32
    };
    // At a change of its block size ffprobe misplaces a Vorbis packet. The next test has the exact times.
    for (const auto& [name, what] : files) {
        const TLeeway leeway { .SoundTimes = (what.contains("vorbis") ? 11 : 1) * millisecond };
        EXPECT_EQ(DifferencesFromFfprobe(Media(name, what), ProbeOggParser, leeway), "") << name.toStdString();
    }
}

TEST(OggParser, PlaysAndSeeksWhereThePagesSayNoTime)
{
    // The rate turns seconds into granules, which count samples for these codecs.
    const std::pair<QString, int> codecs[] = { { "libspeex -ar 16000", 16000 }, { "libvorbis", 44100 },
        { "flac", 44100 } };
    for (const auto& [codec, rate] : codecs) {
        const QString name = "short pages of " + codec.section(' ', 0, 0) + ".ogg";
        const QByteArray whole = BytesOfFile(Media(name, sound + "-page_duration 200000 -c:a " + codec));
        const auto expected = ReadAllPackets(*Opened(whole, ProbeOggParser)).Sound;
        // With 4 the pages of the first four seconds lose their times. 100 lies beyond the eight
        // seconds of the film.
        for (const int seconds : { 4, 100 }) { // none but the last says one
            SCOPED_TRACE(testing::Message() << codec.toStdString() << " " << seconds);
            const auto file = Opened(WithoutTimesUntil(seconds * rate, whole), ProbeOggParser);
            const auto packets = ReadAllPackets(*file).Sound;
            ASSERT_EQ(packets.size(), expected.size());
            for (size_t i = 0; i < packets.size(); i++)
                ASSERT_NEAR(packets[i].Start.value_or(-1), *expected[i].Start, 30 * millisecond) << i;
            // Three seconds lie among the erased times in both cases, six only in the second.
            for (const Time target : { 3 * second, 6 * second }) {
                file->Seek(target, false);
                // Sound that begins behind the target would leave a gap after the seek.
                EXPECT_LE(ReadAllPackets(*file).Sound.front().Start, target);
            }
        }
    }
}

TEST(OggParser, VorbisPacketsLastAsLongAsTheirSamples)
{
    for (const QString length : { "0.3", "4.321" }) { // one page, and several
        // Noise for 10 ms in each 200 makes the encoder change between long and short blocks, so
        // packets differ in how long they last.
        const QString file = Media("clicks" + length + ".ogg",
            "-f lavfi -i 'aevalsrc=random(0)*lt(mod(t\\,0.2)\\,0.01):s=48000' -c:a libvorbis -t " + length);
        // The number of samples that each decoded frame really has.
        const auto decoded =
            Shell("ffprobe -v error -show_entries frame=nb_samples -of csv=p=0 " + file).simplified().split(' ');
        const auto context = Opened(BytesOfFile(file), ProbeOggParser);
        const auto packets = ReadAllPackets(*context).Sound;
        ASSERT_EQ(std::ssize(packets), decoded.size() + 1); // the first only primes the decoder
        int64_t samples = 0;
        for (size_t i = 1; i < packets.size(); i++) {
            // A packet starts where the samples decoded before it end. The first packet yields no
            // frame, hence the i - 1 below.
            ASSERT_EQ(UnitsOfTime(*packets[i].Start, 48000), samples) << i;
            samples += decoded[i - 1].toInt();
        }
        const TDemuxPacket& last = packets.back();
        // The last packet decodes to more than the film holds, and CutAtEnd is the surplus. Two
        // units of 100 ns leave room for rounding only.
        EXPECT_NEAR(*last.Start + last.Duration - last.CutAtEnd, length.toDouble() * second, 2);
        EXPECT_NEAR(context->Duration, length.toDouble() * second, 2);
    }
}

TEST(OggParser, ReadsOgmWithItsNamesChaptersAndText)
{
    EXPECT_EQ(DifferencesFromFfprobe(FileOfBytes("film.ogm", Ogm()), ProbeOggParser), "");
    const auto file = Opened(Ogm(), ProbeOggParser);
    EXPECT_EQ(file->Audio()->Name, "English");
    EXPECT_EQ(file->SubtitleTracks.at(2).Language, "ger");
    ASSERT_EQ(file->Chapters.size(), 2u);
    EXPECT_EQ(file->Chapters[0].Name, "Intro");
    // 5 minutes and 10.5 seconds in units of 100 ns. The chapter keeps its time although the film
    // lasts only 20 seconds.
    EXPECT_EQ(file->Chapters[1].Start, 3'105'000'000);
    // The line break and the zero behind the text are not part of it.
    EXPECT_EQ(ReadAllPackets(*file).Subtitles.at(0).Data, "Hallo");
}

TEST(OggParser, HandsOverWhatItWouldLose)
{
    const auto vorbis = [](const QString& name, const QString& what) {
        return BytesOfFile(Media(name, sound + "-c:a libvorbis " + what));
    };
    const QByteArray one = vorbis("one.ogg", "");
    // Joined to itself, a file repeats even its serial number, so a new number cannot be the only
    // sign of a chain.
    const std::pair<QByteArray, const char*> cases[] = {
        { BytesOfFile(Media("opus.ogv", pictures + sound + "-t 1 -c:v libtheora -c:a libopus")),
            "codec \"OpusHead\" is not known" },
        { vorbis("cover.ogg", "-metadata METADATA_BLOCK_PICTURE=AAAA"), "a cover picture" },
        { one + vorbis("other.ogg", ""), "chained streams" },
        { one + one, "chained streams" },
        { one + Zeros(8 << 20), "a hole" },
    };
    for (const auto& [bytes, reason] : cases)
        EXPECT_EQ(WhyNotKept(bytes, ProbeOggParser), reason);
}

TEST(OggParser, ReadsAndSeeksPastDamage)
{
    QByteArray bytes = Ogm();
    // As many zeros as bytes taken away, so everything behind the damage keeps its place.
    bytes.replace(bytes.size() / 2, 20'000, Zeros(20'000));
    const auto file = Opened(bytes, ProbeOggParser);
    EXPECT_EQ(ReadAllPackets(*file).Pictures.back().DecodeTime, 499 * 40 * millisecond);
    // 15 seconds are frame 375, and the last key frame up to it is 11 * 33 = 363, at 14.52
    // seconds. It lies behind the damage in the middle.
    EXPECT_EQ(file->Seek(15 * second), 363 * 40 * millisecond);
}
