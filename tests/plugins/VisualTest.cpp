#include "filterbase/PlugInModule.h"
#include "platform/threads/Background.h"
#include "plugins/visual/VisualFrame.h"
#include "plugins/visual/VisualPlugIn.h"
#include "tests/FreshMachine.h"
#include "tests/plugins/Modules.h"

#include <cmath>
#include <numbers>

namespace {

TSoundBlock Sine(const std::vector<double>& frequencies, double strength, size_t frames)
{
    const TSoundFormat format { .Rate = 48000, .Channels = int(frequencies.size()), .Depth = br32BitFloat };
    std::vector<float> samples;
    for (size_t frame = 0; frame < frames; frame++) {
        for (const double frequency : frequencies)
            samples.push_back(
                float(strength * std::sin(2 * std::numbers::pi * frequency * double(frame) / format.Rate)));
    }
    TSoundBlock block;
    block.Assign(format, samples);
    return block;
}

int PeakOf(const int8_t (&row)[576]) { return int(std::max_element(row, row + 288) - row); }

} // namespace

TEST(VisualFrame, ShowsWhereAToneLies)
{
    constexpr double binWidth = 48000 / 1024.0;
    winampVisModule module {};
    module.spectrumChannels = module.waveformChannels = 2;
    TVisualFrame frame;
    frame.Prepare(Sine({ 1500, 6000 }, 0.03, TVisualFrame::framesNeeded), module);
    EXPECT_EQ(PeakOf(module.spectrumData[0]), int(1500 / binWidth));
    EXPECT_EQ(PeakOf(module.spectrumData[1]), int(6000 / binWidth));
    EXPECT_NEAR(*std::ranges::max_element(module.waveformData[0]), 8, 1);

    // Too loud, mono, and shorter than what a module draws.
    frame.Prepare(Sine({ 1500 }, 0.75, 400), module);
    EXPECT_EQ(*std::ranges::max_element(module.waveformData[0]), 127);
    EXPECT_EQ(module.waveformData[0][300], 0);
    EXPECT_TRUE(std::ranges::equal(module.waveformData[0], module.waveformData[1]));
}

namespace {

// Writes what is called, each in a run once.
const char diary[] = R"(
#include <vantorel/plugins.h>
#include <stdio.h>
#include <stdlib.h>

static void Note(char what)
{
    FILE* file = fopen(getenv("DIARY"), "a");
    fputc(what, file);
    fclose(file);
}
static int hasDrawn = 0;
static int Init(winampVisModule* self) { Note('i'); return self->sampleRate != 48000; }
static int Render(winampVisModule* self) { (void)self; if (!hasDrawn++) Note('r'); return 0; }
static void Quit(winampVisModule* self)
{
    (void)self;
    VTLSendMessage(VTL_USER, 0, 0);
    Note('q');
}
static winampVisModule module = { .description = "One", .Init = Init, .Render = Render, .Quit = Quit };
static winampVisModule* GetModule(int32_t index) { return index == 0 ? &module : NULL; }
static winampVisHeader header = { .version = 0x101, .getModule = GetModule };
winampVisHeader* winampVisGetHeader(void) { return &header; }
)";

class VisualPlugIn : public FreshMachine { };

} // namespace

TEST_F(VisualPlugIn, AModuleEndsBeforeTheNextBegins)
{
    const QString file = Compiled("vis_diary", diary), notes = QString(qgetenv("HOME")) + "/diary";
    qputenv("DIARY", notes.toUtf8());
    const auto said = [&] { return ReadFile(notes).value_or(QByteArray()); };
    EXPECT_FALSE(TVisualPlugIn::LookInto(Example("dsp_half")));
    const auto found = TVisualPlugIn::LookInto(file);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->Name, "vis_diary.so");
    ASSERT_EQ(found->Modules.size(), 1);
    EXPECT_EQ(found->Modules[0].Name, "One");
    const auto feed = std::make_shared<TVisualFeed>();
    std::optional<TVisualPlugIn> item(std::in_place, *found, 0, feed);
    item->StartModule(1);
    EXPECT_EQ(item->GetCurrentIndex(), -1);
    item->StartModule(0);
    EXPECT_TRUE(Until([&] { return said() == "ir"; }));
    item->StartModule(0);
    EXPECT_EQ(item->GetCurrentIndex(), 0);
    EXPECT_TRUE(Until([&] { return said() == "irqir"; })) << said().toStdString();

    item.emplace(*found, 0, feed); // the folder was listed anew
    item->StartModule(0);
    EXPECT_TRUE(Until([&] { return said() == "irqirqir"; })) << said().toStdString();
    TVisualPlugInThread::EndAll(); // it answers what a module asks on its way out
    EXPECT_EQ(said(), "irqirqirq");
    item.reset();
    EXPECT_TRUE(BackgroundEnded(std::chrono::seconds(60)));
}

TEST_F(VisualPlugIn, OneThatThrowsEndsAlone)
{
    const QString file = Compiled("vis_throws", R"(
#include <vantorel/plugins.h>
static int Render(winampVisModule*) { throw 1; }
static winampVisModule module = { .description = "One", .Render = Render };
static winampVisHeader header = { 0x101, "Throws", [](int32_t index) { return index == 0 ? &module : nullptr; } };
winampVisHeader* winampVisGetHeader() { return &header; }
)",
        "c++");
    const auto found = TVisualPlugIn::LookInto(file);
    ASSERT_TRUE(found);
    TVisualPlugIn item(*found, 0, std::make_shared<TVisualFeed>());
    item.StartModule(0);
    EXPECT_TRUE(Until([&] { return item.GetCurrentIndex() == -1; }));
    EXPECT_EQ(std::ranges::count(PlugInProblems(), file, &TPlugInProblem::FileName), 1);
}
