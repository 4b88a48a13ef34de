/*
 * Checks playing, seeking, repeating, the modes for what comes next, and skipping. Many of these
 * rows change a setting that shows nothing at once, so AndAfter adds a later step, such as letting
 * the film run out, and the demand judges what follows. The Film scene has b.mkv between a.mkv and
 * c.mkv and stands at 20 seconds; most expected places are reckoned from there.
 */
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "platform/sound/HeardSound.h"
#include "skin/window/WindowOptions.h"
#include "tests/app/actions/Steps.h"

#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>

#include <complex>
#include <numbers>

namespace {

// A setting shows in what a person does next.
TDemand AndAfter(TPreparation step, TDemand demand)
{
    // The demand is given the trial before the step has run, so it can note how things were. The
    // step runs at the start of the second call of the check, once; each call ends by asking the
    // demand.
    return [step, demand](TTrial& t) -> TCheck {
        return [step, &t, check = demand(t), asked = 0]() mutable {
            if (asked++ == 1)
                step(t);
            return check();
        };
    };
}

// Jumps to a fifth of a second before the end and lets it run, so the end is reached by playing
// and without waiting for the whole film.
void PlaysToTheEnd(TTrial& t)
{
    t.Player.Playback->SeekTo(t.Player.Playback->GetMediaDuration() - second / 5, { true, false });
    t.Player.Playback->ResumePlayback();
}

TDemand AtTheEnd(TDemand demand) { return AndAfter(PlaysToTheEnd, demand); }

// Takes the first and third of three entries away, which leaves b.mkv alone. The search for
// neighbouring files must be off too, or the folder would still supply a next file.
void IsTheLast(TTrial& t)
{
    t.Player.Opening->Options.FindPrevNextFile.Set(false);
    t.Player.PlayList->RemoveEntries({ 0, 2 });
}

// Seeks first and fires afterwards, so the names act at the new place: GoesTo(30, "N222") sets the
// end of a part at 30 seconds.
TPreparation GoesTo(double seconds, const QString& then = {})
{
    return [seconds, then](TTrial& t) {
        t.Player.Playback->SeekTo(Time(seconds * second), { true, false });
        t.Fire(then);
    };
}

TPreparation InTurn(std::vector<TPreparation> steps)
{
    return [steps](TTrial& t) {
        for (const TPreparation& step : steps)
            step(t);
    };
}

// Wants the marks and the place to match exactly. A part may begin before the film does: N1014 at
// second 4 gives -6 to 4, and playing then stands at 0.
TDemand Repeats(int from, int to)
{
    return Becomes([from, to](TTrial& t) {
        const TNowPlaying& now = t.Player.Now;
        return now.IsRepeating && now.RepeatStart == from * second && now.RepeatEnd == to * second
            && Position(t) == std::max(from, 0);
    });
}

// Compares the bare numbers of both modes: what follows a file, and what follows the end of the
// list.
TDemand HasModes(int next, int atEnd)
{
    return Becomes([=](TTrial& t) {
        return t.Player.Playback->GetDirPlayMode() == next && t.Player.Playback->GetAlbumPlayMode() == atEnd;
    });
}

// Rates are in thousandths: 1000 is normal speed, 950 five percent slower and 1050 five percent
// faster.
TDemand HasRate(int rate)
{
    return Becomes([rate](TTrial& t) { return t.Player.Now.Rate == rate; });
}

TDemand Lists(int entries)
{
    return Becomes([entries](TTrial& t) { return t.Player.PlayList->Count() == entries; });
}

// The insert replaces the selected text. Qt sends editingFinished on Enter or loss of focus, and
// neither happens here, so it is sent by hand.
void Types(TTrial& t, const char* field, const QString& text)
{
    auto& edit = ControlOf<QLineEdit>(t, field);
    edit.selectAll();
    edit.insert(text);
    Q_EMIT edit.editingFinished();
}

// Opens one file beside a second part of the same series and a stranger. The list then shows how
// far the search goes: 1 entry for N505, 2 for N322 and 3 for N507.
void OpensOneOfThree(TTrial& t)
{
    Beep("series/other.wav");
    Beep("series/part 2.wav");
    t.Open(Beep("series/part 1.wav"));
}

// The second picture is made first, so it is already beside the first when that one opens. Each
// type has a folder of its own, which leaves 2.png as the only neighbour.
TPreparation OpensPhoto(const QString& type)
{
    return [type](TTrial& t) {
        Media(type + "/2.png", "-f lavfi -i color=red:s=64x48 -frames 1");
        t.Open(Media(type + "/1." + type, "-f lavfi -i color=blue:s=64x48 -frames 1"));
    };
}

// The scene's tone of 440 Hz, five percent up. A moved pitch wavers too much to pass for a steady sound.
bool SoundsHigher(TTrial&)
{
    const HeardSound heard = SoundHeardNow(9600);
    // Dividing by 4 and doubling gives an even count, so both halves begin on the same channel:
    // 19202 samples give 9600.
    const size_t half = heard.Samples.size() / 4 * 2; // stereo
    const auto isHigher = [&](size_t from) {
        // Measures how much of one tone is in the samples: the sum is turned by the tone's angle
        // at each step, so only sound of that pitch adds up instead of cancelling. Steps of 2 keep
        // to one channel.
        const auto strength = [&](double tone) {
            std::complex<double> sum;
            for (size_t i = from; i < from + half; i += 2)
                sum = sum * std::polar(1.0, 2 * std::numbers::pi * tone / heard.Rate) + double(heard.Samples[i]);
            return std::abs(sum);
        };
        // 462 is 440 times 1.05. The fixed floor of 25 keeps silence from passing, and the factor
        // of 4 rules out sound that still holds the old tone.
        return strength(462) > 25 && strength(462) > 4 * strength(440);
    };
    // Where a seek joins two pieces of the old tone, they may cancel each other out, but not in both halves.
    return isHigher(0) && isHigher(half);
}

// Sets all three values at once; the rows then choose which are used. With N105 the next film must
// start at 70 or later.
void HasSkips(TTrial& t)
{
    TPlaybackOptions& options = t.Player.Playback->Options;
    options.SkipStartPos.Set(70);
    options.SkipPlayLength.Set(10);
    options.SkipEndPos.Set(110);
}

// The film stood at 20 before, so a place below 15 shows that it began anew and did not just go
// on.
const TDemand startsAgain = Becomes(
    [](TTrial& t) { return t.Player.Now.IsRunning && t.Player.Now.FileName.endsWith("b.mkv") && Position(t) < 15; });
const TDemand exits = Becomes([](TTrial& t) { return !t.Window.isVisible(); });
const TDemand isClosed = Becomes([](TTrial& t) { return t.Player.Now.FileName.isEmpty(); });
// Names c.mkv as well, since b.mkv could get past 70 by other means.
const TDemand startsLate = Both(Plays("c.mkv"), Becomes([](TTrial& t) { return Position(t) >= 70; }));

} // namespace

static const TActions playing("PlayControlMenu", [] {
    // Seeks with the default flags, unlike GoesTo. With AVI2 such a seek must land on 40.5 itself.
    const auto seeksAsMouse = [](TTrial& t) { t.Player.Playback->SeekTo(40 * second + second / 2); };
    return TActions::TTable {
        { "N36", Film, Plays("b.mkv") },
        { "N37", Film, isClosed },
        { "N1106", Film, IsAt(19.8) },
        { "N250", Film, IsAt(20.2) },
        { "N39", Film, Plays("a.mkv") },
        { "N40", Film, Plays("c.mkv") },
        { "N50 N281", Music, HasRate(950) },
        { "N52 N283", Music, HasRate(1050) },
        { "N51 N282 AudioTempoResetCmd", Music, HasRate(1000), After("N52") },
        { "N2833", Music, SoundChanges(), After("N52") },
        { "N311", Music, Becomes(SoundsHigher), After("N52") },
        { "N295", Film,
            AndAfter(
                [](TTrial& t) {
                    t.Fire("N40");
                    // Waits until the next film runs, so that N39 goes back from there. The place
                    // above 15 then shows that b.mkv resumed.
                    Until([&] { return t.Player.Now.IsRunning; });
                    t.Fire("N39");
                },
                Both(Plays("b.mkv"), Becomes([](TTrial& t) { return Position(t) > 15; }))) },
        { "AVI2", Film, AndAfter(seeksAsMouse, IsAt(40.5)) },
        { "AVI3", Film, AndAfter(GoesTo(30.5, "N511"), IsAt(35.5)) },
        { "SystemShutdownMenu", Idle, OpensWindow("PromptShutSystemForm"),
            [](TTrial& t) {
                // Sets the timer to the present second of the day, so it is due at once: one
                // o'clock at night would be 3600.
                t.Player.Options<TWindowOptions>().ShutdownTimerVal.Set(
                    QTime::currentTime().msecsSinceStartOfDay() / 1000);
            } },
    };
});

static const TActions moving("PlayMoveMenu", [] {
    // AVI3 must come before the seek, so that the start is 70 itself and each jump can be checked
    // to the second: N510 gives 65, N42 gives 40 and N44 gives 10.
    const TPreparation exactly = InTurn({ After("AVI3"), GoesTo(70) });
    // The message of N510 fits a film of 120 seconds, as 65 / 120 is 54 percent. By the same
    // length N48 goes to the half, 60, and N301 to three quarters, 90.
    return TActions::TTable {
        { "N510", Film, Both(IsAt(65), Says("[00:01:05 / 54%]")), exactly },
        { "N511", Film, IsAt(75), exactly },
        { "N511", Idle, Plays("2.png"), OpensPhoto("png") },
        { "N511", Idle, Plays("2.png"), OpensPhoto("webp") }, // a film of one picture
        { "N511", Idle, Plays("2.png"), OpensPhoto("avif") }, // for a second
        { "N42", Film, IsAt(40), exactly },
        { "N43", Film, IsAt(100), exactly },
        { "N44", Film, IsAt(10), exactly },
        { "N45", Film, IsAt(80), After("AVI3") },
        { "N1010 N47", Film, IsAt(0) },
        { "N1011", Film, IsAt(110),
            [](TTrial& t) {
                t.Fire("AVI3");
                // The jump is counted from the present place: 20 and 90 make the 110 demanded.
                t.Player.Playback->Options.Play4thSec.Set(90);
            } },
        { "N48", Film, IsAt(60), After("AVI3") },
        { "N301", Film, IsAt(90), After("AVI3") },
        { "N375", Film,
            Then(
                [](TTrial& t) {
                    // One minute and 2.6 seconds, so the field must take both the colon and the
                    // fraction to reach 62.6.
                    Types(t, "Target", "1:02.6");
                    Press(t, "OkButton");
                },
                IsAt(62.6)) },
    };
});

static const TActions repeating("RepeatPlayMenu", [] {
    // Only the start is typed. EndButton takes the present place, 20, which gives the part from 5
    // to 20.
    const auto editsPart = [](TTrial& t) {
        Types(t, "Start", "5");
        Press(t, "EndButton");
        Press(t, "Use");
    };
    // N377 starts from a part of 0 to 20 and a place at 50, and must make the next part, 20 to 50.
    // N420 must return to the start mark at 20.
    return TActions::TTable {
        { "N221", Film, AndAfter(GoesTo(30, "N222"), Repeats(20, 30)) },
        { "N222", Film, Repeats(10, 20), InTurn({ After("N221"), GoesTo(10) }) }, // B before A
        { "N378", Film, AndAfter(GoesTo(30, "N222 N223"), Repeats(0, 30)) },
        { "N223", Film, Repeats(0, 20), After("N378 N222") },
        { "N1014", Film, Repeats(-6, 4), GoesTo(4) },
        { "N377", Film, Repeats(20, 50), InTurn({ After("N222 N223"), GoesTo(50) }) },
        { "N420", Film, IsAt(20), InTurn({ After("N221"), GoesTo(50) }) },
        { "N19", Film, Then(editsPart, Repeats(5, 20)) },
    };
});

static const TActions modes("PlayModeMenu", [] {
    const TDemand asksToSwitchOff = OpensWindow("PromptShutSystemForm");
    // The film that follows b.mkv tells the direction: UpPlayMenu must lead on to c.mkv and
    // DownPlayMenu back to a.mkv. Rows about the end of the list use IsTheLast, since otherwise
    // c.mkv would come next.
    return TActions::TTable {
        { "UpPlayMenu PlayModeDirDown", Film, AtTheEnd(Plays("c.mkv")), After("DownPlayMenu") },
        { "DownPlayMenu N418 PlayModeDirUp", Film, AtTheEnd(Plays("a.mkv")) },
        { "RandomPlayMenu PlayModeDirRandom N293", Film, HasModes(2, 2) },
        { "N268 PlayModeDirRepeat", Film, AtTheEnd(startsAgain) },
        { "N268", Film, HasModes(0, 2), After("RandomPlayMenu N268") },
        { "N474", Film, AtTheEnd(exits) },
        { "N476", Film, AtTheEnd(asksToSwitchOff) },
        { "N6 PlayModeAlbumNext", Film, HasModes(0, 0) },
        { "N7 N292 PlayModeAlbumRepeat", Film, AtTheEnd(startsAgain), IsTheLast },
        { "PlayModeAlbumRepeat", Film, HasModes(2, 2),
            After("RandomPlayMenu PlayModeAlbumRepeat PlayModeAlbumRepeat") },
        { "PlayModeAlbumRepeat", Film, HasModes(0, 2), After("N268 PlayModeAlbumRepeat") },
        { "N11 PlayModeAlbumNone", Film,
            AtTheEnd(Becomes([](TTrial& t) { return t.Player.Now.IsPaused && Position(t) == 0; })),
            InTurn({ IsTheLast, After("N286") }) },
        { "N14 N419 PlayModeAlbumExit", Film, AtTheEnd(exits), IsTheLast },
        { "N16 PlayModeAlbumPowerOff", Film, AtTheEnd(asksToSwitchOff), IsTheLast },
        { "N286 PlayModeAlbumFileClose", Film, AtTheEnd(isClosed), IsTheLast },
    };
});

static const TActions skipping("PlaySkipMenu", [] {
    const auto setsSkip = [](TTrial& t) {
        ControlOf<QComboBox>(t, "Mode").setCurrentIndex(TPlaybackOptions::SkipStart);
        ControlOf<QSpinBox>(t, "StartPos").setValue(70);
        Press(t, "OkButton");
        // The next film is opened after the window has been agreed to, because a skip at the start
        // shows only in a film that begins later.
        t.Fire("N40");
    };
    // Leaves b.mkv alone in the list like IsTheLast, but keeps the search for neighbours on. N506
    // is fired in the preparation and again by the row, after which N40 must still find c.mkv.
    const auto isAlone = [](TTrial& t) { t.Player.PlayList->RemoveEntries({ 0, 2 }); };
    return TActions::TTable {
        { "N105", Film, AndAfter(After("N40"), startsLate), HasSkips },
        { "N232 N168", Film, Plays("c.mkv"), HasSkips },
        { "N217", Film, Then(setsSkip, startsLate) },
        { "N505", Idle, AndAfter(OpensOneOfThree, Lists(1)) },
        { "N322", Idle, AndAfter(OpensOneOfThree, Lists(2)), After("N505") },
        { "N507", Idle, AndAfter(OpensOneOfThree, Lists(3)) },
        { "N506", Film, AndAfter(After("N40"), Plays("c.mkv")), InTurn({ isAlone, After("N506") }) },
    };
});
