// MPEG audio, ADTS and wave files.

#include "demux/mpeg/SoundFiles.h"
#include "tests/demux/AgainstFfprobe.h"

#include <thread>

namespace {

// Noise, then silence: the sizes of its frames differ widely.
QString Song(const QString& name, const QString& how = {})
{
    // The fixed seed gives each encoding the same noise. Callers cut out a part with how: "-t 2"
    // keeps only noise, "-ss 3" only silence.
    return Media("song-" + name, "-f lavfi -i 'anoisesrc=r=44100:d=2:seed=1,apad=whole_dur=5' " + how);
}

QByteArray Id3v2(const QByteArray& frames)
{
    // The length is given because the literal contains zeros. The size follows in four bytes of
    // seven bits, highest first: 1 << 20 is written as 00 40 00 00.
    QByteArray tag("ID3\3\0\0", 6);
    for (const int shift : { 21, 14, 7, 0 })
        tag += char(frames.size() >> shift & 0x7F);
    return tag + frames;
}

} // namespace

TEST(SoundFiles, AgreeWithFfprobe)
{
    const std::pair<const char*, const char*> songs[] = {
        { "constant.mp3", "-write_id3v1 1 -metadata title=x" },
        { "variable.mp3", "-q:a 4 -ac 2" },
        { "uncounted.mp3", "-q:a 4 -write_xing 0" },
        { "low.mp3", "-ar 8000" },
        { "layer2.mp2", "-b:a 64k" },
        { "plain.wav", "-ar 8000" },
    };
    for (const auto& [name, how] : songs)
        EXPECT_EQ(DifferencesFromFfprobe(Song(name, how), InstallMP3Parser, { .Length = second / 5 }), "") << name;

    // ffmpeg 9 writes eight channels only with a table of their own, and a header that leaves their number to it.
    QByteArray eight = BytesOfFile(Song("table.aac", "-ac 8 -aac_pce 1 -b:a 128k -write_id3v2 1"));
    // The number of channels lies across the third and fourth byte of an ADTS header. 50 00 says
    // 0, which refers to the table; 51 C0 says 7, which stands for eight channels. The top bits of
    // the frame's length share the fourth byte, so only headers of frames below 2048 bytes match.
    eight.replace(QByteArray::fromHex("FFF15000"), QByteArray::fromHex("FFF151C0"));
    for (const QString& song : { Song("mono.aac"), FileOfBytes("eight.aac", eight) })
        EXPECT_EQ(DifferencesFromFfprobe(song, InstallAACParser, { .SoundIsReframed = true }), "")
            << song.toStdString();
}

TEST(SoundFiles, TheEncodersSilenceIsNotHeard)
{
    const auto file = Opened(BytesOfFile(Song("variable.mp3", "-q:a 4 -ac 2")), InstallMP3Parser);
    EXPECT_EQ(file->Duration, 5 * second);
    Time heard = 0;
    const auto frames = ReadAllPackets(*file).Sound;
    for (const TDemuxPacket& frame : frames)
        heard += frame.Duration - frame.CutAtEnd;
    // The encoder's delay of 1105 samples, about 25 ms, is placed before zero, so that the song
    // itself starts at 0.
    EXPECT_EQ(frames[0].Start, -TimeOfUnits(1105, 44100));
    // Adding the negative start takes the delay off the sum, and CutAtEnd has taken off the
    // padding; the five seconds of the source remain.
    EXPECT_NEAR(double(heard + *frames[0].Start), 5 * second, 2);
}

TEST(SoundFiles, LongOnesKnowTheirLength)
{
    // Frames of a constant rate allow a thousandth of error. The AAC frames vary in size, so a
    // tenth is granted.
    const struct {
        QString file;
        TParserProbe probe;
        double leeway;
    } songs[] = {
        { Song("layer2.mp2", "-b:a 64k"), InstallMP3Parser, 0.001 },
        { Song("mono.aac"), InstallAACParser, 0.1 },
    };
    for (const auto& [file, probe, leeway] : songs) {
        const QByteArray once = BytesOfFile(file);
        const int times = int((20 << 20) / once.size());
        // One copy is short enough to measure; its duration times the number of copies is what
        // about 20 MB must show.
        const double length = double(Opened(once, probe)->Duration) * times;
        EXPECT_NEAR(double(Opened(once.repeated(times), probe)->Duration), length, length * leeway)
            << file.toStdString();
    }
}

TEST(SoundFiles, AGuessedLengthBecomesExactWhilePlaying)
{
    // Without a Xing header nothing states the number of frames, and without ID3 tags the copies
    // join with nothing between their frames.
    const QByteArray loud = BytesOfFile(Song("loud.mp3", "-t 2 -q:a 4 -write_xing 0 -id3v2_version 0"));
    const QByteArray quiet = BytesOfFile(Song("quiet.mp3", "-ss 3 -q:a 4 -write_xing 0 -id3v2_version 0"));
    const int louds = int((10 << 20) / loud.size()), quiets = int((500 << 10) / quiet.size());
    // The 500 KB of silence in the middle have tiny frames and so last far longer than as many
    // bytes of noise, which a guess from the loud beginning can't know.
    const auto file = Opened(loud.repeated(louds) + quiet.repeated(quiets) + loud.repeated(louds), InstallMP3Parser);
    const double length = double(Opened(loud, InstallMP3Parser)->Duration) * louds * 2
        + double(Opened(quiet, InstallMP3Parser)->Duration) * quiets;
    const auto isExact = [&] { return std::abs(double(file->Duration) - length) < second / 10; };
    // If the length were right from the start, the loop below would prove nothing.
    ASSERT_FALSE(isExact());
    const auto latest = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    // Goes round until the length is exact or a minute has passed. At the end of the file there is
    // no packet; reading then begins again at 0, and so do the expected times.
    for (Time expected = 0; !isExact() && std::chrono::steady_clock::now() < latest;) {
        const auto packet = file->NextPacket(file->AudioQueue);
        if (packet) { // counting ahead leaves no gap
            ASSERT_EQ(packet->Start, expected);
            expected += packet->Duration;
        } else {
            file->Seek(expected = 0);
        }
    }
    EXPECT_TRUE(isExact()) << file->Duration << " instead of " << length;
}

// On a slow disk the sound would break off where the rest is counted before some of it waits to be heard.
TEST(SoundFiles, TheFirstSecondsAreReadBeforeTheRestIsCounted)
{
    // Remembers where the last read ended and whether a later one began before that point.
    struct TWatchedSource : TMemorySource {
        using TMemorySource::TMemorySource;
        size_t ReadAt(int64_t position, std::span<std::byte> to) override
        {
            HasGoneBack = HasGoneBack || position < End;
            End = position + int64_t(to.size());
            return TMemorySource::ReadAt(position, to);
        }
        int64_t End = 0;
        bool HasGoneBack = false;
    };
    const QByteArray song = BytesOfFile(Song("vbr.mp3", "-q:a 4 -write_xing 0 -id3v2_version 0"));
    TDemuxContext file(std::make_unique<TWatchedSource>(song.repeated((20 << 20) / song.size())));
    ASSERT_TRUE(file.Open(InstallMP3Parser));
    auto& source = static_cast<TWatchedSource&>(file.Source());
    // Tried at the beginning and after a jump into the middle, since counting could get in the way
    // after either.
    for (const Time start : { Time(0), 60 * second }) {
        file.Seek(start);
        ASSERT_TRUE(file.NextPacket(file.AudioQueue));
        // Reads for opening, seeking and the first packet may go back; only those of the next two
        // and a half seconds are judged.
        source.HasGoneBack = false;
        while (file.NextPacket(file.AudioQueue)->Start < start + 5 * second / 2) { }
        EXPECT_FALSE(source.HasGoneBack) << start;
    }
}

TEST(SoundFiles, TagsAndDamageAreSkipped)
{
    const QByteArray song = BytesOfFile(Song("layer2.mp2", "-b:a 64k"));
    const auto frames = ReadAllPackets(*Opened(song, InstallMP3Parser)).Sound;
    // A true frame header with too little behind it, which must not be taken for a frame, whether
    // in the damage or in the tag at the end.
    const QByteArray falseFrame = song.first(30);
    // A megabyte of tag goes before the song, 31 bytes of damage between two frames, and a closing
    // tag of 128 bytes after it.
    const QByteArray file = Id3v2(QByteArray(1 << 20, 'x'))
        + QByteArray(song).insert(frames[50].Position, "x" + falseFrame) + ("TAG" + falseFrame).leftJustified(128);
    const auto read = ReadAllPackets(*Opened(file, InstallMP3Parser)).Sound;
    // Only the data are compared, as the positions have moved.
    EXPECT_TRUE(std::ranges::equal(read, frames, {}, &TDemuxPacket::Data, &TDemuxPacket::Data));
}

TEST(SoundFiles, AacThatChangesItsChannelsKeepsItsHeaders)
{
    const QByteArray mono = BytesOfFile(Song("mono.aac")), stereo = BytesOfFile(Song("stereo.aac", "-ac 2"));
    const auto frames = ReadAllPackets(*Opened(mono + stereo, InstallAACParser)).Sound;
    // The first frame comes without its ADTS header of seven bytes.
    EXPECT_TRUE(mono.sliced(7).startsWith(frames.front().Data));
    // Both songs have equally many frames, so the middle one is the first in stereo. It still has
    // its header, the only place that tells of the change.
    EXPECT_TRUE(stereo.startsWith(frames[frames.size() / 2].Data));
}

TEST(SoundFiles, AWaveFileFromAPipePlaysToItsEnd)
{
    // ffmpeg can't go back in a pipe to fill in the sizes in the wave header, so the length has to
    // come from the bytes that are there.
    const QByteArray piped = Shell("ffmpeg -v error -f lavfi -i sine=d=2:r=8000 -f wav -");
    EXPECT_EQ(Opened(piped, InstallMP3Parser)->Duration, 2 * second);
}

TEST(SoundFiles, OthersAreLeftAlone)
{
    const QByteArray song = BytesOfFile(Song("layer2.mp2", "-b:a 64k"));
    EXPECT_EQ(WhyNotKept(Id3v2(QByteArray("APIC").leftJustified(99)) + song, InstallMP3Parser),
        "a cover picture or chapters");
    // At 64 kbit/s and 44100 Hz a frame has 208 or 209 bytes. This leaves ten whole frames and a
    // broken eleventh, too few to accept the file.
    EXPECT_EQ(WhyNotKept(song.first(209 * 11 - 5) + QByteArray(5000, 'x'), InstallMP3Parser), "not taken");
    // These containers have MPEG audio inside, whose frames must not be mistaken for a bare sound
    // file.
    for (const char* name : { "film.ts", "film.mpg", "film.avi", "film.nut", "film.mov" }) {
        const QString picture = "-f lavfi -i testsrc2=s=96x72:d=2 -b:a 32k -c:v mpeg2video ";
        EXPECT_EQ(WhyNotKept(BytesOfFile(Song(name, picture + "-c:a libmp3lame")), InstallMP3Parser), "not taken")
            << name;
    }
    EXPECT_EQ(WhyNotKept(BytesOfFile(Song("aac.ts", "-c:a aac")), InstallAACParser), "not taken");
}

TEST(SoundFiles, SlowOnesAreNotReadThroughForTheLength)
{
    // Makes each read take time and adds up the bytes asked for. IsDistant must be set before the
    // file is opened, as it decides the delay and what Supply and ReadyAhead answer.
    struct TSlowSource : TMemorySource {
        using TMemorySource::TMemorySource;
        size_t ReadAt(int64_t position, std::span<std::byte> to) override
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(IsDistant ? 50 : 15));
            Count += to.size();
            return TMemorySource::ReadAt(position, to);
        }
        TSupply Supply() override { return IsDistant ? TSupply::Arriving : TSupply::OnDisk; }
        int64_t ReadyAhead() const override { return IsDistant ? 0 : INT64_MAX; }
        size_t Count = 0;
        bool IsDistant = false;
    };
    const QByteArray once = BytesOfFile(Song("mono.aac"));
    const int times = int((8 << 20) / once.size());
    const double length = double(Opened(once, InstallAACParser)->Duration) * times;
    for (const bool isDistant : { false, true }) {
        auto source = std::make_unique<TSlowSource>(once.repeated(times));
        source->IsDistant = isDistant;
        TDemuxContext file(std::move(source));
        ASSERT_TRUE(file.Open(InstallAACParser));
        // Of some 8 MB, opening may ask for less than 400 KB from afar and less than 1 MB from a
        // slow disk.
        EXPECT_LT(static_cast<TSlowSource&>(file.Source()).Count, isDistant ? 400u << 10 : 1u << 20);
        // With so little read the length is an estimate, hence the tenth.
        EXPECT_NEAR(double(file.Duration), length, length / 10);
    }
}
