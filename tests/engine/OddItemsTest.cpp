// Items that are joined, cut, without a length or not there, and lists that hold such.
#include "Bench.h"

#include "engine/KeyFrames.h"
#include "engine/OpenJob.h"
#include "engine/OpenQueue.h"
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "platform/graph/TransformFilter.h"
#include "platform/text/Files.h"

#include <QDir>
#include <QProcess>
#include <QtEndian>

#include <future>

#include <fcntl.h>
#include <unistd.h>

extern "C" {
#include <libavutil/crc.h>
}

namespace {

double Seconds(Time time) { return double(time) / second; }

struct TEnds : TPlayerListener {
    explicit TEnds(Bench& bench)
        : TPlayerListener(bench.Player.Listeners)
        , bench(bench)
    {
    }
    void Seeks(Time) override { SeekCount++; }
    void ItemEnded() override { At.push_back(bench.Playback->GetMediaPosition()); }

    Bench& bench;
    std::vector<Time> At;
    int SeekCount = 0;
};

// As if its disk were pulled out. The system may go on listing its files.
void PullOut(const QString& name)
{
    const int folder = open("/", O_RDONLY | O_DIRECTORY);
    for (const QString& number : QDir("/proc/self/fd").entryList(QDir::Files | QDir::System)) {
        if (QFile::symLinkTarget("/proc/self/fd/" + number) == name)
            dup2(folder, number.toInt());
    }
    close(folder);
}

} // namespace

TEST(OddItems, BothHalvesOfAJoinedFilePlayAndCanBeSought)
{
    const QuickClock clock(4);
    const QString half = Film("half.ts", 6), joined = Folder() + "/joined.ts";
    Shell("cat " + half + " " + half + " > " + joined);
    Bench bench;
    TEnds ends(bench);
    bench.Opening->PlayEntry(joined);
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; }));
    EXPECT_NEAR(Seconds(ends.At.at(0)), 12, 0.3);

    bench.Playback->SeekTo(10 * second, { true, false });
    bench.Playback->ResumePlayback();
    ASSERT_TRUE(bench.Until([&] { return ends.At.size() == 2; }));
    EXPECT_NEAR(Seconds(ends.At[1]), 12, 0.3);
}

// https://www.rfc-editor.org/rfc/rfc3533 section 6
TEST(OddItems, EmptyPacketsInOggPagesMakeNoSongLonger)
{
    constexpr int granuleAt = 6, checksumAt = 22, countAt = 26, tableAt = 27;
    QByteArray padded;
    for (QByteArray rest = Shell("cat " + Song("plain.ogg", 6)); !rest.isEmpty();) {
        const int count = uint8_t(rest[countAt]);
        int length = tableAt + count;
        for (int i = 0; i < count; i++)
            length += uint8_t(rest[tableAt + i]);
        QByteArray page = rest.first(length);
        rest.remove(0, length);
        if (qFromLittleEndian<int64_t>(page.constData() + granuleAt) > 0) {
            page.insert(tableAt + 1, 255 - count, 0);
            page[countAt] = char(255);
        }
        qToBigEndian<uint32_t>(0, page.data() + checksumAt);
        const auto* bytes = reinterpret_cast<const uint8_t*>(page.constData());
        qToBigEndian(av_crc(av_crc_get_table(AV_CRC_32_IEEE), 0, bytes, size_t(page.size())), page.data() + checksumAt);
        padded += page;
    }
    const QuickClock clock(4);
    Bench bench;
    TEnds ends(bench);
    bench.Opening->PlayEntry(Text("padded.ogg", padded));
    ASSERT_TRUE(bench.Until([&] { return !ends.At.empty(); }));
    EXPECT_NEAR(Seconds(ends.At[0]), 6, 0.5);
}

TEST(OddItems, OneWithoutALengthEndsAsOthersDo)
{
    const QuickClock clock(4);
    const QString raw = Media("raw.h264", "-f lavfi -i testsrc=s=160x120:r=25:d=1"), song = Song("after.mp3", 60);
    Bench bench;
    bench.List.AddEntries({ { raw }, { song } });
    bench.Opening->PlayEntry(raw);
    EXPECT_TRUE(bench.Plays(song));
}

TEST(OddItems, AFlashMovieHasItsLengthAndCanBeSought)
{
    Bench bench;
    const QString movie =
        Media("movie.swf", "-f lavfi -i 'color=red:r=10:d=30[a];color=blue:r=10:d=30[b];[a][b]concat' -c:v flv");
    bench.Opening->PlayEntry(movie);
    ASSERT_TRUE(bench.Plays(movie));
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 60 * second);
    bench.Playback->PausePlayback();
    for (const auto& [to, isBlue] : { std::pair(40, true), std::pair(20, false) }) {
        bench.Playback->SeekTo(to * second);
        EXPECT_TRUE(bench.Until(
            [&] { return (bench.Renderers->PictureScreen->Grab().pixelColor(320, 180).blue() > 200) == isBlue; }));
    }
}

TEST(OddItems, AFlashMovieKeepsTheLengthThatItStates)
{
    const QuickClock clock(4);
    const QString plain = Media("plain.swf", "-f lavfi -i testsrc=r=10:d=30 -c:v flv");
    const QByteArray bytes = ReadFile(plain).value_or("");
    const QString deflated = Text("deflated.swf", "CWS" + bytes.mid(3, 5) + qCompress(bytes.mid(8)).mid(4));
    for (const QString& movie : { plain, deflated }) {
        Bench bench;
        bench.Opening->PlayEntry(movie);
        ASSERT_TRUE(bench.Plays(movie) && bench.IsAtLeast(4 * second));
        EXPECT_EQ(bench.Playback->GetMediaDuration(), 30 * second) << movie.toStdString();
    }
}

TEST(OddItems, WhatHoldsNothingToPlaySaysSo)
{
    const QString cut = Folder() + "/cut.wav";
    Shell("head -c 78 " + Song("whole.wav", 1) + " > " + cut);
    for (const QString& name : { Text("words.avi", QByteArray("These are only words.\n").repeated(200)),
             Text("verses.avi", "1\n00:00:01,000 --> 00:00:02,000\nwords\n\n"), cut }) {
        Bench bench;
        bench.Opening->PlayEntry(name);
        EXPECT_TRUE(bench.Until([&] { return bench.Problems.size() + bench.Reports.size() == 1; }))
            << name.toStdString();
        EXPECT_TRUE(bench.Player.Now.FileName.isEmpty()) << name.toStdString();
    }
}

TEST(OddItems, AFilmOfWhichNoPictureCanBeDecodedSaysSoOnce)
{
    const QuickClock clock(4);
    const QString good = Film("pictures.mkv", 12);
    const QString bad = Media("no-pictures.mkv", "-i '" + good + "' -c copy -bsf:v noise=amount=2");
    Bench bench;
    for (const QString& film : { bad, good }) {
        bench.Opening->PlayEntry(film);
        EXPECT_TRUE(bench.Plays(film) && bench.IsAtLeast(6 * second));
        EXPECT_EQ(bench.Messages.count(cannotDecode.Text()), 1);
    }
}

TEST(OddItems, AFilmWhoseDiskIsPulledOutHasNotEnded)
{
    const QuickClock clock(4);
    const QString pictures = "-f lavfi -i testsrc2=s=640x480:r=25:d=30 -c:v mjpeg -q:v 2";
    const std::pair<const char*, QString> cases[] = { // the player's own splitter, the machine's, and a decoding source
        { "pulled.mkv", pictures }, { "pulled.avi", pictures }, { "pulled.mp3", "-f lavfi -i sine=d=120 -b:a 320k" }
    };
    for (const auto& [name, how] : cases) {
        const QString film = Media(name, how);
        Bench bench;
        const TEnds ends(bench);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film) && bench.IsAtLeast(second));
        PullOut(film);
        ASSERT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty() || !ends.At.empty(); })) << name;
        EXPECT_TRUE(ends.At.empty() && bench.Problems.value(0).startsWith(film)) << name;
    }
}

TEST(OddItems, AnErrorBelowTheSplitterEndsTheItem)
{
    struct TFailing : TransformFilter {
        bool AcceptsInput(const MediaType&) const override { return true; }
        std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
        Result Receive(SampleRef) override { return E_FAIL; }
    };
    Bench bench;
    bench.Renderers->MakeAudioTransform = [](const TFilterContext&) { return std::make_shared<TFailing>(); };
    bench.Opening->PlayEntry(Song("after.mp3", 60));
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 1; }));
    EXPECT_TRUE(bench.Player.Now.FileName.isEmpty());
}

TEST(OddItems, KeyFramesOfTheStartAreNotThoseOfTheWhole)
{
    // It states its length: in a file that doesn't, a seek goes no further than what has been read.
    const QString film = Media("seventy.mkv", "-f lavfi -i testsrc=s=64x48:r=5:d=70 -c:v mjpeg");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PausePlayback();
    bench.Playback->SetKeyFrames({ 0, second / 5, second * 2 / 5, second * 3 / 5, second * 4 / 5 });
    bench.Playback->SeekTo(56 * second, { true, true });
    ASSERT_TRUE(bench.Playback->Graph()->Settle());
    EXPECT_NEAR(Seconds(bench.Playback->Graph()->Position()), 56, 0.3);
}

TEST(OddItems, NobodyLooksForKeyFramesInAPipe)
{
    const QString pipe = Folder() + "/unread.mkv";
    Shell("mkfifo " + pipe);
    auto reading = std::async(std::launch::async, [&] { return ReadKeyFrames(pipe, {}); });
    const bool waits = reading.wait_for(std::chrono::seconds(5)) == std::future_status::timeout;
    if (waits)
        Shell(": > " + pipe);
    EXPECT_FALSE(waits);
}

// Its writer has gone by the time the graph is built: whoever opens it again waits for ever.
TEST(OddItems, APipeIsOpenedOnce)
{
    const QuickClock clock(4);
    const QString pipe = Folder() + "/written.mkv", song = Song("small.mka", 1);
    Shell("mkfifo " + pipe);
    QProcess writer;
    writer.start("cp", { song, pipe });
    Bench bench;
    TEnds ends(bench);
    bench.Opening->PlayEntry(pipe);
    EXPECT_TRUE(bench.Until([&] { return ends.At.size() == 1; }));
}

TEST(OddItems, AfterTheEndASeekShowsItsPicture)
{
    const QuickClock clock(4);
    Bench bench;
    bench.Opening->PlayEntry(Film("short.mkv", 2));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; }));
    ASSERT_TRUE(bench.Playback->Graph()->Settle());
    Screen& screen = *bench.Renderers->PictureScreen;
    const auto before = screen.GetStats().shown;
    bench.Playback->StepFrames(-1);
    EXPECT_TRUE(bench.Until([&] { return screen.GetStats().shown > before; }));
}

TEST(OddItems, TheListGoesOnAfterARepeatThatEndsWithTheFile)
{
    const QuickClock clock(4);
    const QString film = Film("short.mkv", 2), song = Song("after.mp3", 60);
    Bench bench;
    bench.List.AddEntries({ { film }, { song } });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatEnd, bench.Playback->GetMediaDuration());
    bench.Playback->RepeatCount = 2;
    bench.Playback->ABRepeatCommand(TPlayback::ToggleRepeat);
    EXPECT_TRUE(bench.Plays(song));
}

TEST(OddItems, ATrackFollowsAnotherWithoutASeekAndIsRememberedByItsFile)
{
    const QuickClock clock(4);
    const QString album = Song("Album.wav", 60);
    Bench bench;
    TEnds ends(bench);
    bench.Opening->OpenFileList({ Text("album.cue",
        "FILE album.WAV WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nTITLE Two\nINDEX 01 00:03:30\n") });
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.Title.endsWith(u"Two"); }));
    EXPECT_EQ(ends.SeekCount, 0);
    EXPECT_EQ(bench.Opened.size(), 1);
    bench.Opening->EnterIdleState();
    EXPECT_GE(bench.Settings.OpenIdentity().ReadInteger("LastPosition"), 340);
}

TEST(OddLists, NextGetsPastBrokenAndMissingEntriesAndPlayStartsWhatWasStopped)
{
    const QString first = Song("1.mp3", 60), last = Song("Music/s4.mp3", 60);
    Bench bench;
    bench.List.AddEntries({ { first }, { Folder() + "/gone.mp3" }, { Text("broken.mp3", QByteArray(999, 0)) },
        { Folder() + "/music/S4.MP3" } });
    const auto next = [&] { bench.Playback->ExecutePlayControl(TPlayback::NextControl); };
    bench.Opening->PlayEntry(first);
    ASSERT_TRUE(bench.Plays(first));
    next();
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 1; }));
    EXPECT_TRUE(bench.Player.Now.IsRunning && bench.Player.Now.FileName == first); // a missing file closes nothing
    next();
    ASSERT_TRUE(bench.Until([&] { return bench.Reports.size() == 1; }));
    next();
    ASSERT_TRUE(bench.Plays(last));

    bench.Opening->OpenList({ .Names = { first, last }, .FirstToPlay = last });
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 3; }));
    bench.Playback->ExecutePlayControl(TPlayback::StopControl);
    bench.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
    EXPECT_TRUE(bench.Plays(last));
}

TEST(OddLists, ShuffledMusicStartsAnywhere)
{
    QByteArray names;
    for (int i = 0; i < 100; i++)
        names += "gone" + QByteArray::number(i) + ".mp3\n";
    const QString list = Text("many.m3u", names);
    Bench bench;
    bench.Playback->Options.AudioPlayNextMode.Set(TPlayback::PlayRandom); // and films in their order
    for (int round = 1; round <= 6; round++) {
        bench.Opening->OpenFileList({ list });
        ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == round; }));
    }
    EXPECT_LT(bench.Problems.count(bench.Problems.first()), 6);
}

TEST(OddLists, SongsInAnArchiveAreShuffledAsMusic)
{
    TPlayListSettings lists;
    lists.IsShuffled = [](const QString& first) { return first.endsWith(".mp3"); };
    const std::vector<TPlayListEntry> songs(1000, { "zip:///album.zip,0", "song.mp3" });
    EXPECT_GT(FirstToPlay(songs, lists) + FirstToPlay(songs, lists) + FirstToPlay(songs, lists), 0u);
}

TEST(OddLists, TheTitleKnowsWhereTheSongStandsNow)
{
    const QString first = Song("1.mp3", 60), last = Song("last.mp3", 60);
    Bench bench;
    bench.Opening->PlayEntry(first);
    ASSERT_TRUE(bench.Plays(first));
    EXPECT_EQ(bench.Title, "1.mp3");
    bench.List.AddEntries({ { last }, { first } });
    EXPECT_EQ(bench.Title, "[2/2] 1.mp3");
    bench.List.MoveEntry(0, 1);
    EXPECT_EQ(bench.Title, "[1/2] 1.mp3");
    bench.Opening->FileWasRenamed(first, Folder() + "/one.mp3");
    EXPECT_EQ(bench.Title, "[1/2] one.mp3");
    bench.List.RemoveEntry(1);
    EXPECT_EQ(bench.Title, "one.mp3");
    EXPECT_EQ(bench.Player.Now.Title, bench.Title);
}

TEST(OddLists, ASongWithACoverIsMusicAndHasItsTitle)
{
    const QString cover = Media("cover.jpg", "-f lavfi -i color=red:s=64x64 -frames:v 1");
    const QString song = Media("cover.mka",
        "-f lavfi -i sine=d=2 -c:a flac -metadata title=Morning -metadata artist=Trio -metadata:s:t "
        "mimetype=image/jpeg -attach "
            + cover);
    Bench bench;
    bench.Opening->OpenFileList({ song });
    ASSERT_TRUE(bench.Plays(song));
    EXPECT_TRUE(bench.Player.Now.HasPicture);
    EXPECT_EQ(bench.Player.Now.Title, "Trio - Morning");
    bench.Playback->SetDirPlayMode(TPlayback::PlayRandom);
    EXPECT_EQ(bench.Playback->Options.AudioPlayNextMode, TPlayback::PlayRandom);
    EXPECT_NE(bench.Playback->Options.VideoPlayNextMode, TPlayback::PlayRandom);
}

TEST(OddLists, AddedNamesBringCompanionsAndNoSubtitles)
{
    const QString first = Song("show/Show 01.mp3", 1), other = Song("show/Show 02.mp3", 1);
    Bench bench;
    bench.Opening->Options.OpenWithFileMode.Set(TOpeningOptions::WholeFolder);
    TOpenQueue queue(bench.Player);
    queue.Add({ first, Text("show/Show 01.srt", "1") });
    queue.Add({ "http://host/a", "http://host/b" });
    ASSERT_TRUE(bench.Until([&] { return bench.List.IndexOfFile("http://host/a") >= 0; }));
    ASSERT_EQ(bench.List.Count(), 4);
    EXPECT_EQ(bench.List.GetEntryFileName(1), other);
}

// Who drops all that a camera's folder holds wants each film once.
TEST(OddLists, TheSmallCopiesAndThumbnailsOfACameraPlayOnlyByThemselves)
{
    const QString film = Song("card/GX010101.wav", 5), copy = Folder() + "/card/GL010101.LRV";
    Shell("cp '" + film + "' '" + copy + "'");
    Bench bench;
    bench.Opening->OpenFileList({ copy, Text("card/GX010101.THM", "x"), film });
    EXPECT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.List.Count(), 1);
    bench.Opening->OpenFileList({ copy });
    EXPECT_TRUE(bench.Plays(copy));
}

TEST(OddLists, WhatADownloaderLaysBesideAFilmIsLeftOut)
{
    const QString film = Song("saved/Talk [id].wav", 5), photo = Text("saved/Z.webp", "x");
    Bench bench;
    bench.Opening->OpenFileList({ Text("saved/Talk [id].description", "x"), Text("saved/Talk [id].info.json", "{}"),
        film, Text("saved/Talk [id].webp", "x"), photo });
    EXPECT_TRUE(bench.Plays(film));
    ASSERT_EQ(bench.List.Count(), 2);
    EXPECT_EQ(bench.List.GetEntryFileName(1), photo);

    const QString other = Song("saved series/Show 1.wav", 90), chosen = Song("saved series/Show 2.wav", 60);
    bench.Opening->OpenFileList({ chosen, Text("saved series/Show 2.info.json", "{}") });
    EXPECT_TRUE(bench.Plays(chosen));
    EXPECT_EQ(bench.List.GetEntryFileName(0), other);
}
