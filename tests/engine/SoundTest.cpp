// Tracks, fades and speed, as they are heard at the device.
#include "Bench.h"

#include "audio/transform/AudioTransform.h"
#include "core/EqualizerBands.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/threads/Background.h"
#include "tests/sound/SoundServerTest.h"

#include <QProcess>
#include <QScopeGuard>
#include <QtEndian>

#include <random>

namespace {

// Plays into files on the turned clock.
class Listening {
public:
    explicit Listening(Bench& bench)
        : bench(bench)
    {
        auto& devices = bench.Player.Options<TSoundDeviceOptions>();
        devices.SoundDeviceIds.Set("1\t" + device);
        devices.AudioOutDevice.Set(1);
        SetTestTime(now);
    }
    ~Listening()
    {
        bench.Opening->EnterIdleState();
        EXPECT_TRUE(FilterGraph::AllGone(60 * second));
        CloseSoundDevice(device);
        EndTestTime();
    }

    void Play(double seconds)
    {
        for (const Time end = now + Time(seconds * second); now < end;) {
            ASSERT_TRUE(bench.Until([&] { return !bench.Player.Now.IsOpening; }));
            const auto graph = bench.Playback->Graph();
            ASSERT_TRUE(!graph || graph->Settle());
            SetTestTime(now += 10 * millisecond);
            SettleSound();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }

    struct THeard {
        int Rate = 0, Channels = 0;
        std::vector<float> Left;
    };

    // Since the device was last opened.
    THeard Heard() const
    {
        QString name = device.mid(5);
        for (int number = 2; QFile::exists(device.mid(5) + QStringLiteral(".%1.wav").arg(number)); number++)
            name = device.mid(5) + QStringLiteral(".%1.wav").arg(number);
        QFile file(name);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        THeard heard { qFromLittleEndian<int>(bytes.data() + 24), qFromLittleEndian<int16_t>(bytes.data() + 22), {} };
        for (qsizetype at = bytes.indexOf("data") + 8; at + 4 <= bytes.size(); at += 4 * heard.Channels)
            heard.Left.push_back(qFromLittleEndian<float>(bytes.data() + at));
        return heard;
    }

    // As it came to the device, between silence.
    QString Bursts() const { return device.mid(5); }

    // The tone of the last tenth of a second.
    double Hertz() const
    {
        const THeard heard = Heard();
        int crossings = 0;
        for (size_t i = heard.Left.size() - size_t(heard.Rate / 10); i < heard.Left.size(); i++)
            crossings += (heard.Left[i] < 0) != (heard.Left[i - 1] < 0);
        return crossings * 5;
    }

private:
    Bench& bench;
    QTemporaryDir folder;
    const QString device = "file:" + folder.filePath("heard.wav");
    Time now = MachineTime();
};

// A tone that rises by 100 Hz a second, and so tells both its track and its place.
constexpr double risePerSecond = 100;
QString Tone(int hertz, int rate)
{
    return QStringLiteral("-f lavfi -i 'aevalsrc=0.3*sin(2*PI*(%1+50*t)*t):d=20:s=%2' ").arg(hertz).arg(rate);
}
const QString picture = "-f lavfi -i color=s=64x36:r=10:d=20 ";

void ExpectTrack(Bench& bench, Listening& ear, int hertz)
{
    ear.Play(0.4);
    const double seconds = double(bench.Playback->GetMediaPosition()) / second - 0.05;
    EXPECT_NEAR(ear.Hertz(), hertz + risePerSecond * seconds, 12);
}

std::shared_ptr<TSoundLink> UseTransform(Bench& bench)
{
    const TPlaybackOptions& playing = bench.Playback->Options;
    const std::shared_ptr<TSoundLink> link(new TSoundLink { bench.Player.Options<TAudioOptions>(), playing.AudioRmLeft,
        playing.AudioRmRight, playing.AudioMergeRL, playing.AudioPitch });
    bench.Renderers->MakeAudioTransform = [link](const TFilterContext&) {
        return std::make_shared<TAudioTransform>(link, false);
    };
    return link;
}

QString FiveTracks()
{
    return Media("five/tracks.mkv",
        picture + Tone(400, 44100) + Tone(1000, 32000) + Tone(2000, 48000) + Tone(3000, 48000) + Tone(1500, 48000)
            + "-map 0 -map 1 -map 2 -map 3 -map 4 -map 5 -c:v mpeg4 -c:a:0 pcm_s16le -c:a:1 aac -c:a:2 ac3 "
              "-c:a:3 libopus -c:a:4 dca -strict -2 -filter:a:2 'pan=5.1(side)|c0=c0'");
}

} // namespace

TEST(Sound, WithoutTheAutomaticGainEveryBitOfASongComesThrough)
{
    const struct {
        const char *Name, *Coding, *Raw;
    } songs[] = { { "16.flac", "-sample_fmt s16", "s16le" }, { "24.flac", "-sample_fmt s32", "s32le" },
        { "24.wav", "-c:a pcm_s24le", "s24le" }, { "float.wav", "-c:a pcm_f32le", "f32le" },
        { "song.mp3", "", "f32le" } };
    for (const auto& [name, coding, raw] : songs) {
        SCOPED_TRACE(name);
        const QString song = Media(
            QString("bits/") + name, "-f lavfi -i 'aevalsrc=random(0)-0.5|sin(999*t):d=1:s=44100' " + QString(coding));
        QFile decoded(Media(QString("bits/%1.raw").arg(name), "-i '" + song + "' -f " + raw));
        ASSERT_TRUE(decoded.open(QIODevice::ReadOnly));
        QByteArray passed;
        const auto tap = std::make_shared<TSoundTap>(TSoundTap { TSoundTap::AfterProcess,
            [&](const TSoundBlock& block, int64_t) { passed.append(QByteArrayView(block.Bytes())); } });
        {
            Bench bench;
            bench.Player.Options<TAudioOptions>().AudioUseAutoGain_2.Set(false);
            UseTransform(bench)->Outlets.AddTap(tap);
            Listening ear(bench);
            bench.Opening->PlayEntry(song);
            ASSERT_TRUE(bench.Plays(song));
            ear.Play(0.9);
            EXPECT_EQ(ear.Heard().Rate, 44100);
        }
        EXPECT_EQ(passed.size(), decoded.size());
        EXPECT_TRUE(passed == decoded.readAll());
    }
}

TEST_F(SoundServerTest, OnlyASecondDeviceThatIsThereDoublesTheSound)
{
    const QString song = Media("long.flac", "-f lavfi -i sine=d=60");
    const auto plug = [] { return Shell("pactl load-module module-null-sink sink_name=second").trimmed(); };
    const auto isHeardBy = [](int sinks) {
        return Soon([&] { return Shell("pactl list short sink-inputs | cut -f2 | sort -u").count('\n') == sinks; });
    };
    const auto staysWithOne = [&] {
        const QDeadlineTimer oneMoreTry(1500);
        while (!oneMoreTry.hasExpired() && Shell("pactl list short sink-inputs").count('\n') < 2) { }
        return oneMoreTry.hasExpired();
    };
    Bench bench;
    auto& devices = bench.Player.Options<TSoundDeviceOptions>();
    devices.SoundDeviceIds.Set("2\tpulse:second");
    devices.AltAudioOutDevice.Set(2);
    Shell("pactl load-module module-rescue-streams");
    QByteArray module = plug();
    for (int item = 0; item < 2; item++) {
        SCOPED_TRACE(item);
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        EXPECT_TRUE(isHeardBy(2));
        Shell("pactl unload-module " + module);
        EXPECT_TRUE(isHeardBy(1) && staysWithOne());
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Until([&] { return !bench.Player.Now.IsOpening; }) && bench.Plays(song));
        EXPECT_TRUE(isHeardBy(1) && staysWithOne());
        module = plug();
        EXPECT_TRUE(isHeardBy(2));
    }
    bench.Opening->EnterIdleState();
    CloseSoundDevice("pulse:second");
    CloseSoundDevice("");
}

TEST(Sound, EveryTrackOfAFilmComesInPlaceAndInItsFormat)
{
    const QString film = FiveTracks();
    const struct {
        int Hertz, Rate, Channels;
    } tracks[] = { { 400, 44100, 2 }, { 1000, 32000, 2 }, { 2000, 48000, 6 }, { 3000, 48000, 2 }, { 1500, 48000, 2 } };
    Bench bench;
    UseTransform(bench);
    Listening ear(bench);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_FALSE(FindFilterByClassID(*bench.Playback->Graph(), CLSID_StreamSwitcherFilter));
    ASSERT_EQ(bench.Playback->SoundTracks().size(), 5u);
    bench.Playback->SeekTo(5 * second, { true, false });
    for (const int index : { 0, 1, 2, 3, 0, 2, 4, 2 }) {
        SCOPED_TRACE(index);
        if (index == 2) {
            bench.Playback->PausePlayback();
            ear.Play(0.1);
        }
        bench.Playback->PlaySoundTrack(index);
        ear.Play(0.1);
        EXPECT_EQ(bench.Playback->Graph()->GetState(), index == 2 ? State::Paused : State::Running);
        bench.Playback->ResumePlayback();
        ExpectTrack(bench, ear, tracks[index].Hertz);
        EXPECT_EQ(ear.Heard().Rate, tracks[index].Rate);
        EXPECT_EQ(ear.Heard().Channels, tracks[index].Channels);
        EXPECT_TRUE(bench.Playback->SoundTracks()[size_t(index)].IsChosen);
    }

    bench.Playback->RememberedSoundTrack = 1;
    bench.Opening->EnterIdleState();
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ExpectTrack(bench, ear, 1000);
}

TEST(Sound, ASeekBetweenKeyFramesIsHeardFromItsPlace)
{
    const QString film = Media("seldom.mkv", picture + Tone(400, 48000) + "-c:v mpeg4 -g 200 -c:a pcm_s16le");
    Bench bench;
    Listening ear(bench);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    for (const Time place : { 2 * second, second }) {
        bench.Playback->SeekTo(place);
        ExpectTrack(bench, ear, 400);
    }
}

TEST(Sound, AShorterFileBesideTheFilmHoldsNoSeekBack)
{
    const QString film = Media("shorter/film.mkv", picture + Tone(400, 44100) + "-c:v mpeg4 -g 30 -c:a mp2");
    Media("shorter/film.eng.wav", Tone(2000, 48000) + "-t 5");
    Bench bench([](TSettingsKey area) { area.WriteInteger("AutoExternalAudio", 1); });
    Listening ear(bench);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PlaySoundTrack(1);
    ear.Play(0.5);
    bench.Playback->SeekTo(12 * second);
    ear.Play(1);
    EXPECT_GT(bench.Playback->GetMediaPosition(), 12 * second);
}

TEST(Sound, TheGainForAc3NeverReachesAnotherTrack)
{
    const QString film = FiveTracks();
    Bench bench;
    TAudioOptions& options = bench.Player.Options<TAudioOptions>();
    options.AudioUseAutoGain_2.Set(false);
    options.AudioUseAC3DTSAmp.Set(true);
    options.AudioAC3DTSAmp.Set(60);
    UseTransform(bench);
    Listening ear(bench);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    for (const auto& [track, peak] : { std::pair(2, 0.6), std::pair(1, 0.3) }) {
        bench.Playback->PlaySoundTrack(track);
        ear.Play(0.4);
        const auto heard = ear.Heard().Left;
        EXPECT_NEAR(std::ranges::max(std::span(heard).last(8000)), peak, 0.05) << track;
    }
}

TEST(Sound, AReceiverGetsTheFramesOfTheFilmBeforeAndAfterAPause)
{
    const struct {
        const char *Name, *Coding, *Format, *Mode;
    } films[] = { { "48.mkv", "ac3 -ar 48000", "ac3", "CodecAC3OutMode" },
        { "44.mkv", "ac3 -ar 44100", "ac3", "CodecAC3OutMode" },
        { "dts.mkv", "dca -strict -2 -ar 48000", "dts", "CodecDTSOutMode" } };
    for (const auto& [name, coding, format, mode] : films) {
        SCOPED_TRACE(name);
        const QString film =
            Media(QString("receiver/") + name, picture + Tone(400, 48000) + "-c:v mpeg4 -ac 2 -c:a " + coding);
        constexpr int passThrough = 17;
        Bench bench([mode = mode](const TSettingsKey& area) { area.WriteInteger(mode, passThrough); });
        Listening ear(bench);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        ear.Play(1.5);
        bench.Playback->PausePlayback();
        ear.Play(0.5);
        bench.Playback->ResumePlayback();
        ear.Play(1);
        const QByteArray sent = Shell(QString("ffmpeg -v error -i '%1' -map 0:a -c copy -f %2 -").arg(film, format));
        const QByteArray heard =
            Shell(QString("ffmpeg -v error -f spdif -i '%1' -c copy -f %2 -").arg(ear.Bursts(), format));
        // The first frame may begin before the film, with its encoder's delay. It can't be cut, and is left out then.
        constexpr qsizetype frameSize = 1000;
        const qsizetype first = sent.indexOf(heard.left(frameSize));
        ASSERT_TRUE(first >= 0 && first < frameSize) << first;
        qsizetype same = 0;
        while (same < std::min(sent.size() - first, heard.size()) && sent[first + same] == heard[same])
            same++;
        EXPECT_GT(double(same), double(sent.size()) * 1.3 / 20); // until the pause
        const QByteArray after = heard.last(heard.size() * 3 / 10);
        EXPECT_TRUE(sent.contains(after.first(after.size() * 9 / 10)));
    }
}

TEST(Sound, AReceiverGetsATracksFramesAgainAfterAnotherDecoderHadToPlay)
{
    const QString film = Media("receiver/three.mkv",
        picture + Tone(400, 48000) + Tone(1000, 48000) + Tone(2000, 48000)
            + "-map 0 -map 1 -map 2 -map 3 -c:v mpeg4 -c:a:0 ac3 -c:a:1 aac -c:a:2 libopus");
    constexpr int passThrough = 17, bursts = 0x92;
    Bench bench([](const TSettingsKey& area) { area.WriteInteger("CodecAC3OutMode", passThrough); });
    Listening ear(bench);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    for (const int track : { 0, 1, 2, 0, 2, 1, 0 }) {
        bench.Playback->PlaySoundTrack(track);
        ear.Play(0.4);
        const auto renderer = FindAudioRenderer(*bench.Playback->Graph());
        ASSERT_TRUE(renderer);
        EXPECT_EQ(WaveTagOf(InputsOf(*renderer).front()->Type()) == bursts, track == 0) << track;
        EXPECT_TRUE(bench.Playback->SoundTracks()[size_t(track)].IsChosen);
    }
    bench.Playback->ChangePlaybackRate(500);
    EXPECT_EQ(bench.Player.Now.Rate, 1000) << "its clock beats as always";
    for (const int track : { 1, 0 }) {
        bench.Playback->PlaySoundTrack(track);
        ear.Play(0.4);
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, true);
        if (track == 1)
            bench.Playback->ChangePlaybackRate(500);
        EXPECT_EQ(bench.Player.Now.Rate, track == 1 ? 1500 : 1000);
    }
}

TEST(Sound, AFileBesideTheFilmIsOneMoreTrackAndFollowsSeeks)
{
    const QString film = Media("beside/film.mkv", picture + Tone(400, 44100) + "-c:v mpeg4 -g 30 -c:a mp2");
    Media("beside/film.eng.wav", Tone(2000, 48000));
    constexpr int copying = 0, inPlace = 2;
    for (const int switcher : { copying, inPlace }) {
        SCOPED_TRACE(switcher);
        Bench bench([&](TSettingsKey area) {
            area.WriteInteger("AutoExternalAudio", 1);
            area.WriteInteger("AudioStreamSelector", switcher);
        });
        Listening ear(bench);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        const auto tracks = bench.Playback->SoundTracks();
        ASSERT_EQ(tracks.size(), 2u);
        EXPECT_EQ(tracks[0].Name, "film.mkv / Audio Out");
        EXPECT_EQ(tracks[1].Name, "film.eng.wav");
        ExpectTrack(bench, ear, 400);
        bench.Playback->PlaySoundTrack(1);
        ExpectTrack(bench, ear, 2000);
        EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.Sound.SampleRate == 48000; }));
        (void)bench.Playback->Graph()->Seek(10 * second, FilterGraph::SeekTo::KeyFrame);
        ExpectTrack(bench, ear, 2000);
        EXPECT_GT(bench.Playback->GetMediaPosition(), 9 * second);
        bench.Playback->PlaySoundTrack(0);
        ExpectTrack(bench, ear, 400);
    }
}

TEST(Sound, AnAddedFileGivesOnlyItsSound)
{
    const QString film = Media(
        "added/film.mkv", "-f lavfi -i color=s=320x240:r=10:d=20 " + Tone(400, 44100) + "-c:v mpeg4 -g 30 -c:a mp2");
    const QString cover = "-f lavfi -i color=s=400x400:d=0.04 " + Tone(2000, 48000)
        + "-map 0 -map 1 -c:v mjpeg -disposition:v attached_pic ";
    const QString files[] = { Media("added/song.mp3", cover), Media("added/song.m4a", cover),
        Media("added/other.mkv", "-f lavfi -i color=s=400x400:d=20 " + Tone(2000, 48000) + "-c:v mpeg4") };
    for (const QString& file : files) {
        SCOPED_TRACE(file.toStdString());
        Bench bench;
        Listening ear(bench);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        bench.Opening->ExternalAudioFiles = { file };
        for (int time = 0; time < 2; time++) {
            bench.Opening->ReopenMedia();
            ASSERT_TRUE(bench.Plays(film));
            EXPECT_EQ(bench.Player.Now.PictureSize, QSize(320, 240));
            ASSERT_EQ(bench.Playback->SoundTracks().size(), 2u);
            ExpectTrack(bench, ear, 2000);
            bench.Playback->SeekTo(10 * second);
            ExpectTrack(bench, ear, 2000);
        }
    }
}

// One song stands at a quarter of full scale and the next as far below zero, so every fade can be read off the sum.
TEST(Sound, SongsFadeAtPausesAndIntoEachOther)
{
    constexpr int rate = 48000;
    const QString first = Media("high.wav", "-f lavfi -i aevalsrc=0.25:d=3:s=48000");
    const QString next = Media("low.wav", "-f lavfi -i aevalsrc=-0.25:d=9:s=48000");
    Bench bench([](TSettingsKey area) { area.WriteInteger("AudioUseSelfRender", 1); });
    Listening ear(bench);
    bench.Opening->OpenFileList({ first, next });
    ASSERT_TRUE(bench.Plays(first));
    ear.Play(1);
    bench.Playback->PausePlayback();
    ear.Play(0.25);
    EXPECT_NEAR(ear.Heard().Left.back(), 0.25 * std::pow(0.5, 1.25), 0.015);
    ear.Play(0.5);
    EXPECT_EQ(ear.Heard().Left.back(), 0);
    bench.Playback->ResumePlayback();
    ear.Play(1);
    const size_t beforeEnd = ear.Heard().Left.size();
    ear.Play(2);
    ASSERT_EQ(bench.Player.Now.FileName, next);
    const auto change = ear.Heard().Left;
    const auto between = std::count_if(
        change.begin() + ptrdiff_t(beforeEnd), change.end(), [](float value) { return std::abs(value) < 0.2495; });
    EXPECT_NEAR(double(between) / rate, 0.333, 0.1); // one after the other would take twice as long

    for (const Time place : { 2 * second, 2 * second, 9 * second }) {
        bench.Playback->SeekTo(place);
        ear.Play(0.6);
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, place < 9 * second ? 2.56 : 8.06, 0.03);
    }
    const auto all = ear.Heard().Left;
    for (size_t i = 1; i < all.size(); i++)
        ASSERT_LT(std::abs(all[i] - all[i - 1]), 0.005) << "a click at " << double(i) / rate;
}

TEST(Sound, OnlyTheBeginningOfAnItemIsHeardWithoutAFade)
{
    const QString song = Media("high.wav", "-f lavfi -i aevalsrc=0.25:d=3:s=48000");
    const QString next = Media("high2.wav", "-f lavfi -i aevalsrc=0.25:d=9:s=48000"); // follows without a gap
    Bench bench;
    Listening ear(bench);
    bench.Opening->OpenFileList({ song, next });
    ASSERT_TRUE(bench.Plays(song));
    const auto afterAMillisecond = [&](size_t from) {
        const auto heard = ear.Heard().Left;
        const auto isSound = [](float value) { return value > 0.0001; };
        const auto first = std::find_if(heard.begin() + ptrdiff_t(from), heard.end(), isSound);
        return heard.end() - first > 48 ? first[48] : -1;
    };
    ear.Play(0.5);
    EXPECT_NEAR(afterAMillisecond(0), 0.25, 0.01);
    for (const QString& playing : { song, next }) {
        ASSERT_EQ(bench.Player.Now.FileName, playing);
        bench.Playback->PausePlayback();
        ear.Play(0.2);
        const size_t paused = ear.Heard().Left.size();
        bench.Playback->ResumePlayback();
        ear.Play(3);
        EXPECT_NEAR(afterAMillisecond(paused), 0.01, 0.01);
    }
}

TEST(Sound, SamplesAreCountedWhereTheirTimesStandOrCreep)
{
    // Newer versions of ffmpeg make a rough tone of 440 Hz in RealAudio.
    for (const QString& film :
        { Media("standing.rm", "-f lavfi -i color=s=64x48:d=3 -f lavfi -i sine=430:d=3 -c:v rv20 -c:a ra_144 -ar 8000"),
            Media("creeping.mkv", picture + "-f lavfi -i sine=430:d=3 -c:v mpeg4 -c:a mp2 -bsf:a setts=ts=TS/10") }) {
        Bench bench;
        Listening ear(bench);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        ear.Play(1.5);
        EXPECT_NEAR(ear.Hertz(), 430, 15) << film.toStdString();
    }
}

// Where files were joined, the times of the second one's sound begin before the first one's end.
TEST(Sound, BehindAnOverlapItIsWithThePictureAgain)
{
    const auto overlap = [](double frames) { // of 24 ms; from frame 42 on the times stand for so long
        return QString("-c:v mpeg4 -c:a mp2 -bsf:a 'setts=ts=if(lt(N\\,42)\\,TS\\,TS-TS/N*min(N-42\\,%1))'")
            .arg(frames);
    };
    const struct {
        QString file;
        double leftOut;
    } cases[] = { { Media("overlap.mkv", picture + Tone(400, 48000) + overlap(12.5)), 0.3 },
        { Media("overlap.mka", Tone(400, 48000) + overlap(12.5)), 0 } };
    for (const auto& [file, leftOut] : cases) {
        Bench bench;
        Listening ear(bench);
        bench.Opening->PlayEntry(file);
        ASSERT_TRUE(bench.Plays(file));
        ear.Play(2);
        ExpectTrack(bench, ear, 400 + int(leftOut * risePerSecond));
    }

    const QString note = picture + "-f lavfi -i sine=d=20:r=48000 ";
    const QString oneIsLate = "-c:v mpeg4 -c:a mp2 -bsf:a 'setts=ts=if(eq(N\\,40)\\,TS+TS/N\\,TS)'"; // like the next
    for (const QString& little : { Media("little.mkv", note + overlap(1.25)), Media("late.mkv", note + oneIsLate) }) {
        Bench bench;
        Listening ear(bench);
        bench.Opening->PlayEntry(little);
        ASSERT_TRUE(bench.Plays(little));
        ear.Play(3);
        const auto all = ear.Heard().Left;
        for (size_t i = 1; i < all.size(); i++)
            ASSERT_LT(std::abs(all[i] - all[i - 1]), 0.01)
                << little.toStdString() << ": a click at " << double(i) / 48000;
    }
}

TEST(Sound, SpeedAndPitchFollowTheOptionsWhileItPlays)
{
    const QString song = Song("song.mp3", 60);
    Bench bench;
    UseTransform(bench);
    Listening ear(bench);
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    bench.Playback->ChangePlaybackRate(500);
    TAudioOptions& options = bench.Player.Options<TAudioOptions>();
    const struct {
        bool Ignores, MovesPitch;
        double Hertz, Speed;
    } cases[] = { { false, false, 440, 1.5 }, { true, false, 660, 1.5 }, { false, true, 660, 1 },
        { true, true, 660, 1.5 }, { false, false, 440, 1.5 } };
    for (const auto& one : cases) {
        options.IgnoreAudioFilter.Set(one.Ignores);
        options.FAudioUsePitch.Set(one.MovesPitch);
        ear.Play(0.5);
        const Time from = bench.Playback->GetMediaPosition();
        ear.Play(0.1);
        EXPECT_NEAR(ear.Hertz(), one.Hertz, 15) << &one - cases;
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition() - from) / second, one.Speed / 10, 0.001) << &one - cases;
    }
}

TEST(Sound, TheChosenTrackSoundsAfterAnyRunOfChanges)
{
    const QString film = FiveTracks(), beside = Media("more.flac", Tone(5000, 44100) + "-af 'pan=7.1|c0=c0'");
    constexpr int tones[] = { 400, 1000, 2000, 3000, 1500, 5000 };
    for (const int switcher : { 0, 2, 4 }) { // the last is none: each file has a renderer of its own
        SCOPED_TRACE(switcher);
        Bench bench([&](TSettingsKey area) {
            area.WriteInteger("AudioStreamSelector", switcher);
            area.WriteInteger("AudioUseSelfRender", switcher == 2);
            area.WriteInteger("AudioUseSRAudioOnly", 0);
        });
        UseTransform(bench);
        Listening ear(bench);
        bench.Opening->ExternalAudioFiles = { beside };
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        TPlayback& playback = *bench.Playback;
        ASSERT_EQ(playback.SoundTracks().size(), std::size(tones));
        EXPECT_TRUE(bench.Until([&] { return playback.SoundTracks().back().IsChosen; })); // it is what was asked for
        bench.Opening->ReopenMedia();
        ASSERT_TRUE(bench.Plays(film));
        ASSERT_EQ(playback.SoundTracks().size(), std::size(tones));
        std::mt19937 random(switcher);
        for (int step = 0; step < 120; step++) {
            const std::function<void()> changes[] = {
                [&] { playback.PlaySoundTrack(int(random() % std::size(tones))); },
                [&] { playback.PlaySoundTrack(0); },
                [&] { playback.SeekTo(Time(random() % 10) * second); },
                [&] { playback.ChangePlaybackRate(int(random() % 3) * 300 - 300); },
                [&] { playback.ExecutePlayControl(TPlayback::PlayPauseControl); },
                [&] { ear.Play(0.03); },
            };
            changes[random() % std::size(changes)]();
        }
        ear.Play(0.1);
        playback.ChangePlaybackRate(0);
        playback.ResumePlayback();
        for (const int track : { 5, 1 }) {
            playback.PlaySoundTrack(track);
            ear.Play(0.5);
            ExpectTrack(bench, ear, tones[track]);
        }
    }
}

TEST(Sound, AnItemTakesOverTheMachinesVolumeAndThenWorksIt)
{
    const QString song = Song("song.mp3", 60);
    QTemporaryDir folder;
    const QString socket = folder.filePath("socket");
    const QByteArray before = qgetenv("PULSE_SERVER");
    qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());
    const auto leave =
        qScopeGuard([&] { before.isNull() ? qunsetenv("PULSE_SERVER") : qputenv("PULSE_SERVER", before); });
    QProcess server;
    server.start("env",
        { "HOME=" + folder.path(), "XDG_RUNTIME_DIR=" + folder.path(), "DBUS_SESSION_BUS_ADDRESS=none", "pulseaudio",
            "-n", "--exit-idle-time=60", "-L", "module-native-protocol-unix auth-anonymous=1 socket=" + socket, "-L",
            "module-null-sink sink_name=card" });

    Bench bench([](const TSettingsKey& area) { area.WriteInteger("UseSysVolume", 1); });
    const auto isAt = [](const char* percent) { return Shell("pactl get-sink-volume card 2>&1").contains(percent); };
    ASSERT_TRUE(bench.Until([&] { return Shell("pactl set-sink-volume card 30% 2>&1 || true").isEmpty(); }));
    bench.Opening->PlayEntry(song);
    EXPECT_TRUE(bench.Until([&] { return bench.Playback->Options.VolumeLevel == 30; }, 10000));
    EXPECT_TRUE(isAt(" 30%"));
    bench.Playback->SetVolume(40);
    EXPECT_TRUE(bench.Until([&] { return isAt(" 40%"); }, 10000));
    const auto follows = [&](const char* percent, int level) { // by the keyboard's own keys
        Shell(QString("pactl set-sink-volume card %1").arg(percent));
        return bench.Until(
            [&] {
                bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, true);
                return bench.Playback->Options.VolumeLevel == level;
            },
            10000);
    };
    EXPECT_TRUE(follows("20%", 20));
    EXPECT_TRUE(follows("0%", 0));
    bench.Playback->ToggleMute();
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 20) << "and not full";
    EXPECT_TRUE(bench.Until([&] { return isAt(" 20%"); }, 10000));
    EXPECT_TRUE(follows("130%", 100));
    Shell("pactl set-sink-mute card 1");
    bench.Playback->SetVolume(105);
    EXPECT_TRUE(bench.Until([] { return Shell("pactl get-sink-mute card").contains("no"); }, 10000));
    EXPECT_TRUE(isAt(" 130%")) << "louder isn't quieter";
    bench.Opening->EnterIdleState();
    server.kill();
    server.waitForFinished();
}

namespace {

// With the heartbeat, and time enough for what is opened meanwhile.
void PlayAlbum(Bench& bench, Listening& ear, double seconds)
{
    for (double played = 0; played < seconds; played += 0.05) {
        bench.Playback->CheckPosition();
        for (int step = 0; step < 3; step++) {
            ASSERT_TRUE(BackgroundEnded(std::chrono::seconds(60)));
            QCoreApplication::processEvents();
        }
        if (bench.Playback->GetMediaDuration() - bench.Playback->GetMediaPosition() < second / 2)
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the next one's thread isn't waited for
        ear.Play(std::min(seconds, 0.05));
    }
}

// A period is a hundred samples long.
QString EvenTone(int rate) { return QStringLiteral("-f lavfi -i 'aevalsrc=0.3*sin(2*PI*n/100):s=%1:d=2' ").arg(rate); }

// Hundredths of a second with sound, and silent ones between them.
std::pair<int, int> SoundAndSilence(const Listening::THeard& heard)
{
    int sound = 0, silence = 0, quiet = 0;
    const auto length = size_t(heard.Rate / 100);
    for (size_t at = 0; at + length <= heard.Left.size(); at += length) {
        if (std::ranges::max(std::span(heard.Left).subspan(at, length)) < 0.2f) {
            quiet++;
            continue;
        }
        silence += sound > 0 ? quiet : 0;
        quiet = 0;
        sound++;
    }
    return { sound, silence };
}

} // namespace

TEST(Sound, TheSongsOfAnAlbumFollowEachOtherSampleBySample)
{
    QProcess server;
    server.start("python3", { "-um", "http.server", "0", "--bind", "127.0.0.1", "--directory", Folder() });
    ASSERT_TRUE(server.waitForReadyRead(20000));
    const QString host = QString(server.readLine()).section('(', 1).section("/)", 0, 0);
    Shell("cd '" + Folder() + "' && ffmpeg -v error -y " + EvenTone(44100) + "-ac 2 -f s16le halves.bin");
    const QString disc = Text("halves.cue",
        "FILE \"halves.bin\" BINARY\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 01 00:00:68\n");
    const struct {
        QString Type;
        int Rate;
        double MostApart;    // of samples a period apart; one sample too many makes 0.019, encoders change the cut ends
        QString Range = {};  // with which a CUE sheet lists them
        QString Listed = {}; // under another name
        double Skipped = 0;  // seconds of the first one, as of a sheet's last track
        int Equalizer = -1;  // its mode; none: off
        int Speakers = 0;
        int Resampled = 0;
    } kinds[] = { { "wav", 44100, 0.002 }, { "wav", 44100, 0.002, {}, {}, 0, 0 }, { "wav", 44100, 0.002, {}, {}, 0, 1 },
        { "wav", 44100, 0.002, {}, {}, 0, 2 }, { "wav", 44100, 0.002, {}, {}, 0, -1, 20 }, // headphones
        { "wav", 44100, 0.07, {}, {}, 0, 2, 0, 4 }, // at 22050 Hz, where half a frame is lost
        { "flac", 44100, 0.002 }, { "flac", 44100, 0.002, "<0,0>" }, { "flac", 44100, 0.002, "<0.25,0>", {}, 0.25 },
        { "opus", 48000, 0.03 }, { "mp3", 44100, 0.05 }, { "flac", 44100, 0.002, {}, host + "/halves/%1.flac" },
        { "flac", 44100, 0.002, {}, host + "/halves/%1%2Eflac" }, // not every server names the type
        { "flac", 44100, 0.002, {}, "zip://" + Folder() + "/halves.zip,%1" },
        { "wav", 44100, 0.002, {}, disc + "/Track0%1.cda" } };
    for (const auto& [type, rate, mostApart, range, listed, skipped, equalizer, speakers, resampled] : kinds) {
        SCOPED_TRACE((type + range + listed + QStringLiteral(" %1 %2 %3").arg(equalizer).arg(speakers).arg(resampled))
                         .toStdString());
        QStringList halves { Media("halves/1." + type, EvenTone(rate) + "-af atrim=end_sample=40011"),
            Media("halves/2." + type, EvenTone(rate) + "-af atrim=start_sample=40011,asetpts=PTS-STARTPTS") };
        if (listed.startsWith("zip"))
            Shell("cd '" + Folder() + "' && zip -0 halves.zip halves/1.wav halves/1.flac halves/2.flac");
        if (!listed.isEmpty())
            halves = { listed.arg(1), listed.arg(2) };
        Bench bench([](TSettingsKey area) { // nothing was left half heard
            area.WriteBool("SaveFilePosition", true);
            area.WriteBool("SaveFilePositionWithAudio", true);
        });
        UseTransform(bench);
        Listening ear(bench);
        auto& sound = bench.Player.Options<TAudioOptions>();
        sound.AudioUseAutoGain_2.Set(false);
        sound.UseEqulizer.Set(equalizer >= 0);
        sound.EqulizerMode.Set(equalizer);
        sound.AFOutputMode.Set(speakers);
        sound.AFResampleRate.Set(resampled);
        ApplyEqualizerBands({ 60, 60, 60 }); // up to 310 Hz
        bench.List.SetEntries({ { range + halves[0] }, { (skipped > 0 ? QString() : range) + halves[1] } });
        bench.Opening->PlayEntry(range + halves[0]);
        ASSERT_TRUE(bench.Plays(halves[0]));
        PlayAlbum(bench, ear, 2.3);
        EXPECT_EQ(bench.Opened, QStringList({ halves[0].section('/', -1), halves[1].section('/', -1) }));

        const auto [heardRate, channels, heard] = ear.Heard();
        const auto isLoud = [](float sample) { return std::abs(sample) > 0.05; };
        const auto first = std::ranges::find_if(heard, isLoud);
        const auto last = std::find_if(heard.rbegin(), heard.rend(), isLoud).base();
        EXPECT_NEAR(double(last - first), (2 - skipped) * heardRate, 0.01 * heardRate);
        double apart = 0;
        for (auto i = first + heardRate / 10; i < last - heardRate / 10; i++)
            apart = std::max(apart, double(std::abs(*i - *(i - 100 * heardRate / rate))));
        EXPECT_LT(apart, mostApart);
    }
    ApplyEqualizerBands({});
    server.kill();
    server.waitForFinished();
}

TEST(Sound, SongsOfOtherFormatsFollowAtOnce)
{
    QStringList songs;
    for (const char* format : { "44100 -ac 2 1.wav", "48000 2.flac", "32000 -ac 2 -c:a pcm_s24le 3.wav" }) {
        const QString name = QString(format).section(' ', -1);
        songs += Media("formats/" + name,
            "-f lavfi -i 'aevalsrc=0.3*sin(2*PI*441*t):s=44100:d=1' -ar " + QString(format).chopped(name.size()));
    }
    for (const auto& [pauses, rate] : { std::pair(false, 1000), std::pair(true, 1000), std::pair(false, 1500) }) {
        SCOPED_TRACE(rate);
        Bench bench;
        UseTransform(bench);
        bench.Playback->Options.AudioPitch.Set(rate);
        bench.Playback->ApplyRate();
        Listening ear(bench);
        bench.List.AddFiles(songs, true);
        bench.Opening->PlayEntry(songs[0]);
        ASSERT_TRUE(bench.Plays(songs[0]));
        while (bench.Playback->GetMediaPosition() < second * 85 / 100)
            PlayAlbum(bench, ear, 0.02);
        if (pauses) {
            bench.Playback->PausePlayback();
            PlayAlbum(bench, ear, 0.5);
            bench.Playback->ResumePlayback();
        }
        PlayAlbum(bench, ear, 2.5);
        const auto [sound, silence] = SoundAndSilence(ear.Heard());
        EXPECT_NEAR(sound, 300'000 / rate, 5); // the change of speed takes a little from each end
        EXPECT_NEAR(silence, pauses ? 60 : 0, 8);
    }
}

TEST(Sound, ARepeatedSongGoesRoundSampleBySample)
{
    const QString song = Media("round.wav", EvenTone(44100) + "-t 1");
    const struct {
        QString Entry;
        TPlayback::TDirPlayMode Mode;
        qsizetype Opened; // a list of one song opens it each time
        bool UseEqualizer = false;
    } cases[] = { { song, TPlayback::RepeatItem, 1 }, { song, TPlayback::RepeatItem, 1, true },
        { song, TPlayback::PlayDown, 4 }, { song, TPlayback::PlayRandom, 4 },
        { "<0,0>" + song, TPlayback::PlayDown, 4 } };
    for (const auto& [entry, mode, opened, useEqualizer] : cases) {
        SCOPED_TRACE(entry.toStdString() + " " + std::to_string(mode));
        Bench bench;
        UseTransform(bench);
        Listening ear(bench);
        bench.Player.Options<TAudioOptions>().AudioUseAutoGain_2.Set(false);
        bench.Player.Options<TAudioOptions>().UseEqulizer.Set(useEqualizer);
        ApplyEqualizerBands({ 60, 60, 60 });
        bench.List.SetEntries({ { entry } });
        bench.Opening->PlayEntry(entry);
        ASSERT_TRUE(bench.Plays(song));
        bench.Playback->SetDirPlayMode(mode);
        bench.Playback->SetAlbumPlayMode(TPlayback::RepeatAlbum);
        PlayAlbum(bench, ear, 3.5);
        EXPECT_EQ(bench.Opened.size(), opened);
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 0.4, 0.1);
        const auto heard = ear.Heard().Left;
        double apart = 0;
        for (size_t i = 44100 / 4; i < heard.size(); i++)
            apart = std::max(apart, double(std::abs(heard[i] - heard[i - 100])));
        EXPECT_LT(apart, 0.002);
    }
    ApplyEqualizerBands({});
}

// It is three times as loud there.
TEST(Sound, BehindAPartNothingIsHeardUnlessItGoesOn)
{
    const QString file =
        Media("part.wav", "-f lavfi -i 'aevalsrc=(0.3+0.6*gte(t\\,1.5))*sin(2*PI*441*t):s=44100:d=6' -ac 2");
    const struct {
        QStringList Songs;
        TPlayback::TDirPlayMode Mode;
        int Passes; // of what lies between two points; 0: none are set
        bool GoesOn;
    } cases[] = { { { "<0.5,1.5>" + file }, TPlayback::RepeatItem, 0, false },
        { { "<0.5,1.5>" + file, "<1.5,0>" + file }, TPlayback::PlayDown, 0, true },
        { { file }, TPlayback::PlayDown, 100, false }, { { file }, TPlayback::PlayDown, 2, true } };
    for (const auto& [songs, mode, passes, goesOn] : cases) {
        SCOPED_TRACE(songs[0].toStdString() + " " + std::to_string(passes));
        Bench bench;
        Listening ear(bench);
        TPlayback& playback = *bench.Playback;
        bench.List.AddFiles(songs, true);
        bench.Opening->PlayEntry(songs[0]);
        ASSERT_TRUE(bench.Plays(file));
        playback.SetDirPlayMode(mode);
        if (passes > 0) {
            playback.ABRepeatCommand(TPlayback::SetRepeatStart, second / 2);
            playback.ABRepeatCommand(TPlayback::SetRepeatEnd, 3 * second / 2);
            playback.RepeatCount = passes;
            playback.ABRepeatCommand(TPlayback::ToggleRepeat);
        }
        for (int beat = 0; beat < 40; beat++) {
            ear.Play(0.1);
            playback.CheckPosition();
            playback.CheckSkippedEnd();
        }
        const auto heard = ear.Heard().Left;
        const auto behind = std::ranges::find_if(heard, [](float sample) { return std::abs(sample) > 0.4; });
        ASSERT_EQ(behind != heard.end(), goesOn);
        if (goesOn) {
            EXPECT_GT(std::ranges::max(std::span(behind - 441, behind)), 0.15); // there is no hole before it
        }
    }
}

TEST(Sound, WithASecondDeviceSongsFollowAtOnceToo)
{
    const QString song = Media("round.wav", EvenTone(44100) + "-t 1"), other = "file:" + Folder() + "/other.wav";
    const auto closes = qScopeGuard([&] { CloseSoundDevice(other); });
    Bench bench;
    Listening ear(bench);
    auto& devices = bench.Player.Options<TSoundDeviceOptions>();
    devices.SoundDeviceIds.Set(devices.SoundDeviceIds + "\n2\t" + other);
    devices.AltAudioOutDevice.Set(2);
    bench.List.SetEntries({ { song } });
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    bench.Playback->SetAlbumPlayMode(TPlayback::RepeatAlbum);
    PlayAlbum(bench, ear, 3.5);
    const auto [sound, silence] = SoundAndSilence(ear.Heard());
    EXPECT_NEAR(sound, 340, 10);
    EXPECT_EQ(silence, 0);
}

TEST(Sound, IsHeardWhileASecondDeviceComesAndGoes)
{
    const QString song = Media("turns.wav", Tone(400, 48000)), other = "file:" + Folder() + "/turns-other.wav";
    const auto closes = qScopeGuard([&] { CloseSoundDevice(other); });
    Bench bench;
    UseTransform(bench);
    Listening ear(bench);
    auto& devices = bench.Player.Options<TSoundDeviceOptions>();
    devices.SoundDeviceIds.Set(devices.SoundDeviceIds + "\n2\t" + other);
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    for (const int chosen : { 2, 2, 0, 2, 0 }) { // the same again: something else was chosen
        SCOPED_TRACE(chosen);
        devices.AltAudioOutDevice.Set(chosen);
        bench.Renderers->SetUpAgain();
        ExpectTrack(bench, ear, 400);
        const auto renderers = ListFiltersByInterface<SoundRenderer>(*bench.Playback->Graph());
        EXPECT_EQ(std::ranges::count_if(renderers, [](const auto& each) { return GetUpstreamFilter(*each); }),
            chosen ? 2 : 1);
    }
}

TEST(Sound, WhatComesBetweenTwoSongsDropsTheSecond)
{
    const QString songs = "abc";
    QStringList names;
    for (int i = 0; i < songs.size(); i++)
        names += Media(QString("album/%1.flac").arg(songs[i]),
            QString("-f lavfi -i 'aevalsrc=0.3*sin(2*PI*n/%1):s=44100:d=1' -ac %2").arg(100 >> i).arg(1 + i % 2));
    const auto choose = [&](Bench& bench, int song) {
        bench.Opening->PlayEntry(names[song]);
        EXPECT_TRUE(bench.Plays(names[song])); // the first is heard until then
    };
    const struct {
        const char* What;
        std::function<void(Bench&, Listening&)> Do; // a fifth of a second before the end of the first
        const char* Heard;                          // tenths of seconds of each song; the fades take a little
    } cases[] = {
        { "nothing", [](Bench&, Listening&) {}, "a10 b10 c10" },
        { "another song is chosen", [&](Bench& bench, Listening&) { choose(bench, 2); }, "a8 c10" },
        { "the next one is chosen", [&](Bench& bench, Listening&) { choose(bench, 1); }, "a8 b10 c10" },
        { "the list is edited", [](Bench& bench, Listening&) { bench.List.RemoveEntry(1); }, "a10 c10" },
        { "a song is queued", [](Bench& bench, Listening&) { bench.List.QueueEntry(2); }, "a10 b10 c18" }, // c b c
        { "a seek back", [](Bench& bench, Listening&) { bench.Playback->SeekTo(second / 2); }, "a13 b10 c10" },
        { "a pause",
            [](Bench& bench, Listening& ear) {
                bench.Playback->PausePlayback();
                PlayAlbum(bench, ear, 0.5);
                bench.Playback->ResumePlayback();
            },
            "a10 b10 c10" },
        { "only one is to be heard",
            [](Bench& bench, Listening&) { bench.Playback->SetDirPlayMode(TPlayback::ExitAfterItem); }, "a10" },
        { "an effect is switched on",
            [](Bench& bench, Listening&) { bench.Player.Options<TAudioOptions>().AudioSwapRL.Set(true); },
            "a10 b10 c10" },
    };
    for (const auto& [what, act, expected] : cases) {
        SCOPED_TRACE(what);
        Bench bench;
        UseTransform(bench);
        Listening ear(bench);
        bench.Player.Options<TAudioOptions>().AudioUseAutoGain_2.Set(false);
        bench.List.AddFiles(names, true);
        bench.Opening->PlayEntry(names[0]);
        ASSERT_TRUE(bench.Plays(names[0]));
        while (bench.Playback->GetMediaPosition() < second * 8 / 10)
            PlayAlbum(bench, ear, 0.02);
        act(bench, ear);
        PlayAlbum(bench, ear, 3);

        const auto heard = ear.Heard().Left;
        constexpr size_t block = 441;
        std::map<QChar, int> blocks;
        for (size_t at = 0; at + block < heard.size(); at += block) {
            int crossings = 0;
            for (size_t i = at; i < at + block; i++)
                crossings += (heard[i] < 0) != (heard[i + 1] < 0);
            if (crossings >= 6)
                blocks[songs[crossings < 13 ? 0 : crossings < 26 ? 1 : 2]]++;
        }
        QStringList all;
        for (const auto& [song, count] : blocks) {
            if (count > 3)
                all += song + QString::number((count + 4) / 10);
        }
        EXPECT_EQ(all.join(' ').toStdString(), expected);
    }
}
