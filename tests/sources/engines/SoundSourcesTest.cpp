// What the sources that decode by themselves give, beside what ffmpeg decodes of the same files.
#include "SoundOf.h"
#include "filterbase/streams/FileSource.h"
#include "platform/filters/PatientFile.h"
#include "sources/engines/MP3Source.h"
#include "tests/disc/Cds.h"

#include <QFileInfo>

#include <dlfcn.h>
#include <unistd.h>

namespace {

// A part of every file that can't be read, as on a scratched disc.
std::atomic<int64_t> spotStart { INT64_MAX }, spotEnd { INT64_MAX };

// Has ffmpeg write bare samples of the same kind as the source gave, so that both can be compared
// byte for byte: 32 bits of float become f32le, 16 bits of integer s16le.
QByteArray DecodedByFfmpeg(const QString& file, const MediaType& type)
{
    const bool isFloat = WaveTagOf(type) == WAVE_FORMAT_IEEE_FLOAT;
    const int bits = type.As<WaveFormat>()->wBitsPerSample;
    return Shell(QStringLiteral("ffmpeg -v error -i '%1' -f %2%3le -").arg(file, isFloat ? "f" : "s").arg(bits));
}

} // namespace

// Stands in for the system's pread in the whole test program. A read that begins in the spot fails
// with EIO, and one that begins before it stops at its edge, as a disc would give the good part
// first. With a spot from 98304, a read of 65536 bytes at 65536 gets 32768.
extern "C" ssize_t pread(int file, void* to, size_t size, off_t from)
{
    // Looks for the next pread after this one, which is the real one. Calling it by name would
    // come back here.
    static auto* const system = reinterpret_cast<decltype(&pread)>(dlsym(RTLD_NEXT, "pread"));
    if (from >= spotStart && from < spotEnd) {
        errno = EIO;
        return -1;
    }
    // With both ends at INT64_MAX there is no spot, and the size passes unchanged.
    return system(file, to, from < spotStart ? std::min(size, size_t(spotStart - from)) : size, from);
}

TEST(SoundSources, GiveTheSamplesOfFfmpegAndSeekToEachOfThem)
{
    // One channel of noise and one of a tone make two that differ, so swapped channels would show.
    const QString noise = "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=1:d=9 -f lavfi -i sine=r=44100:d=9 -filter_complex "
                          "amerge ";
    const QString wave = Media("noise.wav", noise);
    // ffmpeg has no encoder for Musepack, so this file is made by another program.
    Shell("cd '" + Folder() + "' && mpcenc --silent --overwrite noise.wav noise.mpc");
    const struct {
        Guid Source;
        const char* File;
        QString How;
        int Channels = 2;
    } cases[] = {
        { CLSID_MP3Source, "noise.mp3", "-b:a 192k " },
        { CLSID_MP3Source, "variable.mp3", "-q:a 4 " },
        { CLSID_OggSource, "vorbis.ogg", "-c:a libvorbis " },
        { CLSID_OggSource, "opus.ogg", "-c:a libopus -ar 48000 " },
        { CLSID_AacSource, "aac.m4a", "-c:a aac -b:a 192k -aac_pns 0 " }, // without noise that the decoder makes up
        { CLSID_FlacSource, "noise.flac", "" },
        { CLSID_FlacSource, "deep.flac", "-sample_fmt s32 -ac 8 ", 8 },
        { CLSID_WavPackSource, "noise.wv", "" },
        { CLSID_TtaSource, "noise.tta", "" },
        { CLSID_AlacSource, "noise.m4a", "-c:a alac " },
        { CLSID_MusepackSource, "noise.mpc", "" },
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.File);
        const QString file = Media(one.File, "-i '" + wave + "' " + one.How);
        TSoundOf sound(one.Source, file);
        ASSERT_EQ(sound.Opened, S_OK);
        const QByteArray all = sound.From(0);
        // A copy, because the listener's type is replaced during the later runs.
        const WaveFormat format = *sound.Listener->Type.As<WaveFormat>();
        EXPECT_EQ(format.nChannels, one.Channels);
        // 0x63F has eight bits set, one for each speaker: the six of 0x3F and the two at the
        // sides.
        EXPECT_EQ(ChannelMaskOf(sound.Listener->Type), one.Channels == 8 ? 0x63Fu : 0u);
        const QByteArray expected = DecodedByFfmpeg(file, sound.Listener->Type);
        EXPECT_EQ(all.size(), expected.size());
        EXPECT_TRUE(all == expected);
        for (const Time start : { 5 * second + 1234567, second / 3, 8 * second + 7 }) {
            // The sample nearest to the time asked: a third of a second at 44100 Hz is number
            // 14700. Cutting off instead of rounding could be one too low.
            const qsizetype sample = std::llround(double(start) * format.nSamplesPerSec / double(second));
            EXPECT_TRUE(sound.From(start) == expected.sliced(sample * format.nBlockAlign)) << start;
            // Times count from the place that was sought, so the first sample starts at 0, give or
            // take the length of one.
            EXPECT_NEAR(double(*sound.Listener->First), 0, double(second) / format.nSamplesPerSec);
        }
    }
}

// The first says how long it is, and that its end is padding.
TEST(SoundSources, SongsInOneFilePlayToTheLast)
{
    const auto song = [](const char* name, const char* how) {
        QFile file(Media(name, QStringLiteral("-f lavfi -i sine=d=2 ") + how));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    QFile both(Folder() + "/both.mp3");
    ASSERT_TRUE(both.open(QIODevice::WriteOnly));
    // The format changes on the way, from one channel to two at another rate.
    both.write(song("mono.mp3", "-ac 1") + song("stereo.mp3", "-ac 2 -ar 48000"));
    both.close();
    TSoundOf sound(CLSID_MP3Source, both.fileName());
    ASSERT_EQ(sound.Opened, S_OK);
    sound.From(0);
    // The listener keeps the type of the last sample, so this shows that the second song was
    // reached.
    EXPECT_EQ(sound.Listener->Type.As<WaveFormat>()->nSamplesPerSec, 48000u);
    EXPECT_NEAR(double(*sound.Listener->Last), 4 * second, 0.2 * second);
}

// Plays a song whole and then with 8192 bytes that can't be read. A player should go on after the
// spot, while a copy must fail, so both manners of the file classes are tried on the same place.
TEST(SoundSources, PassOverWhatCantBeRead)
{
    const QString noise = "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=1:d=9 ";
    for (const auto& [source, song] : { std::pair(CLSID_MP3Source, Media("scratched.mp3", noise + "-b:a 192k")),
             { CLSID_WavPackSource, Media("scratched.wv", noise) } }) {
        const QByteArray whole = TSoundOf(source, song).From(0);
        spotStart = 98304;
        spotEnd = 106496;
        const QByteArray heard = TSoundOf(source, song).From(0);
        // The first is left as it is and reports the error. The second is told to pass over spots.
        PatientFile copied, cutOff;
        std::array<std::byte, 64> bytes {};
        size_t count = 0;
        EXPECT_EQ(copied.Open(song), S_OK);
        EXPECT_TRUE(Failed(copied.Read(spotStart, bytes, count))); // a copy would be damaged, and nobody would know
        TFileSource played;                                        // as AC3, DTS and MIDI files are
        EXPECT_TRUE(played.Open(song));
        EXPECT_EQ(played.ReadAt(spotStart, bytes), bytes.size());
        // Now the spot goes on to the end of the file. Of the 64 bytes asked for, the 10 that the
        // file still has are counted.
        spotEnd = QFileInfo(song).size();
        cutOff.PassOverSpots();
        EXPECT_EQ(cutOff.Open(song), S_OK);
        EXPECT_EQ(cutOff.Read(spotEnd - 10, bytes, count), S_OK);
        EXPECT_EQ(count, 10u);
        // The spot is shared by the whole program. Left in place, it would damage the next song
        // before its whole sound is known.
        spotStart = spotEnd = INT64_MAX;
        // Here in bytes: the songs last nine seconds.
        const qsizetype second = whole.size() / 9;
        EXPECT_GT(heard.size(), whole.size() - second) << song.toStdString();
        // The last but one second comes long after the spot and must be there unchanged. It is
        // searched for, as the loss may have moved it.
        EXPECT_TRUE(heard.contains(whole.last(2 * second).first(second))) << song.toStdString();
    }
}

TEST(SoundSources, PassOverWhatCantBeReadOfALargerFile)
{
    const QString song = Media("scratched.wav", "-f lavfi -i anoisesrc=r=44100:d=5");
    // The zip stores the song without compressing it, so a spot harms just the bytes it covers.
    // The VOB has 200 sectors of noise, and the IFO is little more than its signature, filled up
    // to one sector.
    Shell("cd '" + Folder() + "' && zip -q0 scratched.zip '" + song + "' && head -c 409600 '" + song
        + "' >VTS_01_1.VOB && printf DVDVIDEO-VTS >VTS_01_0.IFO && truncate -s 2048 VTS_01_0.IFO");
    RegisterArchiveReaders();
    RegisterDiscReaders();
    for (const auto& [reader, name] : { std::pair(CLSID_ArchiveFileReader, "zip://" + Folder() + "/scratched.zip,0"),
             { CLSID_CDDAReader, SmallCd() + "/Track01.cda" }, { CLSID_VTSReader, Folder() + "/VTS_01_0.IFO" } }) {
        // Makes a new filter each time, so that the second reading can't be served from what the
        // first one kept. The read must succeed in full even across the spot.
        const auto read = [&] {
            const auto source = CreateBuiltInFilter({ reader });
            QByteArray bytes(200'000, '\0');
            size_t count = 0;
            EXPECT_EQ(Query<IFileSourceFilter>(source)->Load(name), S_OK) << name.toStdString();
            EXPECT_EQ(Query<IAsyncReader>(OutputsOf(*source).front())
                          ->SyncRead(0, std::as_writable_bytes(std::span(bytes.data(), size_t(bytes.size()))), count),
                S_OK)
                << name.toStdString();
            return bytes;
        };
        const QByteArray whole = read();
        spotStart = 98304;
        spotEnd = 106496;
        const QByteArray scratched = read();
        spotStart = spotEnd = INT64_MAX;
        // These bytes start at 110,000, shortly after the spot ends at 106,496. The gap leaves
        // room for headers, which shift places in the file against those in the output.
        EXPECT_TRUE(scratched.last(90'000) == whole.last(90'000)) << name.toStdString();
    }
}

// Opening must fail where a source would give just a part: a song with a cover, a film with sound,
// or a codec it doesn't decode. A file that doesn't exist fails as well.
TEST(SoundSources, LeaveToOthersWhatWouldLoseSomething)
{
    // 0.04 seconds is a single picture at 25 per second, which is then marked as the cover.
    const QString tone = "-f lavfi -i sine=d=1 ", picture = "-f lavfi -i testsrc=s=64x64:d=1 ",
                  cover = "-f lavfi -i testsrc=s=64x64:d=0.04 -map 0 -map 1 -disposition:v attached_pic";
    const struct {
        Guid Source;
        QString File;
    } cases[] = {
        { CLSID_MP3Source, Media("cover.mp3", tone + cover) },
        { CLSID_OggSource, Media("film.ogg", tone + picture + "-c:v libtheora") },
        { CLSID_AlacSource, Media("aac.m4a", tone) },
        { CLSID_FlacSource, Folder() + "/none.flac" },
    };
    for (const auto& one : cases)
        EXPECT_NE(TSoundOf(one.Source, one.File).Opened, S_OK) << one.File.toStdString();
}
