// Playing through a graph of the machine's filters: seeking, rewiring, tracks, growing and broken files.
#include "Probed.h"

#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/Splitter.h"
#include "platform/filters/Tee.h"
#include "platform/graph/TransformFilter.h"
#include "platform/text/Files.h"

#include <QFile>

#include <random>
#include <thread>
#include <unistd.h>

namespace {

constexpr Time frameTime = second / 25;

// Each picture is as bright as its number, in steps that survive the codec; a key frame every second.
QString Ramp()
{
    return Media("ramp.mp4",
        "-f lavfi -i color=black:s=64x64:r=25:d=6,geq=lum='16+mod(N\\,50)*4':cb=128:cr=128 -f lavfi -i sine=440:d=6 "
        "-c:v libx264 -preset ultrafast -bf 2 -g 25 -qp 4 -pix_fmt yuv420p -c:a aac");
}

int BrightnessAt(Time time) { return 16 + int(time / frameTime % 50) * 4; }

// Makes the clock run faster than life.
struct QuickClock {
    explicit QuickClock(double speed) { SetTestTime(MachineTime(), speed); }
    ~QuickClock() { EndTestTime(); }
};

class PassThrough : public TransformFilter {
protected:
    bool AcceptsInput(const MediaType&) const override { return true; }
    std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
    Result SetInputType(const MediaType& type) override
    {
        return Output().IsConnected() ? Output().ChangeType(type) : S_OK;
    }
    Result Receive(SampleRef sample) override { return Output().Deliver(std::move(sample)); }
};

} // namespace

TEST(Playing, AnExactSeekShowsTheAskedForPicture)
{
    const QString distant = Media("distant.mp4",
        "-i '" + Ramp() + "' -c:v libx264 -preset ultrafast -bf 2 -g 999 -sc_threshold 0 -qp 4 -c:a copy");
    const QString slides = Media("slides.mp4", "-itsscale 25 -i '" + distant + "' -c copy -an");
    for (const auto& [file, pictureTime, speed] : { std::tuple(Ramp(), frameTime, 1.0), { distant, frameTime, 1 },
             { distant, frameTime, 0.02 }, { slides, second, 1 } }) {
        Recording film(file, true);
        ASSERT_EQ(film.result, S_OK);
        (void)film.graph.SetRate(speed);
        (void)film.graph.Pause();
        ASSERT_TRUE(film.graph.Settle());
        std::mt19937 random(5);
        for (int i = 0; i < 30; i++) {
            film.pictures->Forget();
            film.sound->Forget();
            // Also between two pictures: then the earlier one is the one that is seen at that time.
            const Time number = Time(random() % 149); // the last one may be short
            const Time target = number * pictureTime + Time(random() % 2) * pictureTime * 3 / 4;
            (void)film.graph.Seek(target);
            EXPECT_EQ(film.graph.Position(), target);
            ASSERT_TRUE(film.graph.Settle());
            EXPECT_EQ(film.graph.Position(), target);
            const auto pictures = film.pictures->Notes();
            ASSERT_FALSE(pictures.empty()) << target;
            EXPECT_NEAR(pictures[0].brightness, BrightnessAt(number * frameTime), 2) << target << " at " << speed;
            EXPECT_EQ(pictures[0].start, 0);
            for (const auto& note : film.sound->Notes())
                EXPECT_GE(note.start.value_or(-1), 0);
        }
    }
}

// They only know when each picture is decoded, so a key frame may lie before a place and be shown behind it.
TEST(Playing, InContainersWithoutTimesOfShowingAnExactSeekMissesNoPicture)
{
    for (const auto& [name, how] : { std::pair("ordered.avi", "-c:v mpeg4 -bf 2"),
             { "packed.avi", "-c:v libxvid -bf 2" }, { "h264.avi", "-c:v libx264 -bf 3" },
             { "mpeg4.asf", "-c:v mpeg4 -bf 2" }, { "ordered.h264", "-c:v libx264 -bf 3" } }) {
        const QString file = Media(name, "-i '" + Ramp() + "' " + how + " -g 10 -q:v 1 -an");
        Recording film(file, true);
        ASSERT_EQ(film.result, S_OK);
        (void)film.graph.Pause();
        ASSERT_TRUE(film.graph.Settle());
        std::optional<int> after;
        for (Time target = 45 * frameTime + frameTime / 2; target > 10 * frameTime; target -= frameTime) {
            film.pictures->Forget();
            (void)film.graph.Seek(target);
            ASSERT_TRUE(film.graph.Settle());
            ASSERT_EQ(film.pictures->Count(), 1u);
            const int now = film.pictures->Notes()[0].brightness;
            EXPECT_NEAR(now, after.value_or(now + 4) - 4, 2) << name << " at " << target;
            after = now;
        }
    }
}

// In a stream without an index the first key frame is as hard to find as any other.
TEST(Playing, ASeekReachesThePicturesBeforeTheSecondKeyFrame)
{
    for (const auto& [name, how] :
        { std::pair("ramp.ts", "-c:v copy -c:a mp2"), { "ramp.mpg", "-c:v mpeg2video -g 25 -q:v 1 -c:a mp2" } }) {
        Recording film(Media(name, "-i '" + Ramp() + "' " + how), true);
        ASSERT_EQ(film.result, S_OK);
        (void)film.graph.Pause();
        ASSERT_TRUE(film.graph.Settle());
        film.pictures->Forget();
        (void)film.graph.Seek(15 * frameTime);
        ASSERT_TRUE(film.graph.Settle());
        ASSERT_FALSE(film.pictures->Notes().empty());
        EXPECT_NEAR(film.pictures->Notes()[0].brightness, BrightnessAt(15 * frameTime), 8) << name; // or one beside it
    }
}

TEST(Playing, SeekingToTheEndShowsTheLastPicture)
{
    Recording film(Ramp(), true);
    (void)film.graph.Pause();
    (void)film.graph.Seek(film.graph.Duration());
    ASSERT_TRUE(film.graph.Settle());
    const auto pictures = film.pictures->Notes();
    ASSERT_FALSE(pictures.empty());
    EXPECT_NEAR(pictures.back().brightness, BrightnessAt(149 * frameTime), 2);
}

TEST(Playing, KeyFrameSeeksFollowQuicklyAndDropOvertakenOnes)
{
    Recording film(Ramp(), true);
    (void)film.graph.Run();
    ASSERT_TRUE(film.graph.Settle());
    film.pictures->Forget();
    for (int i = 0; i < 200; i++)
        (void)film.graph.Seek(Time(i) * second / 50 + frameTime, FilterGraph::SeekTo::NextKeyFrame);
    ASSERT_TRUE(film.graph.Settle());
    EXPECT_LT(film.pictures->Count(), 100u); // each one that was sought shows at least one
    EXPECT_GE(film.graph.Position(), 5 * second);
    film.pictures->Forget();
    (void)film.graph.Pause();
    (void)film.graph.Seek(4 * second - frameTime, FilterGraph::SeekTo::KeyFrame);
    ASSERT_TRUE(film.graph.Settle());
    EXPECT_EQ(film.graph.Position(), 3 * second);
    EXPECT_NEAR(film.pictures->Notes().back().brightness, BrightnessAt(3 * second), 2);
}

TEST(Playing, TheSpeedMovesThePositionAndNotTheSound)
{
    Recording film(Ramp());
    (void)film.graph.SetRate(2);
    ASSERT_TRUE(film.PlayToEnd());
    ASSERT_EQ(film.pictures->Count(), 150u);
    EXPECT_NEAR(double(film.pictures->Notes().back().start.value_or(0)), double(149 * frameTime / 2), 100);
    EXPECT_EQ(film.graph.Position(), film.graph.Duration());
}

TEST(Playing, AStoppedGraphIsRewiredAndGoesOnWhereItWas)
{
    Recording film(Ramp(), true);
    FilterGraph& graph = film.graph;
    (void)graph.Seek(2 * second);
    (void)graph.Run();
    ASSERT_TRUE(graph.Settle());
    const Time before = graph.Position();
    EXPECT_EQ(graph.Remove(film.pictures), VFW_E_NOT_STOPPED); // its decoder would go on delivering to it
    for (int i = 0; i < 100; i++) {
        (void)graph.Stop();
        ASSERT_TRUE(graph.Settle());
        for (const auto& renderer : { film.pictures, film.sound }) {
            OutputPin* above = renderer->Input().Peer();
            const MediaType type = above->Type();
            const auto extra = std::make_shared<PassThrough>();
            ASSERT_EQ(graph.Disconnect(*above), S_OK);
            ASSERT_EQ(graph.Add(extra, "Extra"), S_OK);
            ASSERT_EQ(graph.ConnectDirect(*above, extra->Input(), &type), S_OK);
            ASSERT_EQ(graph.ConnectDirect(extra->Output(), renderer->Input()), S_OK);
            if (i % 2) { // and out again
                ASSERT_EQ(graph.Remove(extra), S_OK);
                ASSERT_EQ(graph.ConnectDirect(*above, renderer->Input()), S_OK);
            }
        }
        film.pictures->Forget();
        const Time stoppedAt = graph.Position();
        (void)graph.Run();
        ASSERT_TRUE(graph.Settle());
        ASSERT_NEAR(film.pictures->Notes().front().brightness, BrightnessAt(stoppedAt), 2);
    }
    // Only what was really played has gone by.
    EXPECT_LT(graph.Position() - before, 3 * second);
}

// Each picture needs those before it, so none can be left out alone.
TEST(Playing, ASlowMachineGoesOnAtTheKeyFrameThatIsDue)
{
    class Slow : public PassThrough {
        Result Receive(SampleRef sample) override
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(30));
            return PassThrough::Receive(std::move(sample));
        }
    };
    Recording film(Ramp(), true);
    OutputPin* above = film.pictures->Input().Peer();
    const MediaType type = above->Type();
    const auto slow = std::make_shared<Slow>();
    ASSERT_EQ(film.graph.Disconnect(*above), S_OK);
    ASSERT_EQ(film.graph.Add(slow, "Slow"), S_OK);
    ASSERT_EQ(film.graph.ConnectDirect(*above, slow->Input(), &type), S_OK);
    ASSERT_EQ(film.graph.ConnectDirect(slow->Output(), film.pictures->Input()), S_OK);
    const QuickClock clock(5);
    ASSERT_TRUE(film.PlayToEnd());
    EXPECT_LT(film.pictures->Notes().size(), 100); // of 150
    for (const auto& note : film.pictures->Notes())
        EXPECT_NEAR(note.brightness, BrightnessAt(note.start.value_or(0)), 2);
}

TEST(Playing, ARefusedConnectionLeavesTheGraphAsItWas)
{
    Recording film(Ramp());
    const auto filters = film.graph.Filters();
    const MediaType type = film.sound->Input().Type();
    const auto splitter = film.graph.FindByName("FFmpeg Splitter");
    const auto pictures = std::make_shared<Recorder>(MEDIATYPE_Video);
    (void)film.graph.Add(pictures, "Refuses");
    OutputPin* sound = film.sound->Input().Peer();
    EXPECT_EQ(film.graph.Disconnect(*sound), S_OK);
    EXPECT_EQ(film.graph.Connect(*sound, pictures->Input()), VFW_E_CANNOT_CONNECT);
    EXPECT_EQ(film.graph.Remove(pictures), S_OK);
    EXPECT_EQ(film.graph.Filters(), filters);
    EXPECT_FALSE(sound->IsConnected());
    EXPECT_EQ(film.graph.ConnectDirect(*sound, film.sound->Input()), S_OK);
    EXPECT_EQ(film.sound->Input().Type(), type);
    EXPECT_TRUE(film.PlayToEnd());
}

TEST(Playing, ATeeFeedsTwoRenderers)
{
    Recording film(Ramp());
    const auto tee = std::make_shared<Tee>();
    const auto second = std::make_shared<Recorder>(MEDIATYPE_Audio);
    OutputPin* sound = film.sound->Input().Peer();
    (void)film.graph.Disconnect(*sound);
    (void)film.graph.Add(tee, "Tee");
    (void)film.graph.Add(second, "Second");
    ASSERT_EQ(film.graph.ConnectDirect(*sound, tee->Input()), S_OK);
    ASSERT_EQ(film.graph.ConnectDirect(*OutputsOf(*tee)[0], film.sound->Input()), S_OK);
    ASSERT_EQ(film.graph.ConnectDirect(*OutputsOf(*tee)[1], second->Input()), S_OK);
    ASSERT_TRUE(film.PlayToEnd());
    EXPECT_GT(film.sound->Count(), 100u);
    EXPECT_EQ(film.sound->Count(), second->Count());
}

TEST(Playing, ATeeBringsTheEndToBothAtOnce)
{
    struct Ending : Recorder { // waits for the other, as if its last sound were still heard
        explicit Ending(std::atomic<int>& ending)
            : Recorder(MEDIATYPE_Audio)
            , ending(ending)
        {
        }
        void EndOfStream() override
        {
            ending++;
            for (int i = 0; i < 1000 && ending < 2; i++)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            isAlone = ending < 2;
        }
        std::atomic<int>& ending;
        std::atomic<bool> isAlone { true };
    };
    std::atomic<int> ending { 0 };
    Recording film(Ramp());
    const auto tee = std::make_shared<Tee>();
    OutputPin* sound = film.sound->Input().Peer();
    (void)film.graph.Disconnect(*sound);
    (void)film.graph.Add(tee, "Tee");
    ASSERT_EQ(film.graph.ConnectDirect(*sound, tee->Input()), S_OK);
    const auto first = std::make_shared<Ending>(ending), second = std::make_shared<Ending>(ending);
    for (const auto& renderer : { first, second }) {
        (void)film.graph.Add(renderer, "Device");
        ASSERT_EQ(film.graph.ConnectDirect(*OutputsOf(*tee).back(), renderer->Input()), S_OK);
    }
    ASSERT_TRUE(film.PlayToEnd());
    EXPECT_FALSE(first->isAlone || second->isAlone);
}

TEST(Playing, ALiveChangeOfSizePlaysOn)
{
    const QString parts = Folder() + "/sizes";
    Shell("cd '" + Folder()
        + "' && for s in 64x64 128x96; do ffmpeg -v error -y -f lavfi -i testsrc=s=$s:r=25:d=1 "
          "-c:v libx264 -pix_fmt yuv420p -bsf:v h264_mp4toannexb $s.h264; done && cat 64x64.h264 128x96.h264 > "
          "sizes.h264");
    Recording film(parts + ".h264");
    ASSERT_TRUE(film.PlayToEnd());
    const auto pictures = film.pictures->Notes();
    ASSERT_EQ(pictures.size(), 50u);
    EXPECT_EQ(pictures.front().size, QSize(64, 64));
    EXPECT_EQ(pictures.back().size, QSize(128, 96));
    EXPECT_EQ(pictures.back().length, size_t(128 * 96 * 3 / 2));
}

TEST(Playing, ABareStreamHasTheRateThatItsPicturesState)
{
    const std::tuple<const char*, int, const char*> films[] = { { "bare.h264", 50, "-c:v libx264 -pix_fmt yuv420p" },
        { "bare.m2v", 50, "" }, { "bare.m1v", 50, "" }, { "bare.dv", 25, "-pix_fmt yuv420p -ac 2" } };
    for (const auto& [name, rate, codec] : films) {
        Recording film(Media(name,
            QStringLiteral("-f lavfi -i testsrc=s=720x576:r=%1:d=0.5 -f lavfi -i sine=d=0.5:r=48000 %2")
                .arg(rate)
                .arg(codec)));
        EXPECT_EQ(FrameTimeOf(film.pictures->Input().Type()), second / rate) << name;
    }
}

// The radio stands first in the list, and each station has a clock of its own.
TEST(Playing, ARecordingOfSeveralStationsGivesAPictureItsOwnSoundAndTime)
{
    constexpr int packetSize = 188;
    const QByteArray list =
        QByteArray::fromHex("474000100000b0110001c100000001e1100002e12050934296").leftJustified(packetSize, '\xFF');
    const QString station = " -c:a mp2 -mpegts_service_id %1 -mpegts_pmt_start_pid %2 -mpegts_start_pid %3";
    const QByteArray radio =
        *ReadFile(Media("radio.ts", "-f lavfi -i sine=r=32000:d=6" + station.arg(1).arg(0x110).arg(0x200)));
    const QByteArray television = *ReadFile(Media("television.ts",
        "-i '" + Ramp() + "' -c:v mpeg2video -g 25 -q:v 1 -output_ts_offset 5000"
            + station.arg(2).arg(0x120).arg(0x300)));
    QByteArray recording;
    for (qsizetype at = 0; at < television.size(); at += packetSize) {
        for (const QByteArray& one : { radio, television }) {
            const QByteArray packet = one.mid(at, packetSize);
            recording += packet.startsWith("G@") && packet[2] == 0 ? list : packet;
        }
    }
    const QString file = Folder() + "/stations.ts";
    ASSERT_TRUE(WriteFile(file, recording));
    Recording film(file, true);
    ASSERT_EQ(film.result, S_OK);
    EXPECT_EQ(film.sound->Input().Type().As<WaveFormat>()->nSamplesPerSec, 44100u);
    (void)film.graph.Pause();
    ASSERT_TRUE(film.graph.Settle());
    film.pictures->Forget();
    (void)film.graph.Seek(85 * frameTime);
    ASSERT_TRUE(film.graph.Settle());
    ASSERT_FALSE(film.pictures->Notes().empty());
    EXPECT_NEAR(film.pictures->Notes()[0].brightness, BrightnessAt(85 * frameTime), 8);
}

TEST(Playing, EveryTrackCanBeReached)
{
    const QuickClock clock(10);
    const QString file = Media("tracks.mkv",
        "-f lavfi -i testsrc=s=64x64:r=25:d=2 -f lavfi -i sine=440:d=2 -f lavfi -i sine=880:d=2:r=22050 -map 0 -map 1 "
        "-map 2 "
        "-metadata:s:a:1 language=kor -metadata:s:a:1 title=둘째 -c:v libx264 -pix_fmt yuv420p -c:a:0 aac -c:a:1 flac");
    Recording film(file, true);
    const auto splitter = std::dynamic_pointer_cast<Splitter>(film.graph.FindByName("FFmpeg Splitter"));
    ASSERT_EQ(splitter->Count(), 3);
    IAMStreamSelect::Stream track;
    ASSERT_EQ(splitter->Info(2, track), S_OK);
    EXPECT_EQ(track.group, 1);
    EXPECT_EQ(track.language, "kor");
    EXPECT_EQ(track.name, QStringLiteral("둘째"));
    EXPECT_FALSE(track.isEnabled);
    (void)film.graph.Run();
    ASSERT_TRUE(film.graph.Settle());
    EXPECT_EQ(splitter->Enable(2), S_OK);
    ASSERT_TRUE(film.graph.Settle());
    EXPECT_EQ(film.sound->Input().Type().As<WaveFormat>()->nSamplesPerSec, 22050u);
    EXPECT_TRUE(WaitForEvent(film.graph, EC_COMPLETE));
}

// The song is longer than what is read ahead, the cover larger.
TEST(Playing, AnAlbumCoverLeavesTheSoundWhole)
{
    const QString file = Media("cover.mp3",
        "-f lavfi -i sine=440:d=4 -f lavfi -i testsrc=s=300x300:d=0.04,noise=alls=99 -map 0 -map 1 -c:v png "
        "-disposition:v attached_pic");
    Recording song(file);
    ASSERT_TRUE(song.PlayToEnd());
    EXPECT_EQ(song.pictures->Count(), 1u);
    EXPECT_GT(song.sound->Count(), 100u);
}

// In its search for a place libavformat takes the songs behind it for streams that it can't read.
TEST(Playing, AfterAJumpAllSongsOfAnOggFileAreHeard)
{
    QString write;
    std::vector<int> bytesPerSecond; // of each song's samples, which lasts two seconds
    for (const auto& [rate, channels, codec] : { std::tuple(44100, 2, "libvorbis"), { 48000, 1, "libvorbis" },
             { 96000, 2, "flac -sample_fmt s32" }, { 48000, 2, "libopus" } }) {
        const QString how = QString("-f lavfi -i sine=d=2 -ar %1 -ac %2 -c:a %3").arg(rate).arg(channels).arg(codec);
        const QString number = QString::number(bytesPerSecond.size());
        write += "cat '" + Media("song" + number + ".ogg", how) + "';";
        for (const char* kind : { "2", "0" }) // pages of one that can't be read, which is passed over
            write += QString("printf 'OggS\\0\\") + kind + "--------%04d---------' " + number + ";";
        bytesPerSecond.push_back(rate * channels * 4);
    }
    const QString joined = Folder() + "/songs.ogg";
    Shell("(" + write + ") > '" + joined + "'");
    Recording songs(joined);
    for (const int place : { 1, 7, 3 }) {
        SCOPED_TRACE(place);
        (void)songs.graph.Stop();
        songs.sound->Forget();
        (void)songs.graph.Seek(place * second);
        ASSERT_TRUE(songs.PlayToEnd());
        Time end = 0;
        for (const auto& note : songs.sound->Notes()) {
            ASSERT_NEAR(double(*note.start), double(end), millisecond);
            const Time length = *note.stop - *note.start;
            const auto song = size_t((place * second + *note.start + length / 2) / (2 * second));
            ASSERT_NEAR(double(note.length) * second / double(length), bytesPerSecond[song], 1000) << *note.start;
            end = *note.stop;
        }
        EXPECT_NEAR(double(place * second + end), 8 * second, 10 * millisecond);
    }
}

// To its last packet libavformat may give nearly 2^32 samples, above all after a jump to a place that was played.
TEST(Playing, AnOggSongKeepsItsLengthAfterAJumpToItsEnd)
{
    Recording song(Media("kept-length.ogg", "-f lavfi -i sine=d=30 -c:a libvorbis"));
    for (const int place : { 0, 297, 298, 299 }) {
        (void)song.graph.Stop();
        (void)song.graph.Seek(place * second / 10);
        ASSERT_TRUE(song.PlayToEnd());
        EXPECT_NEAR(double(song.graph.Duration()) / second, 30, 1) << place;
    }
}

TEST(Playing, ATruncatedFileEndsWhereItEnds)
{
    const QString whole = Media("whole.mkv",
        "-f lavfi -i testsrc=s=160x120:r=25:d=6 -f lavfi -i sine=440:d=6 -c:v libx264 -pix_fmt yuv420p -g 25 -c:a aac");
    QFile file(whole);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    QFile half(Folder() + "/half.mkv");
    ASSERT_TRUE(half.open(QFile::WriteOnly));
    half.write(file.read(file.size() / 2));
    half.close();
    Recording film(half.fileName());
    ASSERT_TRUE(film.PlayToEnd());
    EXPECT_GT(film.pictures->Count(), 40u);
    EXPECT_EQ(film.graph.Position(), film.graph.Duration());
    EXPECT_LT(film.graph.Duration(), 4 * second);
}

TEST(Playing, OneDamagedTimeChangesNothing)
{
    const QString flash = Media("sound.flv", "-i '" + Ramp() + "' -c copy"),
                  matroska = Media("times.mkv", "-i '" + Ramp() + "' -c copy -cluster_time_limit 1000");
    const struct {
        const char* name;
        QString film;
        QByteArray before; // the byte, near the film's middle
        int bytesOn;
        char change;
    } cases[] = {
        { "picture", flash, QByteArray("\0\0\0\x27\x01", 5), -4, 0x20 }, // 35 minutes
        { "sound", flash, QByteArray("\0\0\0\xAF\x01", 5), -4, 0x20 },
        { "cluster", matroska, QByteArray("\x1F\x43\xB6\x75", 4), 0, 0x40 },         // 16 s
        { "earlier cluster", matroska, QByteArray("\x1F\x43\xB6\x75", 4), 0, 0x08 }, // 2 s back
    };
    for (const auto& one : cases) {
        QFile from(one.film), to(Folder() + "/damaged-" + one.name);
        ASSERT_TRUE(from.open(QFile::ReadOnly) && to.open(QFile::WriteOnly));
        QByteArray bytes = from.readAll();
        qsizetype at = bytes.indexOf(one.before, bytes.size() / 2);
        ASSERT_GT(at, 0) << one.name;
        at = one.bytesOn ? at + one.bytesOn : bytes.indexOf('\xE7', at) + 2;
        bytes[at] = char(bytes[at] ^ one.change);
        to.write(bytes);
        to.close();
        Recording whole(one.film), damaged(to.fileName());
        ASSERT_TRUE(whole.PlayToEnd() && damaged.PlayToEnd()) << one.name;
        EXPECT_EQ(damaged.graph.Duration(), whole.graph.Duration()) << one.name;
        for (const auto& [seen, expected] :
            { std::pair(damaged.pictures, whole.pictures), { damaged.sound, whole.sound } }) {
            const auto found = seen->Notes(), right = expected->Notes();
            ASSERT_EQ(found.size(), right.size()) << one.name;
            for (size_t i = 0; i < found.size(); i++)
                ASSERT_NEAR(double(*found[i].start), double(*right[i].start), 0.01 * second) << one.name << ' ' << i;
        }
    }
}

// First only the picture pauses, then the whole film.
TEST(Playing, APauseStaysAPause)
{
    for (const QString sound : { "", "-af aselect='lt(t\\,1)+gt(t\\,4)'" }) {
        const QString file = Media("pause" + QString::number(sound.size()) + ".mkv",
            "-f lavfi -i testsrc=s=64x64:r=25:d=6 -f lavfi -i sine=440:d=6 -vf select='lt(t\\,1)+gt(t\\,4)' -fps_mode "
            "vfr "
            "-c:v libx264 -bf 8 -b_strategy 0 -pix_fmt yuv420p -c:a flac "
                + sound);
        const Probed probed = Probe(file);
        Recording film(file);
        ASSERT_TRUE(film.PlayToEnd());
        ExpectAsProbed(*film.pictures, *film.sound, probed);
    }
}

TEST(Playing, SlidesKeepTheirTimesThoughTheFilmStatesLess)
{
    const QString file = Media("slides.mkv",
        "-f lavfi -i testsrc=s=64x64:r=25:d=13 -vf select='not(mod(n\\,75))' -fps_mode vfr -c:v libx264 -pix_fmt "
        "yuv420p");
    QFile film(file);
    ASSERT_TRUE(film.open(QFile::ReadWrite));
    const QByteArray length("\x44\x89\x88", 3), oneSecond = QByteArray::fromHex("408f400000000000"); // 1000.0 ms
    const qsizetype at = film.readAll().indexOf(length);
    ASSERT_GT(at, 0);
    ASSERT_TRUE(film.seek(at + length.size()) && film.write(oneSecond) == oneSecond.size());
    film.close();
    Recording slides(file);
    ASSERT_TRUE(slides.PlayToEnd());
    std::vector<Time> starts;
    for (const auto& note : slides.pictures->Notes())
        starts.push_back(note.start.value_or(-1));
    EXPECT_EQ(starts, (std::vector<Time> { 0, 3 * second, 6 * second, 9 * second, 12 * second }));
}

TEST(Playing, ARecordingWithoutALengthCanBeSoughtAhead)
{
    const QString browser =
        Media("browser.webm", "-i '" + Ramp() + "' -c:v libvpx -crf 4 -b:v 2M -g 50 -c:a libopus -live 1");
    const QString withChecksums = Media("broken-off.mkv", "-i '" + Ramp() + "' -an -c copy -live 1");
    for (const QString& file : { browser, withChecksums }) {
        Recording film(file, true);
        EXPECT_NEAR(double(film.graph.Duration()) / second, 6, 0.1) << file.toStdString();
        (void)film.graph.Seek(100 * frameTime + frameTime / 2);
        (void)film.graph.Pause();
        ASSERT_TRUE(film.graph.Settle()) << file.toStdString();
        ASSERT_FALSE(film.pictures->Notes().empty()) << file.toStdString();
        EXPECT_NEAR(film.pictures->Notes()[0].brightness, BrightnessAt(100 * frameTime), 3) << file.toStdString();
    }
}

TEST(Playing, ASeekBeyondWhatIsCopiedGoesAsFarAsThereIsSomething)
{
    const QuickClock clock(4);
    for (const char* name : { "copied.mkv", "copied.mp4" }) {
        QFile from(Media(name, "-i '" + Ramp() + "' -c copy -movflags faststart")), to(Folder() + "/part-of-" + name);
        ASSERT_TRUE(from.open(QFile::ReadOnly) && to.open(QFile::WriteOnly | QFile::Unbuffered));
        to.write(from.read(from.size() / 2));
        Recording film(to.fileName(), true);
        const Time length = film.graph.Duration();
        (void)film.graph.Run();
        (void)film.graph.Seek(5 * second);
        ASSERT_TRUE(film.graph.Settle());
        EXPECT_NEAR(double(film.graph.Position()) / second, 2.2, 1) << name;
        EXPECT_EQ(film.graph.Duration(), length) << name;
        to.write(from.readAll());
        to.close();
        EXPECT_TRUE(WaitForEvent(film.graph, EC_COMPLETE));
        EXPECT_NEAR(film.pictures->Notes().back().brightness, BrightnessAt(149 * frameTime), 2) << name;
        EXPECT_EQ(film.graph.Duration(), length) << name;
    }
}

TEST(Playing, AGrowingFilePlaysOnToWhatIsThere)
{
    const QuickClock clock(4);
    for (const char* name : { "grow.mkv", "grow.ts", "grow.mp4" }) {
        const QString whole = Media(name,
            "-f lavfi -i testsrc=s=160x120:r=25:d=6 -f lavfi -i sine=440:d=6 -c:v libx264 -pix_fmt yuv420p -g 25 -c:a "
            "aac"
                + QString(name == QLatin1String("grow.mp4") ? " -movflags frag_keyframe+empty_moov" : ""));
        QFile from(whole);
        ASSERT_TRUE(from.open(QFile::ReadOnly));
        QFile growing(Folder() + "/growing-" + name);
        ASSERT_TRUE(growing.open(QFile::WriteOnly | QFile::Unbuffered));
        growing.write(from.read(from.size() / 3));
        Recording film(growing.fileName(), true);
        ASSERT_EQ(film.result, S_OK);
        (void)film.graph.Run();
        growing.write(from.readAll()); // at once: nobody waits long for a writer that rests
        EXPECT_TRUE(WaitForEvent(film.graph, EC_COMPLETE));
        EXPECT_EQ(film.pictures->Count(), 150u) << name;
        EXPECT_NEAR(double(film.graph.Duration()) / second, 6, 0.3) << name; // by its bytes
    }
}

// As of a station that is being recorded.
TEST(Playing, AfterAJumpTheNewSongsOfAGrowingOggFileAreHeard)
{
    QByteArray songs;
    for (const char* name : { "first", "second", "third" }) {
        QFile song(Media(QString(name) + "-song.ogg", "-f lavfi -i sine=d=3 -c:a libvorbis"));
        ASSERT_TRUE(song.open(QFile::ReadOnly));
        songs += song.readAll();
    }
    QFile growing(Folder() + "/growing-songs.ogg");
    ASSERT_TRUE(growing.open(QFile::WriteOnly | QFile::Unbuffered));
    growing.write(songs.first(songs.size() / 2));
    const QuickClock clock(4);
    Recording film(growing.fileName(), true);
    growing.write(songs.sliced(songs.size() / 2));
    (void)film.graph.Seek(4 * second);
    EXPECT_TRUE(film.PlayToEnd());
    ASSERT_GT(film.sound->Count(), 0u);
    EXPECT_GT(*film.sound->Notes().back().stop, 49 * second / 10);
}

// As from a server that is too slow.
TEST(Playing, AFilmThatIsCopiedMoreSlowlyThanItPlaysSeldomWaits)
{
    QFile from(Media("slow.mkv", "-i '" + Ramp() + "' -c copy")), to(Folder() + "/slowly-copied.mkv");
    ASSERT_TRUE(from.open(QFile::ReadOnly) && to.open(QFile::WriteOnly | QFile::Unbuffered));
    to.write(from.read(from.size() / 3));
    const QuickClock clock(2);
    Recording film(to.fileName(), true);
    const auto source = Query<IBuffering>(film.graph.FindByName("FFmpeg Splitter").get());
    ASSERT_TRUE(source);
    (void)film.graph.Run();
    int waits = 0;
    for (bool wasStarved = false; !from.atEnd(); std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
        to.write(from.read(from.size() / 800)); // of six seconds, in 16
        const bool isStarved = source->IsStarved();
        waits += isStarved && !std::exchange(wasStarved, isStarved);
        wasStarved = isStarved;
    }
    to.close();
    EXPECT_TRUE(WaitForEvent(film.graph, EC_COMPLETE));
    EXPECT_EQ(film.pictures->Count(), 150u);
    EXPECT_LE(waits, 6); // 15, if each end of the file let it go on
}

TEST(Playing, WhatCannotBePlayedSaysWhy)
{
    const QString text = Folder() + "/text.mkv";
    Shell("seq 1 20000 > '" + text + "'; : > '" + Folder() + "/empty.mp4'");
    const struct {
        QString file;
        Result result;
    } cases[] = {
        { Folder() + "/missing.mkv", VFW_E_NOT_FOUND },
        { Folder(), E_INVALIDARG },
        { text, VFW_E_INVALID_FILE_FORMAT },
        { Folder() + "/empty.mp4", VFW_E_INVALID_FILE_FORMAT },
    };
    for (const auto& one : cases)
        EXPECT_EQ(Recording(one.file).result, one.result) << one.file.toStdString();
}

TEST(Playing, AStalledPipeNeitherHoldsUpThePauseNorTheEnd)
{
    const QString pipe = Folder() + "/pipe";
    const QString ts = Media("pipe.ts", "-f lavfi -i testsrc=s=160x120:r=25:d=4 -c:v libx264 -pix_fmt yuv420p -g 25");
    Shell("mkfifo '" + pipe + "'");
    QProcess writer;
    writer.start("/bin/sh", { "-c", "exec 3>'" + pipe + "'; head -c 60000 '" + ts + "' >&3; sleep 60" });
    auto film = std::make_shared<FilterGraph>();
    RegisterMachineFilters();
    const auto pictures = std::make_shared<Recorder>(MEDIATYPE_Video, true);
    (void)film->Add(pictures, "Pictures");
    std::thread opening([film, pipe] { (void)RenderFile(*film, pipe); });
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    const Time from = MachineTime();
    (void)film->Run();
    (void)film->Position();
    (void)film->Pause();
    FilterGraph::LetGo(std::move(film));
    EXPECT_LT(MachineTime() - from, 10 * second); // of the pipe's 60
    opening.join();
    EXPECT_TRUE(FilterGraph::AllGone(20 * second));
    writer.kill();
    writer.waitForFinished();
}

TEST(Playing, AStallHoldsTheFilmAndLosesNothing)
{
    const QString whole =
        Media("stall.mkv", "-f lavfi -i testsrc2=s=320x240:r=25:d=2 -c:v libx264 -qp 10 -pix_fmt yuv420p -g 25");
    const QString pipe = Folder() + "/stall", gate = Folder() + "/gate";
    Shell("mkfifo '" + pipe + "' '" + gate + "'");
    QProcess writer;
    writer.start("/bin/sh",
        { "-c",
            QString("exec 3>'%1'; head -c 120000 '%2' >&3; cat '%3'; tail -c +120001 '%2' >&3")
                .arg(pipe, whole, gate) });
    Recording film(pipe, true);
    ASSERT_EQ(film.result, S_OK);
    (void)film.graph.Run();
    std::this_thread::sleep_for(std::chrono::milliseconds(2500)); // longer than the film
    const size_t before = film.pictures->Count();
    ASSERT_LT(before, 40u);
    const Time from = MachineTime();
    Shell(": > '" + gate + "'");
    ASSERT_TRUE(WaitForEvent(film.graph, EC_COMPLETE));
    EXPECT_EQ(film.pictures->Count(), 50u);
    EXPECT_GT(MachineTime() - from, Time(50 - before - 8) * 40 * millisecond); // not all at once
    writer.waitForFinished();
}

TEST(Playing, DataThatTrickleInHoldTheFilm)
{
    const QString whole = Media("trickle.mkv",
        "-f lavfi -i testsrc2=s=320x240:r=25:d=2 -f lavfi -i sine=d=2 -c:v libx264 -qp 10 -pix_fmt yuv420p -g 25");
    const QString pipe = Folder() + "/trickle";
    Shell("mkfifo '" + pipe + "'");
    QProcess writer; // two seconds of film in four
    writer.start("/bin/sh",
        { "-c",
            QString("exec 3>'%1' 4<'%2'; size=$(stat -c %s '%2'); head -c $((size / 5)) <&4 >&3; "
                    "for i in $(seq 70); do head -c $((size / 80 + 1)) <&4 >&3; sleep 0.05; done")
                .arg(pipe, whole) });
    Recording film(pipe, true);
    ASSERT_EQ(film.result, S_OK);
    (void)film.graph.Run();
    Time latest = 0;
    while (film.pictures->Count() < 50) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        const auto notes = film.pictures->Notes();
        if (!notes.empty() && notes.size() < 50)
            latest = std::max(latest, film.graph.Position() - notes.back().start.value_or(0));
        ASSERT_LT(latest, second / 2) << notes.size();
    }
    writer.waitForFinished();
}

// As one in a frozen session. A still picture, at which nobody looks, isn't taken for that.
TEST(Playing, AStoppedProgramGoesOnWhereItWas)
{
    Recording film(Media("still.mkv", "-f lavfi -i color=s=64x64:r=1/8:d=16 -c:v libx264"), true);
    (void)film.graph.Run();
    ASSERT_TRUE(film.graph.Settle());
    const Time before = film.graph.Position();
    std::this_thread::sleep_for(std::chrono::milliseconds(1500));
    const Time played = film.graph.Position();
    EXPECT_GT(played - before, 1.4 * second);
    Shell(QString("kill -STOP %1; sleep 3; kill -CONT %1").arg(getpid()));
    EXPECT_LT(film.graph.Position() - played, second);
}

// PLAY_STORM=300 lets it run for five minutes.
TEST(Playing, RandomControlDoesNoHarm)
{
    RegisterMachineFilters();
    FilterGraph graph;
    ASSERT_EQ(RenderFile(graph, Ramp()), S_OK);
    for (const auto& filter : graph.Filters()) {
        if (const auto target = Query<IPictureTarget>(filter))
            target->SetScreen(std::make_shared<Screen>(nullptr, QSize(64, 64)));
        if (const auto target = Query<ISoundTarget>(filter))
            target->SetDevice("null");
    }
    const double seconds = qEnvironmentVariable("PLAY_STORM", "2").toDouble();
    const Time end = MachineTime() + Time(seconds * second);
    std::mt19937 random(unsigned(qEnvironmentVariableIntValue("PLAY_SEED")) + 7);
    while (MachineTime() < end) {
        switch (random() % 9) {
        case 0:
            (void)graph.Stop();
            break;
        case 1:
            (void)graph.Pause();
            break;
        case 2:
            (void)graph.Seek(Time(random() % 7000) * millisecond, FilterGraph::SeekTo::KeyFrame);
            break;
        case 3:
            (void)graph.Seek(Time(random() % 7000) * millisecond);
            break;
        case 4:
            ASSERT_TRUE(graph.Settle());
            break;
        case 5:
            (void)graph.SetRate(0.5 + double(random() % 3) / 2);
            break;
        default:
            (void)graph.Run();
        }
        (void)graph.Position();
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    }
    while (graph.NextEvent()) { }
    (void)graph.SetRate(2);
    (void)graph.Seek(5 * second);
    EXPECT_TRUE(PlayToEnd(graph));
    EXPECT_EQ(graph.Position(), graph.Duration());
}
