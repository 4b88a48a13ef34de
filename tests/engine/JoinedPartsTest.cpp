#include "engine/JoinedParts.h"
#include "engine/OpenRoutes.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/StreamFacts.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/graph/AttachedFonts.h"
#include "subtitles/SubtitleTrack.h"
#include "tests/engine/Bench.h"

namespace {

QByteArray Line(const char* text) { return QByteArray("1\n00:00:01,000 --> 00:00:02,000\n") + text + '\n'; }

// "1000 one, 7000 two"
std::string LinesOf(Bench& bench, int track = -1)
{
    bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
    std::lock_guard hold(SubtitleLock());
    const TSubtitleTrack* document = bench.Subtitles->GetSubtitleTrack(track);
    QStringList lines;
    for (const auto& line :
        document && !document->Classes.empty() ? document->Classes[0].Lines : decltype(document->Classes[0].Lines)()) {
        if (!line.Text.trimmed().isEmpty())
            lines += QString::number((line.Start + 50) / 100 * 100) + ' ' + line.Text.trimmed();
    }
    return lines.join(", ").toStdString();
}

} // namespace

TEST(JoinedParts, AreOneItemWithEachPartsSubtitlesAndSkips)
{
    QStringList parts;
    for (const char* name : { "one", "two", "three" }) {
        parts += Film(QString("joined/movie%1.mp4").arg(parts.size() + 1), 6);
        Text(QString("joined/movie%1.srt").arg(parts.size()), Line(name));
    }
    Bench bench([](TSettingsKey area) {
        area.WriteInteger("SeamlessCondition", 0);
        area.WriteBool("SeamlessReadOneCaption", false);
        area.WriteBool("UseSkipEnd", true);
        area.WriteInteger("SkipEndPos", 5);
    });
    const TJoinedParts joined(bench.Player);
    int questions = 0;
    TJoinedParts::Prompt = [&](auto, auto then) { then(++questions); };
    bench.Opening->OpenFileList(parts);
    ASSERT_TRUE(bench.Plays(parts[0]));
    TJoinedParts::Prompt = {};
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(bench.Player.Now.Parts.size(), 3u);
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 18 * second);
    EXPECT_EQ(bench.List.GetEntryTitle(0), "(+3) movie1.mp4");
    bench.List.RetitleEntry(0, "Holiday");
    EXPECT_EQ(LinesOf(bench), "1000 one, 7000 two, 13000 three");

    Time lastInFirst = 0;
    ASSERT_TRUE(bench.Until([&] {
        if (const Time position = bench.Playback->GetMediaPosition(); position < 6 * second)
            lastInFirst = position;
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return bench.Messages.contains("movie2.mp4");
    }));
    EXPECT_LT(lastInFirst, 4 * second);
    bench.Subtitles->LoadSubtitleFile(Text("joined/other.srt", Line("other")));
    EXPECT_TRUE(bench.Until([&] { return LinesOf(bench) == "7000 other"; })) << "it belongs to the part that plays";

    // At its end the other parts don't play again.
    ASSERT_TRUE(bench.Until([&] {
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return !bench.Player.Now.IsRunning || bench.Playback->GetMediaPosition() < 5 * second;
    }));
    EXPECT_FALSE(bench.Opened.contains("movie2.mp4"));
    bench.Opening->EnterIdleState();
    EXPECT_EQ(bench.List.GetEntryTitle(0), "Holiday");
}

TEST(JoinedParts, EachPartsStartIsSkipped)
{
    const QStringList parts { Film("starts/show1.mp4", 12), Film("starts/show2.mp4", 12) };
    Bench bench([](TSettingsKey area) {
        area.WriteInteger("SeamlessCondition", 1);
        area.WriteInteger("SkipStarModet", TPlaybackOptions::SkipStart);
        area.WriteInteger("SkipStartPos", 5);
    });
    const TJoinedParts joined(bench.Player);
    bench.Opening->OpenFileList(parts);
    ASSERT_TRUE(bench.Plays(parts[0]));
    ASSERT_TRUE(bench.Until([&] {
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return bench.Messages.contains("show2.mp4");
    }));
    EXPECT_GE(bench.Playback->GetMediaPosition(), 17 * second);
}

TEST(JoinedParts, ThatWereAskedForBringTheirOwnStreamsOrPlayInTurn)
{
    const auto part = [](const char* name, const char* codec) {
        return Media(QString(name) + ".mkv",
            "-f lavfi -i testsrc=s=160x120:d=3 -i " + Text(QString(name) + "-lines.srt", Line(name)) + " -c:s ass -c:v "
                + codec);
    };
    const QStringList names { part("alpha", "mpeg4"), part("beta", "mpeg4"), part("gamma", "ffv1") };
    Bench bench;
    bench.List.AddEntry({ names[0] });
    TOpenRequest request;
    request.FileName = names[0];
    request.JoinedParts = names;
    bench.Opening->Open(request);
    ASSERT_TRUE(bench.Plays(names[0]));
    EXPECT_EQ(bench.Player.Now.Parts.size(), 2u);
    EXPECT_EQ(bench.List.Count(), 3);
    EXPECT_TRUE(bench.Until([&] { return LinesOf(bench) == "1000 alpha, 4000 beta"; })) << LinesOf(bench);
    bench.Playback->SeekTo(5 * second, { true, false });
    bench.Opening->EnterIdleState();
    PlayLastFile(bench.Player); // as tomorrow, when they aren't joined
    ASSERT_TRUE(bench.Plays(names[1]));
    EXPECT_GE(bench.Playback->GetMediaPosition(), 2 * second);
    ASSERT_TRUE(bench.Plays(names[2]));
    EXPECT_EQ(bench.Opened, QStringList({ "alpha.mkv", "beta.mkv", "gamma.mkv" }));
}

TEST(OwnSplitter, AMergedFilmOffersAllItHolds)
{
    const QString name = Folder() + "/merged.mkv";
    Shell(QString("mkvmerge -q -o %1 --language 1:eng %2 --language 0:kor --track-name 0:Dub %3 --language 0:eng %4"
                  " --language 0:kor %5 --chapters %6 --attachment-mime-type font/ttf --attach-file %7")
              .arg(name, Film("merged-film.mp4", 12), Song("merged-dub.ac3", 12), Text("merged-a.srt", Line("hello")),
                  Text("merged-b.srt", Line("annyeong")),
                  Text("merged-chapters.txt",
                      "CHAPTER01=00:00:00.000\nCHAPTER01NAME=A|B\nCHAPTER02=00:00:07.500\nCHAPTER02NAME=End\n"),
                  Text("merged-font.ttf", "no real font")));
    Bench bench;
    bench.Opening->PlayEntry(name, 6 * second);
    ASSERT_TRUE(bench.Plays(name));
    FilterGraph& graph = *bench.Playback->Graph();
    ASSERT_TRUE(graph.FindByName("VTL Matroska Reader"));
    const auto& chapters = bench.Player.Now.Chapters;
    ASSERT_EQ(chapters.size(), 2u);
    EXPECT_EQ(chapters[0].name, "A|B");
    EXPECT_EQ(chapters[1].start, 7500 * millisecond);
    EXPECT_EQ(FindFilterByInterface<IAttachedFonts>(graph)->Fonts().at(0).bytes, "no real font");
    // These began before the key frame.
    EXPECT_TRUE(
        bench.Until([&] { return (LinesOf(bench, 0) + LinesOf(bench, 1)).find("hello") != std::string::npos; }));

    bench.Playback->PausePlayback();
    ASSERT_TRUE(graph.Settle());
    const Time position = bench.Playback->GetMediaPosition();
    ASSERT_EQ(bench.Playback->SoundTracks().size(), 2u);
    EXPECT_EQ(bench.Playback->SoundTracks()[1].Name, "Audio/Dub");
    EXPECT_EQ(bench.Playback->SoundTracks()[1].Language, "kor");
    bench.Playback->PlaySoundTrack(1);
    EXPECT_TRUE(bench.Until([&] {
        TNowPlaying facts;
        ReadStreamFacts(graph, facts);
        return facts.Sound.Type == "ac3";
    }));
    EXPECT_TRUE(bench.Playback->SoundTracks()[1].IsChosen);
    EXPECT_EQ(bench.Playback->GetMediaPosition(), position);
}

TEST(OwnSplitter, ATrackWhoseDecoderDoesNotOpenIsReportedAndTheOldOneGoesOn)
{
    QByteArray bytes = *ReadFile(Media("sound-tracks.mkv",
        "-f lavfi -i testsrc=s=160x120:d=12 -f lavfi -i sine=d=12 -map 0 -map 1 -map 1 -c:v mpeg4 -c:a:0 ac3"
        " -c:a:1 libvorbis"));
    const QString name = Text("damaged-track.mkv", bytes.replace("BCV", "???")); // the mark of each code book
    Bench bench;
    bench.Opening->PlayEntry(name, 0);
    ASSERT_TRUE(bench.Plays(name));
    ASSERT_EQ(bench.Playback->SoundTracks().size(), 2u);
    bench.Messages.clear();
    bench.Playback->PlaySoundTrack(1);
    ASSERT_TRUE(bench.Until([&] { return !bench.Messages.isEmpty(); }));
    EXPECT_TRUE(bench.Playback->SoundTracks().at(0).IsChosen);
    EXPECT_TRUE(bench.IsAtLeast(bench.Playback->GetMediaPosition() + 2 * second));
    EXPECT_EQ(bench.Problems, QStringList());
}

TEST(OwnSplitter, AStationsTitleIsShown)
{
    QByteArray bytes = "ICY 200 OK\r\nicy-name:Radio X\r\nStreamTitle='Song';\r\n\r\n";
    for (int i = 0; i < 250; i++) { // frames of 40 ms with silence at 8000 Hz, and without a picture
        bytes += "NSVsNONEPCM " + QByteArray::fromHex("4000 3000 82 0000  000000 8402  10 01 401F");
        bytes += QByteArray(640, 0);
    }
    const QString name = Text("station.nsv", bytes);
    Bench bench;
    bench.Opening->OpenFileList({ name });
    ASSERT_TRUE(bench.Plays(name));
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.Title == "Song(Radio X)"; }));
    EXPECT_EQ(bench.List.GetEntryTitle(0), "Song(Radio X)");
}
