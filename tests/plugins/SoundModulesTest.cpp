#include "audio/AudioOptions.h"
#include "platform/text/FileName.h"
#include "plugins/dsp/AudioDsp.h"
#include "tests/FreshMachine.h"
#include "tests/plugins/Modules.h"

namespace {

class SoundModules : public FreshMachine {
protected:
    static TSoundBlock Block(TSoundFormat format = {}, size_t frames = 3000)
    {
        TSoundBlock block;
        block.Assign(format, std::vector<int16_t>(frames * size_t(format.Channels), 1000));
        return block;
    }
    static int First(TSoundBlock& block) { return block.Samples<int16_t>().front(); }
};

} // namespace

TEST_F(SoundModules, ChangeTheSoundAndAreOnAgainAtTheNextStart)
{
    QFile source(TEST_FILES "/../../examples/dsp_half.c");
    ASSERT_TRUE(source.open(QIODevice::ReadOnly));
    const QString half = Compiled("dsp_half", source.readAll());
    {
        TAudioDsp modules(Settings);
        modules.EnableDspModule(half, 0, true);
        modules.EnableDspModule(half, 7, true); // which it doesn't have
        modules.SaveDspPluginList();
        EXPECT_EQ(WhyNot(half), "");
    }
    TAudioDsp modules(Settings);
    TSoundBlock block = Block();
    modules.ProcessAudioDsp(block);
    EXPECT_EQ(First(block), 1000);
    modules.LoadDspPluginList();
    modules.ProcessAudioDsp(block);
    EXPECT_EQ(First(block), 500);
    EXPECT_EQ(block.Frames(), 3000u);

    TSoundBlock cinema = Block({ .Channels = 6 });
    modules.ProcessAudioDsp(cinema);
    EXPECT_EQ(First(cinema), 1000);
    Settings.Options().Get<TAudioOptions>().UseOnlt2CH.Set(false);
    modules.ProcessAudioDsp(cinema);
    EXPECT_EQ(First(cinema), 500);

    modules.EnableDspModule(half, 0, false);
    modules.SaveDspPluginList();
    EXPECT_FALSE(modules.IsActive());
    EXPECT_FALSE(Settings.OpenArea().KeyExists("BaseAudioPlugInList"));
}

TEST_F(SoundModules, MayChangeTheLengthButNotBeyondTheirMemory)
{
    const QString file = Compiled("dsp_lengths", R"(#include <vantorel/plugins.h>
static int32_t Shorten(winampDSPModule* m, void* s, int32_t frames, int32_t b, int32_t c, int32_t r) { return frames / 2; }
static int32_t Boast(winampDSPModule* m, void* s, int32_t frames, int32_t b, int32_t c, int32_t r) { return frames * 5; }
static winampDSPModule modules[] = { { .ModifySamples = Shorten }, { .ModifySamples = Boast } };
static winampDSPModule* Get(int32_t index) { return index < 2 ? &modules[index] : 0; }
static winampDSPHeader header = { 1, "Lengths", Get };
winampDSPHeader* winampDSPGetHeader2(void) { return &header; }
)");
    TAudioDsp modules(Settings);
    modules.EnableDspModule(file, 0, true);
    TSoundBlock block = Block();
    modules.ProcessAudioDsp(block);
    EXPECT_EQ(block.Frames(), 1500u);

    modules.EnableDspModule(file, 0, false);
    modules.EnableDspModule(file, 1, true);
    EXPECT_EQ(WhyNot(file), "");
    modules.ProcessAudioDsp(block);
    EXPECT_EQ(block.Frames(), 1500u);
    EXPECT_NE(WhyNot(file), "");
}

TEST_F(SoundModules, ThatBringTheProgramDownAreLeftOutUntilAPersonWantsThem)
{
    const QString file =
        Compiled("dsp_fatal", "#include <stdlib.h>\n__attribute__((constructor)) void Die() { abort(); }");
    TAudioDsp modules(Settings);
    for (int i = 0; i < 2; i++) {
        EXPECT_DEATH(modules.LoadDspPlugin(file), "");
        EXPECT_TRUE(modules.LoadDspPlugin(file).Modules.empty());
        EXPECT_EQ(TakeNewCrashes(), QStringList(file));
        EXPECT_NE(WhyNot(file), "");
        TryPlugInAgain(file);
    }
}

// Another window looks while this one tries them.
TEST_F(SoundModules, ThatHaveStoodTheirTrialAreNeverLeftOut)
{
    const QString file = Folder() + "/good.so";
    std::atomic<bool> isDone = false;
    const std::jthread tries([&] {
        for (int i = 0; i < 10000; i++)
            const TPlugInTrial trial(file);
        isDone = true;
    });
    while (!isDone)
        ASSERT_FALSE(IsLeftOut(file));
}

TEST_F(SoundModules, ThatDieAtWorkAreLeftOutToo)
{
    const QString file = Compiled("dsp_lazy", R"(#include <stdlib.h>
#include <vantorel/plugins.h>
static int32_t Die(winampDSPModule* m, void* s, int32_t frames, int32_t b, int32_t c, int32_t r) { abort(); }
static winampDSPModule module = { .ModifySamples = Die };
static winampDSPModule* Get(int32_t index) { return index ? 0 : &module; }
static winampDSPHeader header = { 1, "Lazy", Get };
winampDSPHeader* winampDSPGetHeader2(void) { return &header; }
)");
    TSoundBlock block = Block();
    {
        TAudioDsp modules(Settings);
        modules.EnableDspModule(file, 0, true);
        EXPECT_DEATH(modules.ProcessAudioDsp(block), "");
        modules.SaveDspPluginList();
    }
    TAudioDsp modules(Settings);
    modules.LoadDspPluginList();
    modules.ProcessAudioDsp(block);
    EXPECT_FALSE(modules.IsActive());
    EXPECT_EQ(TakeNewCrashes(), QStringList(file));
}

TEST_F(SoundModules, FilesThatNobodyLoadsAreNamed)
{
    MakeFolders(Folder() + "/misplaced");
    for (const char* name : { "dsp_a.so", "half.so", "DSP_B.DLL", "notes.txt", "winamp.ini" })
        ASSERT_TRUE(WriteFile(Folder() + "/misplaced/" + name, "x"));
    QStringList found;
    for (const TPlugInProblem& problem : FindMisplacedFiles(Folder() + "/misplaced"))
        found += NameInFolder(problem.FileName);
    found.sort();
    EXPECT_EQ(found, QStringList({ "DSP_B.DLL", "half.so" }));
}

TEST_F(SoundModules, ThatAreNoneAreNamed)
{
    const QString text = Folder() + "/dsp_text.so", other = Compiled("dsp_other", "int x;");
    ASSERT_TRUE(WriteFile(text, "no module"));
    TAudioDsp modules(Settings);
    for (const QString& file : { text, other }) {
        modules.EnableDspModule(file, 0, true);
        modules.ConfigDspModule(file, 0);
        EXPECT_TRUE(modules.LoadDspPlugin(file).Modules.empty());
    }
    EXPECT_FALSE(modules.IsActive());
    EXPECT_NE(WhyNot(text), "");
    EXPECT_TRUE(WhyNot(other).contains("winampDSPGetHeader2"));
    Compiled("dsp_other",
        "#include <vantorel/plugins.h>\nstatic winampDSPModule module;\n"
        "static winampDSPModule* Get(int32_t index) { return index ? 0 : &module; }\n"
        "static winampDSPHeader header = { 1, \"Mended\", Get };\n"
        "winampDSPHeader* winampDSPGetHeader2(void) { return &header; }");
    TryPlugInAgain(other);
    EXPECT_EQ(modules.LoadDspPlugin(other).Modules.size(), 1u);

    constexpr auto empty = "#include <vantorel/plugins.h>\nstatic winampDSPModule* Get(int32_t index) { return 0; }\n"
                           "static winampDSPHeader header = { VERSION, \"Empty\", Get };\n"
                           "winampDSPHeader* winampDSPGetHeader2(void) { return &header; }";
    QStringList reasons;
    for (const char* version : { "1", "0x7654" }) {
        const QString file = Compiled(QString("dsp_") + version, QByteArray(empty).replace("VERSION", version));
        EXPECT_TRUE(modules.LoadDspPlugin(file).Modules.empty());
        reasons += WhyNot(file);
    }
    EXPECT_NE(reasons[0], "");
    EXPECT_TRUE(reasons[1].contains("7654"));

    modules.LoadDspPlugin(Example("dsp_logo")); // it is for pictures
    EXPECT_EQ(WhyNot(Example("dsp_logo")), "");
}
