#include "plugins/input/InputPlugIns.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/PlugInSources.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "platform/text/Files.h"
#include "plugins/dsp/AudioDsp.h"
#include "plugins/input/GeneralPlugIns.h"
#include "plugins/input/HostCallbacks.h"
#include "plugins/input/PlugInPictures.h"
#include "plugins/input/PlugInSoundSource.h"
#include "plugins/input/ServedFiles.h"
#include "plugins/input/VideoOutput.h"
#include "plugins/messages/InterfaceCalls.h"
#include "plugins/messages/PlugInMessages.h"
#include "tests/FreshMachine.h"
#include "tests/engine/Bench.h"
#include "tests/plugins/Modules.h"
#include "tests/plugins/Tone.h"

#include <random>

namespace {

QByteArray NoiseOf(int frames, const TTone& tone)
{
    std::mt19937 dice(7);
    QByteArray bytes(qsizetype(frames) * tone.Channels * tone.Bits / 8, '\0');
    std::ranges::generate(bytes, [&] { return char(dice()); });
    return bytes;
}

// Takes what comes as fast as it comes.
class TCollector : public RendererFilter {
public:
    QByteArray Heard;
    std::optional<Time> First;
    Time Last = 0;

private:
    bool AcceptsInput(const MediaType& type) const override { return type.major == MEDIATYPE_Audio; }
    Result Receive(SampleRef sample) override
    {
        SetReady();
        First = First.value_or(*sample->start);
        Last = *sample->stop;
        Heard.append(reinterpret_cast<const char*>(sample->Data().data()), qsizetype(sample->Length()));
        return S_OK;
    }
    void Reset() override
    {
        Heard.clear();
        First.reset();
    }
};

struct TBench : Bench {
    TBench()
        : Menus(Player)
        , Messages(Player)
        , Input(Player)
    {
        Menus.MakeRoot = [] { return Menu("MainMenu", {}, {}); };
        Player.Menus = &Menus;
        WinampMainWindow = 1;
    }

    // With copies of the examples.
    void Load(const QStringList& modules)
    {
        for (const QString& module : modules) // "NAME=EXAMPLE"
            EXPECT_TRUE(
                QFile::copy(Example(module.section('=', -1)), PlugIns.filePath(module.section('=', 0, 0) + ".so")));
        Reload();
    }
    void Reload()
    {
        Input.LoadInputPlugIns(PlugIns.path());
        (void)CreateBuiltInFilter({ CLSID_PlugInSoundSource, { .Settings = &Settings } });
        ASSERT_TRUE(Until([&] { return !Input.WinampPlugins().empty(); }));
    }

    QTemporaryDir PlugIns;
    TMenuTree Menus;
    TPlugInMessages Messages;
    TInputPlugIns Input;
};

} // namespace

TEST(InputPlugIns, PlaySampleForSample)
{
    TBench bench;
    bench.Load({ "in_tone" });
    for (const TTone& tone : { TTone {}, TTone { 48000, 1, 8 }, TTone { 96000, 6, 24 } }) {
        SCOPED_TRACE(tone.Bits);
        const int frameBytes = int(tone.Channels * tone.Bits / 8);
        const QByteArray samples = NoiseOf(int(tone.Rate) * 7 / 10 + 11, tone); // its end lies within a millisecond
        const QString name = ToneFile(QStringLiteral("exact%1.tone").arg(tone.Bits), tone, samples);

        FilterGraph graph;
        const auto source = CreateBuiltInFilter({ CLSID_PlugInSoundSource, { .Settings = &bench.Settings } });
        const auto end = std::make_shared<TCollector>();
        ASSERT_EQ(graph.Add(source, "source"), S_OK);
        ASSERT_EQ(graph.Add(end, "end"), S_OK);
        ASSERT_EQ(Query<IFileSourceFilter>(source)->Load(name), S_OK);
        EXPECT_EQ(Query<IPlugInPlayer>(source)->Title(), "A tone in the dark");
        ASSERT_TRUE(ConnectFiltersDirect(graph, *source, *end));
        const auto* format = end->Input().Type().As<WaveFormat>();
        EXPECT_EQ(format->nSamplesPerSec, tone.Rate);
        EXPECT_EQ(format->nChannels, tone.Channels);
        EXPECT_EQ(format->wBitsPerSample, tone.Bits);

        (void)graph.Run();
        ASSERT_TRUE(bench.Until([&] { return end->HasEnded(); }));
        EXPECT_TRUE(end->Heard == samples) << end->Heard.size() << " of " << samples.size();
        EXPECT_EQ(graph.Duration(), 700 * millisecond);

        // From another place, while it runs.
        (void)graph.Seek(300 * millisecond);
        ASSERT_TRUE(graph.Settle());
        ASSERT_TRUE(bench.Until([&] { return end->HasEnded(); }));
        EXPECT_TRUE(end->Heard == samples.mid(qsizetype(tone.Rate) * 3 / 10 * frameBytes)) << end->Heard.size();
        EXPECT_EQ(end->First, 0);
    }
}

TEST(InputPlugIns, PlayLikeAnyItem)
{
    TBench bench;
    bench.Load({ "in_tone" });
    const TTone tone { .Width = 64, .Height = 48, .Pictures = 1000 };
    const QString first = ToneFile("first.tone", tone, NoiseOf(44100 * 2, tone));
    const QString next = Song("second.mp3", 3);
    bench.List.AddEntries({ { first }, { next } });
    bench.List.SelectRow(0);
    bench.List.PlaySelected();
    ASSERT_TRUE(bench.Plays(first));
    const auto plugIn = bench.Input.Playing();
    ASSERT_TRUE(plugIn);
    EXPECT_TRUE(bench.Title.endsWith("A tone in the dark")) << bench.Title.toStdString();
    EXPECT_TRUE(bench.Player.Now.IsFilm);
    // A graph that still carries out what the plug-in asked for tells the length a moment later.
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.CanSeek; }));
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 2 * ::second);

    const In_Module& module = *plugIn->Module;
    ASSERT_TRUE(bench.IsAtLeast(300 * millisecond));
    bench.Playback->PausePlayback();
    EXPECT_TRUE(bench.Until([&] { return module.IsPaused(); }));
    const Time rests = bench.Playback->GetMediaPosition();
    const QColor shown =
        bench.Renderers->PictureScreen->Grab().pixelColor(20, 20); // a picture is as bright as it is late
    EXPECT_GE(shown.green(), 4);
    EXPECT_LE(shown.green(), 20);
    bench.Playback->SeekTo(1500 * millisecond); // and is paused again when it has something to go on with
    bench.Playback->ResumePlayback();
    EXPECT_TRUE(bench.Until([&] { return !module.IsPaused(); }));
    EXPECT_GE(bench.Playback->GetMediaPosition(), std::max(rests, 1400 * millisecond));

    ASSERT_TRUE(bench.Plays(next)) << "the next entry follows";
    EXPECT_FALSE(bench.Input.Playing());
    EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
}

// A plug-in can't try the second while it plays the first.
TEST(InputPlugIns, GiveWayToAFileOfTheSameFormat)
{
    TBench bench;
    bench.Load({ "in_tone" });
    for (const char* name : { "this.tone", "that.tone" }) {
        const QString file = ToneFile(name, {}, NoiseOf(44100 * 60, {}));
        bench.Opening->OpenFileList({ file });
        ASSERT_TRUE(bench.Plays(file)) << bench.Problems.join('\n').toStdString();
    }
    bench.Opening->OpenFileList({ Text("no.media", "nothing") });
    EXPECT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    EXPECT_TRUE(bench.Input.Playing()) << "what is no media ends nothing";
}

// Its thread may have ended for good, so no seek brings an item back.
TEST(InputPlugIns, BeginAnewAfterTheirEnd)
{
    TBench bench;
    bench.Load({ "in_tone" });
    const QString name = ToneFile("short.tone", {}, NoiseOf(44100 / 2, {}));
    bench.List.AddEntries({ { name } });
    bench.Playback->Options.AudioCompOperation.Set(TPlayback::RepeatAlbum);
    bench.List.SelectRow(0);
    bench.List.PlaySelected();
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 3; }));
    bench.Playback->Options.AudioCompOperation.Set(TPlayback::StopAtEnd);
    EXPECT_TRUE(bench.Until([&] { return bench.IdleCount > 0; }));
    EXPECT_FALSE(bench.Playback->Graph());
}

// One that knows no length says when it has written all. That is still to be heard, however early it comes.
TEST(InputPlugIns, SayThatTheItemIsOver)
{
    TBench bench;
    const QString module = Compiled("in_brief", R"(
#include <vantorel/plugins.h>
#include <pthread.h>
#include <string.h>
static In_Module module;
static pthread_t thread;
static void* Decode(void* unused)
{
    static char second[88200];
    module.outMod->Open(44100, 1, 16, 0, 0);
    for (int at = 0; at < 88200; at += 4410)
        module.outMod->Write(second + at, 4410);
    VTLPostMessage(VTL_ENDED, 0, 0);
    return unused;
}
static int Play(const void* name) { return pthread_create(&thread, 0, Decode, (void*)name); }
static void Stop(void) { pthread_join(thread, 0); }
static int IsOurs(const void* name) { return strstr(name, ".brief") != 0; }
static In_Module module = { .UsesOutputPlug = 1, .IsOurFile = IsOurs, .Play = Play, .Stop = Stop };
VTL_EXPORT In_Module* winampGetInModule2(void) { return &module; }
)");
    ASSERT_TRUE(QFile::copy(module, bench.PlugIns.filePath("in_brief.so")));
    bench.Reload();
    const QString name = Text("one.brief", "x");
    bench.Opening->PlayEntry(name);
    ASSERT_TRUE(bench.Plays(name));
    EXPECT_TRUE(bench.IsAtLeast(900 * millisecond));
    EXPECT_TRUE(bench.Until([&] { return bench.IdleCount > 0; }));
}

// It doesn't say whether it is paused, and can't play everything.
TEST(InputPlugIns, AreToldOnlyWhatFits)
{
    TBench bench;
    const QString module = Compiled("in_plain", R"(
#include <vantorel/plugins.h>
#include <pthread.h>
#include <string.h>
static In_Module module;
static pthread_t thread;
static volatile int ends;
static char calls[100];
VTL_EXPORT const char* Calls(void) { return calls; }
static void Note(const char* call) { strcat(calls, call); }
static void* Decode(void* unused)
{
    static char block[4410];
    module.outMod->Open(44100, 1, 16, 0, 0);
    while (!ends)
        if (module.outMod->CanWrite() >= 4410)
            module.outMod->Write(block, 4410);
    return unused;
}
static int Play(const void* name)
{
    Note("play ");
    return strstr(name, "bad") || pthread_create(&thread, 0, Decode, 0);
}
static void Stop(void) { Note("stop "); ends = 1; pthread_join(thread, 0); }
static void Pause(void) { Note("pause "); }
static void UnPause(void) { Note("on "); }
static void Move(int ms) { Note("move "); }
static int Length(void) { return 60000; }
static In_Module module = { .FileExtensions = "plain\0\0", .UsesOutputPlug = 1, .Play = Play, .Stop = Stop,
    .Pause = Pause, .UnPause = UnPause, .SetOutputTime = Move, .GetLength = Length };
VTL_EXPORT In_Module* winampGetInModule2(void) { return &module; }
)");
    ASSERT_TRUE(QFile::copy(module, bench.PlugIns.filePath("in_plain.so")));
    bench.Reload();
    const char* (*calls)() = nullptr;
    const TCodecModule library = bench.Input.WinampPlugins().front()->Library;
    ASSERT_TRUE(library.Bind(calls, "Calls"));
    const auto hears = [&](const char* all) {
        EXPECT_TRUE(bench.Until([&] { return QByteArray(calls()) == all; }, 5000)) << calls();
    };

    bench.Opening->PlayEntry(Text("bad.plain", "x"));
    EXPECT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty() || !bench.Problems.isEmpty(); }));
    hears("play ");
    const QString good = Text("good.plain", "x");
    bench.Opening->PlayEntry(good);
    ASSERT_TRUE(bench.Plays(good) && bench.IsAtLeast(100 * millisecond));
    bench.Playback->PausePlayback();
    hears("play play pause ");
    bench.Playback->SeekTo(20 * ::second);
    hears("play play pause on move pause ");
    bench.Playback->ResumePlayback();
    hears("play play pause on move pause on ");
    bench.Opening->EnterIdleState();
    hears("play play pause on move pause on stop ");
}

// Mostly on a thread of their own, after they have begun. One that has worked for a while may have met a damaged file.
using InputModules = FreshMachine;
TEST_F(InputModules, ThatDieAtWorkAreLeftOut)
{
    constexpr int ownSound = -1;
    for (const int seconds : { ownSound, 0, 1, 3 }) {
        const QString file = Compiled("in_fatal" + QString::number(seconds),
            R"(
#include <vantorel/plugins.h>
#include <pthread.h>
#include <stdlib.h>
#include <unistd.h>
static In_Module module;
static pthread_t thread;
static void* Decode(void* unused)
{
    static char second[88200];
    module.outMod->Open(44100, 1, 16, 0, 0);
    for (int i = 0; i < )"
                + QByteArray::number(seconds) + R"(; i++)
        module.outMod->Write(second, sizeof second);
    usleep(200000);
    abort();
}
static int IsOurs(const void* name) { return 1; }
static int Play(const void* name) { return pthread_create(&thread, 0, Decode, 0); }
static void Stop(void) { pthread_join(thread, 0); }
static In_Module module = { .UsesOutputPlug = )"
                + QByteArray::number(seconds != ownSound) + R"(, .IsOurFile = IsOurs, .Play = Play, .Stop = Stop };
VTL_EXPORT In_Module* winampGetInModule2(void) { return &module; }
)");
        const auto play = [&] { (void)TPlugInSoundSource({ TInputPlugIn::Load(file, 1) }).Load("any song"); };
        EXPECT_DEATH(play(), "");
        const bool isToBlame = seconds < 2;
        EXPECT_EQ(TakeNewCrashes(), isToBlame ? QStringList(file) : QStringList()) << seconds;
        EXPECT_EQ(TInputPlugIn::Load(file, 1) == nullptr, isToBlame) << seconds;
    }
}

// Else no file could be opened any more, at any start.
TEST_F(InputModules, ThatDieWhenTheyAreAskedAreLeftOut)
{
    const QString asked = Compiled("gen_asked", R"(
#include <vantorel/plugins.h>
#include <stdlib.h>
int32_t GetIStream(const char16_t* name, uintptr_t extra, IStream** stream, char16_t** title) { abort(); }
)");
    const QString told = Compiled("gen_told", R"(
#include <vantorel/plugins.h>
#include <stdlib.h>
static int Watch(void* user, uint32_t message, uintptr_t argument, intptr_t request, intptr_t* answer) { abort(); }
VTL_EXPORT VTLWatcher TheWatcher(void) { return Watch; }
)");
    const auto ask = [&] {
        TGeneralPlugIn plugIn { .Path = asked, .Library = LoadPlugIn(asked) };
        (void)plugIn.Library.Bind(plugIn.GetIStream, "GetIStream");
        FilterGraph graph;
        (void)ServeFileFrom({ plugIn }, "/any film", graph);
    };
    const auto tell = [&] {
        TBench bench;
        VTLWatcher (*watcher)() = nullptr;
        const TCodecModule library = LoadPlugIn(told);
        (void)library.Bind(watcher, "TheWatcher");
        bench.Messages.Watch(watcher(), nullptr);
        (void)bench.Messages.Send(VTL_SETTEXT, 0, 0);
    };
    EXPECT_DEATH(ask(), "");
    EXPECT_EQ(TakeNewCrashes(), QStringList(asked));
    EXPECT_DEATH(tell(), "");
    EXPECT_EQ(TakeNewCrashes(), QStringList(told));
}

// Else its sound would stop, too.
TEST(InputPlugIns, NeverWaitForPicturesThatNobodyTakes)
{
    TPlugInPictures pictures;
    ASSERT_TRUE(pictures.Open(2000, 1000, false, 0, FourCC("3BGR")));
    std::vector<uint8_t> drawn(2000 * 1000 * 4);
    for (int i = 0; i < 20; i++) {
        drawn[0] = uint8_t(i);
        pictures.DeliverFrame(drawn.data());
    }
    const auto frame = pictures.Take({}, std::chrono::milliseconds(0));
    ASSERT_TRUE(frame);
    EXPECT_EQ(*(frame->Planes.plane[0].rows + 999 * 8000), std::byte(19)) << "the latest, and its rows are turned";
    EXPECT_FALSE(pictures.Take({}, std::chrono::milliseconds(0)));
}

// A plug-in may find its pictures, or others, while it plays.
TEST(InputPlugIns, ShowPicturesThatComeLate)
{
    TBench bench;
    bench.Load({ "in_tone" });
    const QString name = ToneFile("late.tone", {}, NoiseOf(44100 * 20, {}));
    bench.Opening->PlayEntry(name);
    ASSERT_TRUE(bench.Plays(name) && bench.IsAtLeast(300 * millisecond));
    ASSERT_FALSE(bench.Player.Now.IsFilm);

    IVideoOutput* screen = WinampVideoOutput();
    const auto show = [&](const char(&format)[5], bool isUpsideDown, const void* frame) {
        EXPECT_EQ(screen->table->open(screen, 64, 48, isUpsideDown, 0, FourCC(format)), 0);
        screen->table->draw(screen, frame);
    };
    const auto looks = [&](bool topIsBright) {
        return bench.Until([&] {
            const QImage seen = bench.Renderers->PictureScreen->Grab();
            const auto isBright = [&](int y) {
                return !seen.isNull() && seen.pixelColor(seen.width() / 2, y).green() > 128;
            };
            return isBright(seen.height() / 8) == topIsBright && isBright(seen.height() * 7 / 8) != topIsBright;
        });
    };
    std::vector<uint8_t> luma(64 * 48, 16), chroma(32 * 24, 128), rgb(64 * 48 * 3, 0);
    std::fill_n(luma.begin(), luma.size() / 2, 235); // what comes first in memory is bright
    std::fill_n(rgb.begin(), rgb.size() / 2, 255);
    const VTLPlane planes[] = { { luma.data(), 64 }, { chroma.data(), 32 }, { chroma.data(), 32 } };
    show("YV12", false, planes);
    EXPECT_TRUE(looks(true));
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.IsFilm; }));
    show("I420", true, planes);
    EXPECT_TRUE(looks(false));
    show("BGR ", true, rgb.data());
    EXPECT_TRUE(looks(true));
    show("BGR ", false, rgb.data());
    EXPECT_TRUE(looks(false));
    EXPECT_TRUE(bench.Player.Now.IsRunning);
}

TEST(InputPlugIns, WhatFailsIsNotedAndTheRestPlays)
{
    TBench bench;
    QFile garbage(bench.PlugIns.filePath("in_garbage.so"));
    ASSERT_TRUE(garbage.open(QIODevice::WriteOnly) && garbage.write("not a module") > 0);
    garbage.close();
    bench.Load({ "in_tone", "in_other=dsp_half" });
    QStringList failed;
    for (const TPlugInProblem& problem : PlugInProblems()) {
        EXPECT_FALSE(problem.Why.isEmpty());
        if (problem.FileName.startsWith(bench.PlugIns.path()))
            failed += problem.FileName.section('/', -1);
    }
    EXPECT_EQ(failed, QStringList({ "in_garbage.so", "in_other.so" }));
    EXPECT_EQ(bench.Input.WinampInputMasks(), "*.tone;*.tne");
    EXPECT_EQ(bench.Input.WinampInputFilter(), "Tones|*.tone;*.tne");

    // The plug-in can't play this one.
    bench.Opening->PlayEntry(Text("broken.tone", "TONE"));
    EXPECT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty() || !bench.Problems.isEmpty(); }));

    // While one plays, the folder is read again.
    const QString good = ToneFile("good.tone", {}, NoiseOf(44100 * 5, {}));
    bench.Opening->PlayEntry(good);
    ASSERT_TRUE(bench.Plays(good));
    bench.Reload();
    EXPECT_FALSE(bench.Playback->Graph());
    bench.Opening->PlayEntry(good);
    EXPECT_TRUE(bench.Plays(good));
}

TEST(InputPlugIns, AnswerRequests)
{
    TBench bench;
    bench.Load({ "in_tone" });
    const QString name = ToneFile("asked.tone", {}, NoiseOf(44100, {}));
    bench.Opening->PlayEntry(name);
    ASSERT_TRUE(bench.Plays(name));
    const QByteArray path = name.toUtf8();

    char title[VTL_TITLE_SIZE] = "";
    VTLFileInfo info { path.constData(), {}, title, 0 };
    EXPECT_NE(VTLSendMessage(VTL_USER, uintptr_t(&info), 291), 0);
    EXPECT_STREQ(title, "A tone in the dark");
    EXPECT_EQ(info.length, 1000);

    char value[8] = "";
    extendedFileInfoStruct field { path.constData(), "title", value, sizeof value };
    EXPECT_EQ(VTLSendMessage(VTL_USER, uintptr_t(&field), 290), 1);
    EXPECT_STREQ(value, "A tone ");

    value[0] = 0;
    field = { "/a/film.avi", "type", value, sizeof value };
    (void)VTLSendMessage(VTL_USER, uintptr_t(&field), 290);
    EXPECT_STREQ(value, "1");
}

TEST(GeneralPlugIns, HearOfEachItemAndServeFiles)
{
    TBench bench;
    for (const char* module : { "gen_notes", "gen_boxed" })
        ASSERT_TRUE(QFile::copy(Example(module), bench.PlugIns.filePath(module + QString(".so"))));
    qputenv("TMPDIR", Folder().toUtf8());
    QFile::remove(Folder() + "/notes.txt"); // of another run
    bench.Player.Options<TCommandOptions>().WinampGPPlugInPath.Use(bench.PlugIns.path());
    TGeneralPlugIns general(bench.Player);

    const QByteArray film = ReadFile(Film("plain.mkv", 3)).value();
    QByteArray masked = film;
    std::ranges::transform(masked, masked.begin(), [](char byte) { return char(~byte); });
    const QString name = Text("film.masked", masked);
    bench.Opening->PlayEntry(name); // before they are loaded
    general.Reload();
    ASSERT_TRUE(bench.Plays(name));
    EXPECT_TRUE(bench.Player.Now.IsFilm);
    EXPECT_EQ(bench.Messages.MenuRows().size(), 1);
    bench.Playback->SeekTo(2 * ::second);
    EXPECT_TRUE(bench.IsAtLeast(2500 * millisecond));
    EXPECT_EQ(ReadFile(Folder() + "/notes.txt"), "film.masked\n");

    const QString boxed = Text("film.boxed", "BOX1" + QByteArray("A box").leftJustified(60, '\0') + film);
    bench.Opening->PlayEntry(boxed);
    ASSERT_TRUE(bench.Plays(boxed));
    EXPECT_TRUE(std::ranges::any_of(
        bench.Playback->Graph()->Filters(), [](const auto& filter) { return filter->Name() == "A box"; }));

    general.UnloadGeneralPlugIns(); // what it plays goes on
    EXPECT_TRUE(bench.Messages.MenuRows().empty());
    EXPECT_TRUE(bench.IsAtLeast(::second));
}

// One that takes nothing back when it ends. What it serves has no length that it would know.
TEST(GeneralPlugIns, LeaveNothingBehind)
{
    TBench bench;
    const QString module = Compiled("gen_messy", R"(
#include <vantorel/plugins.h>
#include <stdio.h>
#include <stdlib.h>
static int heard;
VTL_EXPORT int Heard(void) { return heard; }
static int Watch(void* user, uint32_t message, uintptr_t argument, intptr_t request, intptr_t* answer)
{
    heard++;
    return 0;
}
static void Click(void* user) { heard++; }
static int Begin(void)
{
    VTLWatchMessages(Watch, 0);
    VTLAddMenuRow("Row", Click, 0);
    return 0;
}
static void End(void) { VTLWatchMessages(Watch, 0); }
static winampGeneralPurposePlugin module = { 1, "Messy", Begin, 0, End };
VTL_EXPORT winampGeneralPurposePlugin* winampGetGeneralPurposePlugin(void) { return &module; }

static FILE* file;
static int64_t Read(IStream* stream, int64_t position, void* to, int64_t bytes)
{
    fseek(file, position, SEEK_SET);
    return fread(to, 1, bytes, file);
}
static const IStreamTable table = { Read };
static IStream served = { &table };
int32_t GetIStream(const char16_t* name, uintptr_t extra, IStream** stream, char16_t** title)
{
    file = fopen(getenv("SERVED_FILE"), "rb");
    *stream = &served;
    return 0;
}
)");
    ASSERT_TRUE(QFile::copy(module, bench.PlugIns.filePath("gen_messy.so")));
    bench.Player.Options<TCommandOptions>().WinampGPPlugInPath.Use(bench.PlugIns.path());
    TGeneralPlugIns general(bench.Player);
    general.Reload();
    ASSERT_TRUE(bench.Until([&] { return !general.WinampGenPlugins().empty(); }));
    int (*heard)() = nullptr;
    const TCodecModule library = general.WinampGenPlugins().front().Library;
    ASSERT_TRUE(library.Bind(heard, "Heard"));

    qputenv("SERVED_FILE", Film("plain.mkv", 3).toUtf8());
    const QString name = Text("some.thing", "x");
    bench.Opening->PlayEntry(name);
    ASSERT_TRUE(bench.Plays(name));
    EXPECT_TRUE(bench.Player.Now.IsFilm);
    EXPECT_GT(heard(), 0);

    const TMenuNode::TRows open = bench.Messages.MenuRows();
    ASSERT_EQ(open.size(), 1);
    general.UnloadGeneralPlugIns();
    const int before = heard();
    VTLSendMessage(VTL_USER, 0, 0);
    open.front().Click();
    EXPECT_EQ(heard(), before);
    EXPECT_TRUE(bench.Messages.MenuRows().empty());
    EXPECT_TRUE(bench.IsAtLeast(::second)) << "what it serves plays on";
}

TEST(DspPlugIns, LeaveNoRowsBehind)
{
    TBench bench;
    const QString module = Compiled("dsp_messy", R"(
#include <vantorel/plugins.h>
static void Click(void* user) { }
static int Begin(winampDSPModule* self) { return VTLAddMenuRow("Row", Click, 0) < 0; }
static winampDSPModule module = { .description = "Messy", .Init = Begin };
static winampDSPModule* Get(int32_t index) { return index == 0 ? &module : 0; }
static winampDSPHeader header = { 1, "Messy", Get };
VTL_EXPORT winampDSPHeader* winampDSPGetHeader2(void) { return &header; }
)");
    TAudioDsp modules(*bench.Player.Settings);
    modules.EnableDspModule(module, 0, true);
    EXPECT_EQ(bench.Messages.MenuRows().size(), 1);
    modules.EnableDspModule(module, 0, false);
    EXPECT_TRUE(bench.Messages.MenuRows().empty());
}

TEST(InputPlugIns, DownloadWholeFilesOnly)
{
    QProcess server;
    server.start("python3", { "-u", "-c", R"(
import http.server
class Answer(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        self.send_response(200); self.send_header('Content-Length', '3000000'); self.end_headers()
        self.wfile.write(b'x' * (1000000 if 'cut' in self.path else 3000000))
    def log_message(self, *_): pass
server = http.server.HTTPServer(('127.0.0.1', 0), Answer)
print(server.server_port, flush=True)
server.serve_forever())" });
    ASSERT_TRUE(server.waitForReadyRead());
    const QByteArray place = "http://127.0.0.1:" + server.readAllStandardOutput().trimmed();
    const QByteArray file = (Folder() + "/fetched").toUtf8();
    EXPECT_EQ(WinampHttpRetrieveFile(0, (place + "/whole").constData(), file.constData(), "A file"), 0);
    EXPECT_EQ(QFileInfo(file).size(), 3000000);
    // From a thread of a plug-in's, while the interface waits for that to end.
    std::atomic<int> answer { -1 };
    std::stop_source over;
    std::jthread asking([&] {
        answer = WinampHttpRetrieveFile(0, (place + "/cut").constData(), file.constData(), nullptr);
        over.request_stop();
    });
    ServeUntil(over.get_token());
    EXPECT_EQ(answer, 1);
    EXPECT_EQ(QFileInfo(file).size(), 3000000) << "what was there stays";
    EXPECT_FALSE(QFile::exists(file + ".part"));
    server.kill();
    server.waitForFinished();
}

TEST(InputPlugIns, InflateNoMoreThanThereIsRoomFor)
{
    const QByteArray text = QByteArray("all the same ").repeated(100), packed = qCompress(text).mid(4);
    std::vector<char> room(2000, 'x');
    uint32_t bytes = uint32_t(room.size());
    EXPECT_EQ(WinampUncompress(room.data(), &bytes, packed.constData(), uint32_t(packed.size())), 1);
    EXPECT_EQ(QByteArray(room.data(), bytes), text);
    bytes = 100;
    EXPECT_EQ(WinampUncompress(room.data(), &bytes, packed.constData(), uint32_t(packed.size())), 0);
    bytes = uint32_t(room.size());
    EXPECT_EQ(WinampUncompress(room.data(), &bytes, packed.constData(), uint32_t(packed.size() / 2)), 0);
}
