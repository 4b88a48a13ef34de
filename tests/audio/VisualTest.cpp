/*
 * Draws made-up sound into a 300 x 200 picture and reads the pixels back, so that the effects are
 * judged by what is seen. A tone goes as a block through the manager, which turns it into levels
 * and has the current effect draw them; the heights of the bars are then measured from the
 * picture. An effect made for the tests records the levels and titles that reach it. The choice of
 * effect and preset passes from one manager to the next through a settings file in a temporary
 * folder. The spectrum and the sliding window of sound are also tested by themselves, the latter
 * with a clock set by hand.
 */
#include "audio/visual/BarsAndScope.h"
#include "audio/visual/SoundWindow.h"
#include "audio/visual/VisualizerManager.h"
#include "platform/graph/FilterTable.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// In the first channel, at an eighth of full scale.
TSoundBlock Tone(double hertz, int channels = 1, TBitRate depth = br16BitInteger, size_t frames = 1024)
{
    // All channels start at zero and only each frame's first value is written below, so with two
    // channels samples[0], [2], [4] carry the tone and the second channel is silent.
    std::vector<float> samples(frames * size_t(channels));
    for (size_t i = 0; i < frames; i++)
        samples[i * size_t(channels)] = float(std::sin(2 * std::numbers::pi * hertz * double(i) / 44100) / 8);
    TSoundBlock block;
    // The block is made as float and then converted, so that one generator serves every depth.
    block.Assign({ 44100, channels, br32BitFloat }, samples);
    block.ConvertTo(depth);
    return block;
}

// To the highest lit point of each, be it the bar or its peak.
std::vector<int> BarHeights(const TPixels& picture)
{
    std::vector<int> heights;
    // Column 2 lies inside the first bar and the next follows 7 pixels on. A width of 300 gives x
    // = 2, 9 ... 296, which is 43 bars. A column with nothing lit runs down to the bottom and
    // counts as 0.
    for (int x = 2; x < picture.Width(); x += 7) {
        int y = 0;
        while (y < picture.Height() && qBlue(picture.GetPixel(x, y)) < 109)
            y++;
        heights.push_back(picture.Height() - y);
    }
    return heights;
}

// It remembers what it was given.
struct TMadeEffect : Filter, TBarsAndScope {
    static constexpr Guid classId = "{5E1C7A52-0B7D-4C55-9A55-3E6B1F2D8C01}"_guid;
    TMadeEffect()
        : TBarsAndScope(1, 1)
    {
    }
    std::vector<Pin*> Pins() override { return {}; }
    Result GetPresetCount(int& count) override { return count = 2, S_OK; }
    Result MediaInfo(int, int, const QString& title) override { return Titles += title, S_OK; }
    Result Render(const TimedLevel& levels, TPixels&, const QRect&) override
    {
        // The levels are kept before the throw, so a test can read them afterwards. The throw
        // itself must stay inside the manager, or the test that draws with this effect would end
        // there.
        Levels = levels;
        throw std::runtime_error("an effect's own fault");
    }

    QStringList Titles;
    TimedLevel Levels;
};

class Visual : public testing::Test {
protected:
    // The table belongs to the whole process, so an effect left in it would be counted by the
    // tests that follow. This runs after tests that registered nothing, too.
    ~Visual() override { FilterTable::Machine().Unregister(TMadeEffect::classId); }

    void RegisterEffect()
    {
        RegisteredFilter row;
        row.classId = TMadeEffect::classId;
        row.category = CLSID_VisualEffectCategory;
        row.create = [] { return std::make_shared<TMadeEffect>(); };
        FilterTable::Machine().Register(row);
    }

    QTemporaryDir Folder;
    // The members are made in the order they stand: the store needs the folder, and the keys need
    // the store. Changing the order would use one before it exists.
    TSettingsStore Settings { Folder.filePath("settings.ini") };
    TSettingsKey Identity = Settings.OpenIdentity(), Key = Identity.Open("Effects");
    TPixels Picture { 300, 200 };
};

TEST_F(Visual, AToneRaisesItsBarAtEveryDepth)
{
    for (const auto& [hertz, bar] : { std::pair(440, 4), { 1000, 7 }, { 5000, 30 } }) {
        for (const auto depth : { br8BitInteger, br16BitInteger, br24BitInteger, br32BitInteger, br32BitFloat }) {
            for (const int channels : { 1, 2, 6 }) {
                // Each picture gets a new manager, so that a peak still held from the tone before
                // can't be taken for the highest point.
                TVisualizerManager(Identity).RenderVisual(Picture, Tone(hertz, channels, depth), {}, 0);
                const std::vector<int> heights = BarHeights(Picture);
                EXPECT_EQ(std::ranges::max_element(heights) - heights.begin(), bar)
                    << hertz << " Hz, depth " << depth << ", channels " << channels;
                // max_element gives the first of equal heights, so a neighbour just as high would
                // otherwise go unnoticed.
                EXPECT_EQ(std::ranges::count(heights, heights[size_t(bar)]), 1);
            }
        }
    }
}

TEST_F(Visual, SilenceLeavesLowBarsAndAFlatLine)
{
    TVisualizerManager effects(Identity);
    // At 0 Hz the sine is 0 throughout, which makes the block silent.
    effects.RenderVisual(Picture, Tone(0, 2, br8BitInteger), {}, 0);
    EXPECT_EQ(BarHeights(Picture), std::vector<int>(43, 2));
    effects.SelectPreset(TBarsAndScope::Scope);
    effects.RenderVisual(Picture, Tone(0), {}, 0);
    // Row 100 is blue over its whole width of 300, and the next check finds no more than those 300
    // in the picture, so the line is one pixel thick. The start of row 101 serves as the end of
    // row 100.
    EXPECT_EQ(std::count(Picture.GetScanLine(100), Picture.GetScanLine(101), qRgb(0, 0, 255)), 300);
    EXPECT_EQ(std::count(Picture.Bits(), Picture.Bits() + 300 * 200, qRgb(0, 0, 255)), 300);
}

TEST_F(Visual, AnEffectRegisteredMeanwhileIsThereOnce)
{
    TVisualizerManager effects(Identity);
    RegisterEffect();
    // The manager was made before the effect was registered, so the first round has to find it,
    // and the second must not add it again.
    for (int i = 0; i < 2; i++) {
        effects.TakeNewEffects();
        EXPECT_EQ(effects.FillEffectList().size(), 2u);
    }
}

TEST_F(Visual, APeakHoldsAndThenFallsEverFaster)
{
    TBarsAndScope effect(300, 200);
    TimedLevel levels;
    levels.Frequency[0][1] = 151;
    std::vector<int> peaks; // the mark alone is drawn afresh in the full colour of its row
    // Only the first frame has a level. The increment clears it, so from the second frame on the
    // mark falls by itself.
    for (int frame = 0; frame < 70; frame++, levels = {}) {
        (void)effect.Render(levels, Picture, { 0, 0, 300, 200 });
        const auto isFresh = [&](int y) { return qGreen(Picture.GetPixel(2, y)) == std::lrint(255 - y * 169.0 / 201); };
        int y = 0;
        while (y < 200 && !isFresh(y))
            y++;
        peaks.push_back(200 - y);
    }
    EXPECT_EQ(peaks[0], 152);
    EXPECT_EQ(peaks[32], 152); // 149.6
    EXPECT_EQ(peaks[33], 150); // 149.16
    EXPECT_EQ(peaks[41], 146); // 143.6
    // Two rows a frame by now, whereas frames 33 to 41 took eight frames for four rows.
    EXPECT_EQ(peaks[59] - peaks[69], 20);
}

TEST(Analysers, TheSpectrumHasItsScale)
{
    // A constant of 4000 over 256 frames: 1,024,000 in the first bin, or 106,000 - 3,600 after the pre-emphasis.
    TSoundBlock block;
    block.Assign({ 44100, 1, br16BitInteger }, std::vector<int16_t>(512, 4000));
    TSpectrum spectrum;
    spectrum.SetFFTSize(fts512);
    spectrum.Process(block);
    EXPECT_EQ(spectrum.Buffer[0][0], 63); // 100 x the root of (102,400 x 3.2 - 50,000) / 700,000
    // The same block without either step gives a value above 255, so the buffer has to hold more
    // than a byte.
    spectrum.PreEmphesisEnabled = spectrum.Logarithmic = false;
    spectrum.Process(block);
    EXPECT_EQ(spectrum.Buffer[0][0], 461);
}

TEST_F(Visual, PresetsAreSteppedThroughAllEffectsAndKept)
{
    RegisterEffect();
    // Neither number exists among two effects, and the first choice expected below is { 0, 0 }: a
    // stored choice out of range falls back to the beginning.
    Key.WriteInteger("CurrentEffect", 9);
    Key.WriteInteger("CurrentSubEffect", 7);
    TVisualizerManager effects(Identity);
    ASSERT_EQ(effects.GetEffectCount(), 2);
    for (const TVisualChoice expected : { TVisualChoice { 0, 0 }, { 0, 1 }, { 0, 2 }, { 1, 0 }, { 1, 1 } }) {
        EXPECT_EQ(effects.Current(), expected);
        effects.StepPreset(false);
    }
    // The loop's fifth step went beyond { 1, 1 }, and one step back has to return there. The
    // effect 5 chosen next doesn't exist and must change nothing.
    effects.StepPreset(true);
    effects.SelectEffect(5);
    // The first manager is still alive here, so the choice must have been stored when it was made
    // and not when the manager goes.
    EXPECT_EQ(TVisualizerManager(Identity).Current(), TVisualChoice(1, 1));
}

TEST_F(Visual, AnEffectHearsOfTitlesAndGetsMonoOnBothSides)
{
    RegisterEffect();
    TVisualizerManager effects(Identity);
    effects.SelectEffect(1);
    const auto& made = dynamic_cast<TMadeEffect&>(*effects.GetEffect(1));
    effects.RenderVisual(Picture, Tone(5000, 2), "one", 0);
    // Index 232 fits steps of 44100 / 2048, about 21.5 Hz: 5000 / 21.5 is 232. The tone is in the
    // first channel alone, hence the 0 on the other side.
    EXPECT_EQ(made.Levels.Frequency[0][232], 255);
    EXPECT_EQ(made.Levels.Frequency[1][232], 0);
    // The title is the same as before, so the effect must not be told again; only "two" adds to
    // its list.
    effects.RenderVisual(Picture, Tone(440), "one", 0);
    effects.RenderVisual(Picture, Tone(440), "two", 0);
    EXPECT_EQ(made.Levels.Waveform[1], made.Levels.Waveform[0]);
    EXPECT_EQ(made.Titles, QStringList({ "one", "two" }));
}

TEST(SoundWindow, MovesWithTheClockAndStaysInside)
{
    // At 1000 frames a second each frame lasts a millisecond, so the value of a frame is its time
    // in milliseconds plus one.
    std::vector<int16_t> ramp(1000);
    std::iota(ramp.begin(), ramp.end(), 1);
    TSoundBlock block;
    block.Assign({ 1000, 1, br16BitInteger }, ramp);
    TSoundWindow heard;
    SetTestTime(second);
    EXPECT_FALSE(heard.Take(100, block));
    heard.Put(block);
    // At 250 ms the window begins with 251. At 1100 ms the block is over and the window stays on
    // its last 100 frames, 901 to 1000. At 2000 ms there is only silence, but still 100 frames of
    // it.
    for (const auto& [ms, first] : { std::pair(0, 1), { 250, 251 }, { 1100, 901 }, { 2000, 0 } }) {
        SetTestTime(second + ms * millisecond);
        EXPECT_TRUE(heard.Take(100, block) && block.Frames() == 100);
        EXPECT_EQ(block.Samples<int16_t>()[0], first);
    }
    // The checks above don't leave the test when they fail, so the clock is given back in that
    // case as well.
    EndTestTime();
}

} // namespace
