// What other programs, plug-ins, skins' pages and the machine ask of the player.
#include "app/start/Profile.h"
#include "codecs/captions/CaptionChoice.h"
#include "commands/CommandOptions.h"
#include "commands/MessageOptions.h"
#include "commands/QueryCodes.h"
#include "core/EqualizerBands.h"
#include "engine/OpenQueue.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/BuildGraph.h"
#include "engine/discs/DvdOpening.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "menus/OpenLink.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/text/FileName.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/OutsideDoor.h"
#include "plugins/messages/PlugInMessages.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowOptions.h"
#include "tests/app/actions/Actions.h"
#include "tests/disc/Discs.h"

#include <QImage>
#include <QProcess>
#include <QUrl>
#include <QtEndian>

#include <sys/stat.h>

// Drives a started main window and its player the way outsiders do: by numbered requests and named
// commands through the door, plug-in messages and records, links, and the desktop's media controls
// over D-Bus. Many tests enter a film, send a request, then check both the answer and what the
// player's own objects say. Answer returns at once, Tell waits for a callback, and Send hands over
// a record by its address. Work that ends later is polled with Until, so a check without it also
// says that the work was finished when the answer came.
class Outside : public FreshMachine {
protected:
    Outside() { window.Start({}); }

    QByteArray Answer(int number, const QByteArray& text = {}) { return Player.PlugIns->Door->Answer(number, text); }
    // The code and its argument travel as decimal text with a space between. toInt gives 0 for an
    // answer that is no number, so a 0 here can't tell the two apart.
    int Ask(int code, int argument = 0)
    {
        return Answer(TOutsideDoor::Command, QByteArray::number(code) + ' ' + QByteArray::number(argument)).toInt();
    }
    QByteArray Tell(const QByteArray& line) // as a program that waits for the answer
    {
        // An optional tells an empty answer from none at all. If none comes in time the test is
        // marked as failed, but goes on with an empty text.
        std::optional<QByteArray> answer;
        Player.PlugIns->Door->Ask(line, [&](const QByteArray& said) { answer = said; });
        EXPECT_TRUE(Until([&] { return answer.has_value(); })) << line.data();
        return answer.value_or("");
    }
    template <class Record> intptr_t Send(int request, Record* record)
    {
        // The address takes the place of the first argument and the request number comes last, the
        // same order as in VTLSendMessage(VTL_USER, 1, 212). The record stays the caller's, who
        // reads the results out of it afterwards.
        return Player.PlugIns->Messages->Send(VTL_USER, reinterpret_cast<intptr_t>(record), request);
    }

private:
    // The order of these members matters: the window takes the profile and translator, Trial takes
    // the window, and Player refers into Trial. They are built in this order and destroyed in
    // reverse, and the constructor's body starts the window only when all of them exist.
    TFarewell farewell;
    TProfile profile;
    TTranslator translator { Settings };
    TMainForm window { profile, Settings, translator };

protected:
    TTrial Trial { window, {} };
    TPlayer& Player = Trial.Player;
};

TEST_F(Outside, QueriesAndMessages)
{
    EXPECT_EQ(Ask(MediaStateQuery), 0);
    EXPECT_EQ(Ask(GraphStateQuery), 0);
    EXPECT_EQ(Ask(SubtitleClassQuery, -2), 0);
    Trial.Enter(Film);
    EXPECT_EQ(Ask(MediaStateQuery), 4);
    EXPECT_EQ(Ask(GraphStateQuery), 2);
    EXPECT_EQ(Ask(VolumeQuery, 30), 30);
    // 101 is past the range, so it sets nothing and the answer is the 30 that still holds.
    EXPECT_EQ(Ask(VolumeQuery, 101), 30);
    EXPECT_EQ(Ask(SubtitleOffsetQuery, -1500), -1500);

    // Two rates are kept apart: RateQuery with 1 reads the stored one and with 0 the graph's, so
    // the 200 set second leaves the 150 alone. Both count in percent, which makes 200 a rate of 2
    // in the graph.
    Ask(SetStoredRateQuery, 150);
    Ask(SetGraphRateQuery, 200);
    QCoreApplication::processEvents();
    EXPECT_EQ(Ask(RateQuery, 1), 150);
    EXPECT_EQ(Ask(RateQuery, 0), 200);
    EXPECT_TRUE(Until([&] { return Player.Playback->Graph()->Rate() == 2; }));

    // The request that Ask uses with numbers takes a command's name as well.
    Answer(TOutsideDoor::Command, "PlayPlayCmd");
    EXPECT_EQ(Ask(GraphStateQuery), 3);
    // The line end has to go before the text gets into the window's title, where it stands behind
    // the place in the list.
    Answer(1250, "News\r\n");
    EXPECT_EQ(Trial.Window.windowTitle(), "[2/3] News — The Vantorel");
    Answer(2);
    EXPECT_TRUE(Until([&] { return Player.Now.FileName.endsWith("c.mkv"); }));
}

TEST_F(Outside, RequestsAndButtons)
{
    struct TCase {
        int Number;
        QByteArray Text, Answer;
    };
    const auto ask = [&](std::initializer_list<TCase> cases) {
        for (const TCase& each : cases)
            EXPECT_EQ(Answer(each.Number, each.Text), each.Answer) << each.Number << ' ' << each.Text.toStdString();
    };
    // Nothing is open yet, so the states are 0. The order of the 65536 cases counts: the first
    // name gets 70000, the next new one 70001, and the first name in other letters gets its old
    // number again. 20484 is the 0x5004 that plug-ins get for request 0.
    ask({ { 0, "", "20484" }, { 104, "", "0" }, { 105, "0", "0" }, { 126, "0", "44" }, { 126, "2", "2" },
        { 65536, "MyMsg", "70000" }, { 65536, "Other", "70001" }, { 65536, "MYMSG", "70000" }, { 65536, "", "0" },
        { 334, "", "0" }, { 297, "12345", "0" }, { 505, "0", "0" }, // addresses stay inside
        { 99999, "x", "0" } });

    Trial.Enter(Film);
    // These run in order on one player. 128 sets the volume to 50 percent, and the -1 and the word
    // after it must leave that alone, as is checked below. 250 reads what 252 has set. 11000 takes
    // an argument and then a request, so "1 105" must equal request 105 with "1"; that value is
    // asked while the list is being built, before the first case runs.
    ask({ { 104, "", "3" }, { 106, "10500", "0" }, { 124, "", "3" }, { 125, "", "1" }, { 212, "3", "0" },
        { 122, "128", "0" }, { 122, "-1", "0" }, { 122, "loud", "0" }, { 22000, "0x220003 loud", "0" },
        { 250, "", "0" }, { 252, "1", "0" }, { 250, "", "1" }, { 252, "0", "0" }, { 250, "", "0" },
        { 11000, "1 105", Answer(105, "1") } });
    EXPECT_NEAR(Answer(105, "0").toInt(), 10'500, 1000) << "or at the key frame before";
    EXPECT_EQ(Answer(211, "1"), Player.Now.FileName.toUtf8());
    EXPECT_EQ(Player.Playback->Options.VolumeLevel, 50);
    EXPECT_EQ(Player.Playback->GetDirPlayMode(), TPlayback::PlayDown);

    // A reference, so that each check reads the option as the last command left it.
    const auto& onTop = Player.Options<TWindowOptions>().TopMost;
    Answer(1207, "20");
    EXPECT_EQ(onTop, TWindowOptions::Never);
    Answer(40019); // the same row
    EXPECT_EQ(onTop, TWindowOptions::WhilePlaying);

    Answer(40046);
    EXPECT_EQ(Answer(104), "1");
    // The upper half of the word holds 1, which makes it 105582 instead of 40046. It must not
    // count as the command, so the state stays 1.
    EXPECT_EQ(VTLSendMessage(VTL_COMMAND, 40046 | 1 << 16, 0), 0) << "it is no button";
    EXPECT_EQ(Answer(104), "1");
    Answer(40048);
    EXPECT_TRUE(Until([&] { return Player.Now.FileName.endsWith("c.mkv"); }));
}

TEST_F(Outside, AListThatStartsAgainStaysInFullScreen)
{
    Trial.Enter(Film);
    Player.Frame->EnterFullScreen();
    // Without full screen the rest would prove nothing, so the test ends here if it doesn't come.
    ASSERT_TRUE(Until([&] { return Player.Frame->IsFullScreen(); }));
    EXPECT_EQ(Tell("102"), "0");
    EXPECT_TRUE(Player.Now.IsRunning && Player.Frame->IsFullScreen());
}

TEST_F(Outside, AnAnswerComesWhenItIsDone)
{
    QByteArrayList films;
    // Both files exist before the first is added, and their names look like parts of a series, so
    // a player that adds neighbours would be caught. At 25 frames a second, -g 25 puts a key frame
    // at each second, which keeps the later seek close.
    for (const char* name : { "wait/e1.mkv", "wait/e2.mkv" })
        films += NativeName(Media(name, "-f lavfi -i testsrc2=s=160x120:d=60 -g 25"));
    // Empty while nothing runs, so one comparison proves both that a film has started and which
    // one it is.
    const auto playing = [&] { return Player.Now.IsRunning ? NativeName(Player.Now.FileName) : QByteArray(); };
    for (int count = 0; const QByteArray& film : films) {
        EXPECT_EQ(Tell("100 " + film), "0");
        EXPECT_EQ(Player.PlayList->Count(), ++count) << "its series came too";
    }
    // Places in the list count from 0: 1 chooses the second film, and 40045 then plays it.
    Tell("121 1");
    EXPECT_EQ(Tell("40045"), "0");
    EXPECT_EQ(playing(), films[1]);
    EXPECT_EQ(Tell("PlayPrevFileCmd"), "0");
    EXPECT_EQ(playing(), films[0]);
    Tell("106 30000");
    // The answer to the seek may come before the graph has got there, so the graph is let settle
    // before the place is read.
    EXPECT_TRUE(Player.Playback->Graph()->Settle(0));
    EXPECT_NEAR(Tell("105").toInt(), 30'000, 3000);

    const auto fails = [&](const QByteArray& line) { return Tell(line).startsWith("error: "); };
    // A failed opening must leave the running film alone, and a missing folder must leave the list
    // at its two entries.
    EXPECT_TRUE(fails("1300 " + NativeName(Folder()) + "/nothing.mkv"));
    EXPECT_EQ(playing(), films[0]);
    EXPECT_TRUE(fails("103 " + NativeName(Folder()) + "/nothing"));
    EXPECT_EQ(Player.PlayList->Count(), 2);
    EXPECT_TRUE(fails("PlayNonsenseCmd"));
    EXPECT_TRUE(fails("22000 PlayNonsenseCmd"));
    EXPECT_EQ(Tell("99999 x"), "0") << "a number was expected";

    // Opening a pipe for reading blocks until somebody opens it for writing, so this request stays
    // under way for as long as the test needs.
    const QString pipe = Folder() + "/opens.mkv"; // nobody writes into it
    ASSERT_EQ(mkfifo(NativeName(pipe).constData(), 0600), 0);
    QByteArray first;
    Player.PlugIns->Door->Ask("1300 " + NativeName(pipe), [&](const QByteArray& said) { first = said; });
    // 300 ms of silence show that no answer is given before the opening has ended.
    EXPECT_FALSE(Until([&] { return !first.isEmpty(); }, 300));
    EXPECT_EQ(Tell("1300 " + films[1]), "0");
    EXPECT_EQ(playing(), films[1]);
    EXPECT_TRUE(Until([&] { return first.startsWith("error: "); })) << "another has taken its place";
}

TEST_F(Outside, NoQuestionStopsAProgramThatClearsAStoredList)
{
    // A stored album is what would bring up a question when the list is cleared. A question would
    // keep the answer away until Tell gives up.
    Player.Albums->NewAlbum("mine", {});
    Player.PlayList->AddEntry({ "/a.wav" });
    EXPECT_EQ(Tell("PlayListClearAllCmd"), "0");
    EXPECT_EQ(Player.PlayList->Count(), 0);
    EXPECT_TRUE(Tell("PlayPlayCmd").startsWith("error: ")) << "nor a dialog one that plays it then";
}

TEST_F(Outside, PlugInsGetRecordsAndTexts)
{
    Trial.Enter(Film);
    const auto* const title = reinterpret_cast<const char*>(VTLSendMessage(VTL_USER, 1, 212));
    ASSERT_NE(title, nullptr);
    EXPECT_EQ(title, Player.PlayList->GetEntryTitle(1).toUtf8());
    // No entry has this number, so the answer is a null address and not a text.
    EXPECT_EQ(VTLSendMessage(VTL_USER, uintptr_t(-1), 211), 0);

    // The same file twice, whatever the list's own rule is.
    VTLPlayFile song { "/music/a.mp3", nullptr };
    Send(100, &song);
    song.title = "A, B";
    Send(100, &song);
    // The trial's list holds three entries, so the two new ones are 3 and 4. The first had no
    // title and is called by its file; the second keeps its own, comma and all.
    EXPECT_EQ(Player.PlayList->GetEntryTitle(3), "a.mp3");
    EXPECT_EQ(Player.PlayList->GetEntryTitle(4), "A, B");

    char text[VTL_TITLE_SIZE];
    // The callback knows only "mine". So %artist% has no value and the part in brackets falls away
    // with its leading space, while "it" becomes "IT", of length 2.
    VTLTitleFormat format { "$upper(%mine%)[ %artist%]", text, text, 0,
        [](const char* name, void* user) -> const char* {
            return user && std::strcmp(name, "mine") == 0 ? "it" : nullptr;
        } };
    Send(297, &format);
    EXPECT_STREQ(text, "IT");
    EXPECT_EQ(format.length, 2);
    char16_t wide[VTL_TITLE_SIZE];
    // 75'000 ms are one minute and 15 seconds, which the formatted title must end with.
    Player.PlayList->SetEntryLength(4, 75'000);
    VTLFileTitleFormat listed { u"/music/a.mp3", nullptr, nullptr, nullptr, wide, 0 };
    Send(298, &listed);
    EXPECT_TRUE(QString::fromUtf16(wide).endsWith("(1:15)")) << QString::fromUtf16(wide).toStdString();

    auto* const graph = reinterpret_cast<FilterGraph*>(VTLSendMessage(VTL_PLAYER_COMMAND, GraphObjectQuery, 2));
    EXPECT_EQ(graph, Player.Playback->Graph().get());
    // The bands start at index 1, so band i of the player is at i + 1 and ten bands need eleven
    // numbers.
    int32_t equalizer[11] {};
    VTLSendMessage(VTL_PLAYER_COMMAND, GetEqualizerRecord, intptr_t(equalizer));
    EXPECT_EQ(equalizer[1], CurrentEqualizer().Bands[0]);
    const auto hasCaption = [&] { return Player.Subtitles->HasSubtitles(); };
    // With the option unset this caption is dropped, not kept for later: after the option is set,
    // only the two sent then are counted. VTL_NOW takes the film's present place, 20 seconds here,
    // and the "<" must come through as plain text.
    VTLSendMessage(VTL_CAPTION, uintptr_t("1 < 2"), VTL_NOW);
    EXPECT_FALSE(hasCaption()) << "nobody wants to see them";
    Player.Options<TClosedCaptionOptions>().CaptionCCToSub.Set(TClosedCaptionOptions::AsSubtitles);
    VTLSendMessage(VTL_CAPTION, uintptr_t("1 < 2"), VTL_NOW);
    VTLSendMessage(VTL_CAPTION, uintptr_t("later"), 65'000);
    ASSERT_TRUE(hasCaption());
    const auto& lines = Player.Subtitles->GetSubtitleTrack()->Classes[0].Lines;
    ASSERT_EQ(lines.size(), 2);
    EXPECT_EQ(lines[0].Start, 20'000);
    EXPECT_EQ(lines[0].Text, "1 < 2");
    EXPECT_EQ(lines[1].Start, 65'000);

    // What is copied has no addresses: 40 isn't taken for one.
    const auto copy = [](uintptr_t code, std::array<int32_t, 2> values) {
        const VTLCopyData data { code, sizeof values, values.data() };
        return VTLSendMessage(VTL_COPYDATA, 0, intptr_t(&data));
    };
    // A command's pair is code and argument, a request's is argument and number. A volume of 40 is
    // a plain value and is set. The equalizer record and request 297 need an address, so with 40
    // they answer 0.
    EXPECT_EQ(copy(TOutsideDoor::Command, { VolumeQuery, 40 }), 40);
    EXPECT_EQ(copy(TOutsideDoor::Command, { GetEqualizerRecord, 40 }), 0);
    EXPECT_EQ(copy(TOutsideDoor::Request, { 40, 297 }), 0);
    EXPECT_EQ(copy(TOutsideDoor::Request, { 0, 124 }), Player.PlayList->Count());
}

TEST_F(Outside, PlugInsShowTheirOwnGraph)
{
    const auto show = [](VTLGraphPins& pins) {
        // Cut to 32 bits, so that a failure shows as a negative number.
        return int32_t(VTLSendMessage(VTL_PLAYER_COMMAND, RenderPinsQuery, intptr_t(&pins)));
    };
    Trial.Enter(Film);
    ASSERT_NE(Player.Renderers->Transforms().Video, nullptr);
    VTLGraphPins pins {};
    EXPECT_LT(show(pins), 0) << "there is no graph";
    auto graph = std::make_shared<FilterGraph>();
    BuildGraph(*graph, { Media("client.mkv", "-f lavfi -i testsrc2=d=30") }, { .Settings = &Settings });
    const auto renderer = FindVideoRenderer(*graph);
    // The record points to the shared pointer, not to the graph itself, so the player can take a
    // share in the graph.
    pins.graph = &graph;
    // The pin that feeds the renderer has to be found before the renderer is removed, as its
    // connection goes with it. It is put in the eighth place to show that the empty ones before it
    // do no harm.
    pins.pins[7] = InputsOf(*renderer).front()->Peer();
    (void)graph->Remove(renderer);
    pins.asTheyAre = 1;
    EXPECT_EQ(show(pins), 0);
    EXPECT_TRUE(Until([&] { return Player.Now.IsRunning; }));
    EXPECT_EQ(Player.Playback->Graph(), graph);
    // The film had a video transform and the option still says Always, yet pins that are shown as
    // they are get none.
    EXPECT_EQ(Player.Renderers->Transforms().Video, nullptr);
    EXPECT_EQ(Player.Options<TRendererOptions>().VideoTransType, TRendererOptions::Always);
}

// What a watcher has taken, nobody else gets. It may leave while it is asked.
TEST_F(Outside, PlugInsWatch)
{
    // Static, because a lambda that becomes a plain function pointer can't capture anything. It
    // outlives a run of the test, so it is cleared first.
    static std::vector<intptr_t> seen;
    seen.clear();
    const VTLWatcher watcher = [](void* user, uint32_t message, uintptr_t, intptr_t request, intptr_t* answer) {
        // Notes the request number for VTL_USER and the message itself for others. The watcher
        // takes only request 0, by returning 1, and only there does its 7 count.
        seen.push_back(message == VTL_USER ? request : message);
        if (request == 612)
            VTLUnwatchMessages(*static_cast<VTLWatcher*>(user), user);
        *answer = 7;
        return int(request == 0);
    };
    // A lambda can't name itself, so it gets its own address as the user pointer. Leaving needs
    // the same pair of function and pointer that was given on entering.
    VTLWatcher self = watcher;
    VTLWatchMessages(watcher, &self);
    EXPECT_EQ(VTLSendMessage(VTL_USER, 0, 0), 7);
    EXPECT_EQ(Answer(0), "7") << "for other programs too";
    Trial.Enter(Film);
    Player.Commands->Run(u"WinampMediaLibCmd");
    EXPECT_EQ(seen.back(), VTL_COMMAND);
    Player.Bookmarks->AddBookmark();
    EXPECT_EQ(seen.back(), 129);
    VTLSendMessage(VTL_USER, 0, 612);
    // The watcher left during 612, so the player's own answer is back and nothing more is noted.
    EXPECT_EQ(VTLSendMessage(VTL_USER, 0, 0), 0x5004);
    EXPECT_EQ(seen.back(), 612);
}

// Uses the tools that people have for it: what changes is told, and only what the options allow is there.
TEST_F(Outside, TheDesktopSeesAndControls)
{
    QProcess bus;
    // A bus of the test's own, which prints its address as its first line. The address must be in
    // the environment before the player's option is set and before any tool starts, since the
    // tools inherit it.
    bus.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
    ASSERT_TRUE(bus.waitForReadyRead());
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());
    // The system bus leads there too, so that the monitor below also sees what is asked of login1.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", qgetenv("DBUS_SESSION_BUS_ADDRESS"));
    Player.Options<TMessageOptions>().ShowMsnNowPlaying.Set(true);
    const auto run = [](const QStringList& arguments) {
        QProcess tool;
        tool.start("playerctl", arguments);
        // The tool asks the player in this very process, so the player's events must go on while
        // it runs. Simply blocking until it ends would leave both waiting for each other.
        EXPECT_TRUE(Until([&] { return tool.state() == QProcess::NotRunning; }));
        return tool.readAllStandardOutput().trimmed();
    };
    EXPECT_TRUE(Until([&] { return run({ "status" }) == "Stopped"; }));
    run({ "play" });
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr) << "nobody may be near to choose a file";
    QProcess follower;
    follower.start("playerctl", { "--follow", "metadata", "title" });
    Trial.Enter(Film);
    QByteArray titles;
    const auto follows = [&](const QByteArray& title) {
        // Output may come in pieces, so it is gathered and the whole is searched each time.
        return Until([&] { return (titles += follower.readAllStandardOutput()).contains(title); });
    };
    EXPECT_TRUE(follows(Player.PlayList->GetEntryTitle(1).toUtf8()));
    run({ "play" });
    EXPECT_TRUE(Player.Now.IsRunning);
    run({ "next" });
    EXPECT_TRUE(follows(Player.PlayList->GetEntryTitle(2).toUtf8()));
    run({ "volume", "0.4" });
    EXPECT_EQ(Player.Playback->Options.VolumeLevel, 40);
    for (const char* loop : { "Track", "Playlist", "None" }) {
        run({ "loop", loop });
        EXPECT_EQ(run({ "loop" }), loop);
        // Turning off a shuffle that isn't on must not reset the loop just chosen.
        run({ "shuffle", "Off" });
        EXPECT_EQ(run({ "loop" }), loop) << "it wasn't shuffled";
    }
    EXPECT_EQ(Player.Playback->GetAlbumPlayMode(), TPlayback::StopAtEnd);

    // The red picture lasts 0.04 seconds, one frame at 25 a second, and is marked as a cover, so
    // the file counts as sound without a film to watch.
    const QString song = Media("panel/song.mp3",
        "-f lavfi -i sine=d=60 -f lavfi -i color=red:s=64x64:d=0.04 -map 0 -map 1 -disposition:v attached_pic"
        " -metadata title=Song -metadata artist=Ann -metadata album=Red");
    Player.Playback->PausePlayback(); // or the film may still ask
    QProcess requests;
    // The monitor has to listen before the song starts, or the calls made at its start would be
    // missed.
    requests.start("dbus-monitor", { "member='Inhibit'" });
    ASSERT_TRUE(requests.waitForReadyRead());
    Player.Opening->PlayEntry(song);
    QByteArray asked;
    EXPECT_TRUE(Until([&] {
        return (asked += requests.readAllStandardOutput()).contains("destination=org.gnome.SessionManager");
    })) << "the computer would sleep in the middle of a long list";
    const char* darkens = "destination=org.freedesktop.ScreenSaver";
    EXPECT_FALSE(asked.contains(darkens)) << "nobody watches a cover";
    // Lyrics are something to read, so from now on the screen must stay lit as well.
    Player.Subtitles->TakeLyrics("Row, row, row your boat");
    EXPECT_TRUE(Until([&] { return (asked += requests.readAllStandardOutput()).contains(darkens); }));
    const QStringList all { "metadata", "--format", "{{artist}}, {{album}}, {{title}}, {{duration(mpris:length)}}" };
    EXPECT_TRUE(Until([&] { return run(all) == "Ann, Red, Song, 1:00"; })) << run(all).toStdString();
    EXPECT_TRUE(Until([&] {
        return !QImage(QUrl(run({ "metadata", "mpris:artUrl" })).toLocalFile(), "PNG").isNull();
    }));
    // 40 seconds and then 10 back make 30; the song plays on meanwhile, hence the wide margin.
    run({ "position", "40" });
    run({ "position", "10-" });
    EXPECT_NEAR(double(Player.Playback->GetMediaPosition()) / second, 30, 5);

    Player.Opening->PlayEntry(Media("panel/film.mkv", // with ten seconds between its key frames
        "-f lavfi -i testsrc=s=160x120:r=25:d=60 -c:v libx264 -preset ultrafast -x264-params keyint=250:scenecut=0"));
    ASSERT_TRUE(Until([&] { return Player.Now.IsRunning && Player.Now.HasKeyFrames; }));
    EXPECT_TRUE(Until([&] {
        return (asked += requests.readAllStandardOutput()).contains("destination=org.freedesktop.login1");
    })) << "where there is no desktop, the screen would go dark";
    // Paused, so the place can't drift. 26 less 10 is 16, between the key frames at 10 and 20, so
    // the narrow margin fails if the seek stops at either.
    run({ "pause" });
    run({ "position", "26" });
    run({ "position", "10-" });
    EXPECT_NEAR(double(Player.Playback->GetMediaPosition()) / second, 16, 0.1);

    QProcess clock;
    clock.start("playerctl", { "--follow", "metadata", "--format", "{{duration(position)}}" });
    QByteArray places;
    const auto shows = [&](const QByteArray& place, int within = 10000) {
        return Until([&] { return (places += clock.readAllStandardOutput()).contains(place); }, within);
    };
    EXPECT_TRUE(shows("0:"));
    Player.Opening->EnterIdleState();
    Player.Opening->PlayEntry(song, 50 * second); // as one that was left there
    EXPECT_TRUE(shows("0:5")) << places.data();

    const QString album = Folder() + "/panel/album.cue"; // the song's file, as that of an album called "Song"
    // The second track starts at 20 seconds, so the first must be told as 0:20 long and not as the
    // file's 1:00, and with the sheet's title instead of the file's own.
    WriteFile(album,
        "PERFORMER Ann\nFILE song.mp3 MP3\nTRACK 01 AUDIO\nTITLE \"Song of May\"\nINDEX 01 00:00:00\n"
        "TRACK 02 AUDIO\nTITLE June\nINDEX 01 00:20:00\n");
    Player.Queue->Open({ { album } });
    EXPECT_TRUE(Until([&] { return run(all) == "Ann, Red, Song of May, 0:20"; })) << run(all).toStdString();

    Player.Opening->PlayEntry(SmallDvd());
    ASSERT_TRUE(Until([&] { return Player.Now.IsDisc && Player.Now.IsRunning; }));
    // Both the waiting output and what was gathered are thrown away, or an older place could pass
    // for the new one.
    clock.readAllStandardOutput();
    places.clear();
    FindDvd(Player)->PlayTitle(1, 3); // its last four seconds
    EXPECT_TRUE(shows("0:1", 6000)) << "a disc leaps by itself: " << places.data();

    const QString pipe = Folder() + "/waits.mkv"; // nobody writes into it
    ASSERT_EQ(mkfifo(NativeName(pipe).constData(), 0600), 0);
    Player.Opening->PlayEntry(pipe);
    ASSERT_TRUE(Until([&] { return Player.Now.IsOpening; }));
    // Stopping must also end an opening that would otherwise wait on the pipe.
    run({ "stop" });
    EXPECT_FALSE(Player.Opening->IsUnderWay());

    Player.Options<TCommandOptions>().UseMultimediaKeyBoard.Set(false);
    Player.Options<TMessageOptions>().ShowMsnNowPlaying.Set(false);
    EXPECT_EQ(run({ "status" }), "") << "then it is gone";
    for (QProcess* tool : { &follower, &clock, &requests }) {
        tool->kill();
        tool->waitForFinished();
    }
    bus.kill();
    bus.waitForFinished();
    // The bus is gone, so its address must not be left for the tests that follow.
    qunsetenv("DBUS_SESSION_BUS_ADDRESS");
    qunsetenv("DBUS_SYSTEM_BUS_ADDRESS");
}

TEST_F(Outside, RecordsAreCheckedAndBounded)
{
    TDispatcher& commands = *Player.Commands;
    std::vector<char> style(subtitleStyleRecordSize), back = style;
    // 100 bytes are less than the record needs, so the exchange is refused.
    EXPECT_FALSE(commands.Exchange(GetSubtitleStyleRecord, std::span(style).first(100)));
    ASSERT_TRUE(commands.Exchange(GetSubtitleStyleRecord, style));
    // Fills bytes 8 to 107, the name's whole room. All 100 letters are stored, but when the record
    // is written back its last byte has to be the closing zero, so 99 remain.
    std::fill_n(&style[8], 100, 'a'); // a font's name without its end
    qToLittleEndian<int32_t>(0x123456, &style[224]);
    commands.Exchange(SetSubtitleStyleRecord, style);
    EXPECT_EQ(Settings.OpenArea().ReadString("CaptionFontNameMain"), QString(100, 'a'));
    EXPECT_EQ(Settings.OpenArea().ReadInteger("CaptionPrimColor"), 0x123456);
    commands.Exchange(GetSubtitleStyleRecord, back);
    style[107] = 0;
    EXPECT_EQ(back, style);

    // The last of eleven numbers is band 9, by the same shift of one as when reading.
    int32_t equalizer[11] = { 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, -40 };
    commands.Exchange(SetEqualizerRecord, { reinterpret_cast<char*>(equalizer), sizeof equalizer });
    EXPECT_EQ(CurrentEqualizer().Bands[9], -40);

    Trial.Enter(Film);
    char format[mediaFormatRecordSize];
    commands.Exchange(GetMediaFormatRecord, format);
    // The offsets match a 40-byte BITMAPINFOHEADER followed by a WAVEFORMATEX: 4 is the width, and
    // 44 is 40 + 4, the sample rate.
    EXPECT_EQ(qFromLittleEndian<int32_t>(format + 4), 320);
    EXPECT_EQ(qFromLittleEndian<int32_t>(format + 44), 8000);
    EXPECT_NE(qFromLittleEndian<int16_t>(format + 14), 0) << "bits of a pixel";
    EXPECT_NE(qFromLittleEndian<int16_t>(format + 52), 0) << "bytes of a block of sound";
}

TEST_F(Outside, ALinkOpensOnlyMedia)
{
    const QString song = Media("link/song.wav", "-f lavfi -i sine=d=30"), list = Folder() + "/link/list.m3u";
    WriteFile(list, song.toUtf8());
    // A list, a folder and a joined address each lead to the same playable song, but none of them
    // is a media file itself. The song alone opens afterwards, which shows that the refusals
    // weren't due to the file.
    for (const QString& target : { list, Folder() + "/link", "concat:" + song })
        OpenLink(Player, target);
    EXPECT_FALSE(Until([&] { return Player.PlayList->Count() > 0; }, 300));
    OpenLink(Player, song);
    EXPECT_TRUE(Until([&] { return Player.Now.IsRunning; }));
}
