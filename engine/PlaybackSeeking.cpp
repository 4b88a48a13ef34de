// Places in the item: seeking, A-B repeat, skipped ends.
#include "audio/SoundOutlets.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/NextSong.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/text/FileName.h"
#include "playlist/PlayList.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr TMessage repeatStartMsg { "RepeatStartMsg", "구간 반복 시작점: %s" };
constexpr TMessage repeatEndMsg { "RepeatEndMsg", "구간 반복 종료점: %s" };
constexpr TMessage useRepeatOffMsg { "UseRepeatOffMsg", "구간 반복을 끝냅니다." };
constexpr TMessage goesOnFromMsg { "GoesOnFromMsg", "%s부터 재생합니다." };

constexpr size_t fewKeyFrames = 3; // with no more than these a seek would hardly move
constexpr int stepPause = 400;     // ms, after which steps are small again
constexpr int mostForExact = 500;  // ms
constexpr int mostFrames = 3;      // that wait to be stepped while a key is held

} // namespace

void TPlayback::LeavePlace()
{
    hasEnded = WasSeen = false;
    lastSeekTarget.reset();
    wantedPlace.reset();
    exactTimer.stop();
}

void TPlayback::MoveTo(Time position, FilterGraph::SeekTo how)
{
    LeavePlace();
    if (how == FilterGraph::SeekTo::Exactly)
        wantedPlace = position;
    player.Listeners.Tell(&TPlayerListener::Seeks, std::max<Time>(position, 0));
    transport->Seek(position, how);
}

Time TPlayback::SeekTo(Time position, TSeeking how)
{
    if (!graph || player.Now.IsOpening)
        return 0;
    // A match on the air may have begun long before it was joined. Other sources stop at their start.
    const bool mayHaveBegunBefore = rangeStart == 0 && IsWebAddress(player.Now.FileName);
    position = mayHaveBegunBefore ? position : std::max<Time>(position, 0) + rangeStart;
    if (const Time duration = transport->Duration(); duration > 0)
        position = std::min(position, duration);
    if (rangeEnd > 0) // behind it the next song of an album would begin in its middle
        position = std::min(position, rangeEnd);
    if (ShowsEnd()) // a seek would show nothing so
        (void)graph->Pause();

    const TKeyFrame frame = KeyFrameFor(position, how);
    if (frame == keyFrames.end()) {
        MoveTo(position);
        return position - rangeStart;
    }
    const bool isChosen = !how.IsDragged && !how.ToKeyFrames; // a place that a person looks for
    if (const Time gap = std::abs(position - *frame); isChosen && gap < tooLongGap) {
        MoveTo(position);
        exactTimer.start(mostForExact);
        return position - rangeStart;
    }
    if (*frame != 0 && lastSeekTarget == *frame) // it is on its way there
        return *frame - rangeStart;
    // A key frame beside that way would lead against the direction of the seek.
    const Time from = transport->Position();
    const bool isForward = position > from && *frame > from, isBack = position < from && *frame < from;
    if (isForward || isBack) {
        MoveToKeyFrame(frame, isForward);
        return *frame - rangeStart;
    }
    // While a bar is dragged the film would run on from there, and the next seek lead back to the key frame.
    if (!how.IsDragged || player.Now.IsPaused)
        MoveTo(position);
    return position - rangeStart;
}

// What lies between the key frame and the chosen place takes too long to decode. Once, a drive may have had to wake up.
void TPlayback::GiveUpExactness()
{
    if (!graph || !wantedPlace || graph->Settle(0)) {
        wasTooLong = false;
        return;
    }
    const TKeyFrame frame = KeyFrameFor(*wantedPlace, {});
    if (frame == keyFrames.end() || *frame == *wantedPlace) // nothing lies between them
        return;
    if (std::exchange(wasTooLong, true))
        tooLongGap = *wantedPlace - *frame;
    MoveToKeyFrame(frame, false);
    host.ShowMessage(goesOnFromMsg.With(FormatSecondsText((*frame - rangeStart) / second)));
}

// A key frame is shown at once; what lies between two of them has to be decoded first.
TPlayback::TKeyFrame TPlayback::KeyFrameFor(Time position, const TSeeking& how) const
{
    const bool isExact = !how.ToKeyFrames.value_or(Options.UseAVIKeyFrame) || player.Now.IsRepeating;
    if (isExact || !IsAmongKeyFrames(position))
        return keyFrames.end();
    if (!how.SnapBack)
        return std::upper_bound(keyFrames.begin(), keyFrames.end(), position);
    const bool isChosen = !how.IsDragged && !how.ToKeyFrames; // it may be a key frame itself
    const auto behind = isChosen ? std::upper_bound(keyFrames.begin(), keyFrames.end(), position)
                                 : std::lower_bound(keyFrames.begin(), keyFrames.end(), position);
    return behind == keyFrames.begin() ? behind : std::prev(behind);
}

// The list may be off by the delay of decoding, so the graph looks for the key frame from a place beside it.
void TPlayback::MoveToKeyFrame(TKeyFrame frame, bool isForward)
{
    constexpr Time farthest = second / 5;
    const Time target = *frame;
    if (isForward) {
        const Time gap = frame == keyFrames.begin() ? 0 : target - *std::prev(frame);
        MoveTo(target - std::min(gap / 2, farthest), FilterGraph::SeekTo::NextKeyFrame);
    } else {
        const Time next = std::next(frame) == keyFrames.end() ? transport->Duration() : *std::next(frame);
        MoveTo(target + std::clamp<Time>((next - target) / 2, 0, farthest), FilterGraph::SeekTo::KeyFrame);
    }
    lastSeekTarget = target;
}

// A file without a list of its own gives only the key frames of its start.
bool TPlayback::IsAmongKeyFrames(Time position) const
{
    if (keyFrames.size() <= fewKeyFrames)
        return false;
    Time longestGap = 0;
    for (size_t i = 1; i < keyFrames.size() && position > keyFrames.back(); i++)
        longestGap = std::max(longestGap, keyFrames[i] - keyFrames[i - 1]);
    return position <= keyFrames.back() + longestGap;
}

// The last picture stays there, while the graph is ready to begin anew.
bool TPlayback::ShowsEnd() const { return player.Now.IsPaused && RestsAfterEnd(*graph); }

void TPlayback::SeekBy(Time by, TSeeking how)
{
    const Time duration = GetMediaDuration();
    if (duration <= 0 || (by > 0 && ShowsEnd())) // nothing lies behind it, and play shall begin anew
        return;
    SeekTo((ShowsEnd() ? duration : GetMediaPosition()) + by, how);
}

void TPlayback::SeekMedia(TPlace place)
{
    const Time duration = GetMediaDuration();
    if (duration > 0)
        SeekTo(place == AtStart     ? 0
                : place == InMiddle ? duration / 2
                                    : duration - 30 * second,
            { true, bool(Options.UseDirKeyFrame) });
}

void TPlayback::StepFrames(int frames)
{
    if (player.Now.FrameRate <= 0 || GetMediaDuration() <= 0)
        return;
    if (player.Now.IsRunning)
        PausePlayback();
    framesLeft = std::clamp(framesLeft + frames, -mostFrames, mostFrames);
    MakeSteps();
}

void TPlayback::MakeSteps()
{
    constexpr int soon = 5, whenAtRest = 250; // ms
    if (!graph || !player.Now.IsPaused) {
        framesLeft = 0;
        return;
    }
    const int step = std::clamp(framesLeft, -1, 1);
    const bool isAtRest = graph->Settle(0);
    const Time position = graph->Position();
    IVideoFrameStep* pictures = RestsAfterEnd(*graph) ? nullptr : GetVideoTransform(player);
    // A disc leaps in its own time, and would be asked again and again meanwhile.
    const bool canReadAgain = player.Now.CanSeek && !player.Now.IsDisc;
    const bool isAnew = isAtRest && step > 0 && canReadAgain && pictures && pictures->LacksNext();
    std::optional<Time> place;
    if (isAtRest)
        place = pictures ? pictures->PlaceAfter(isAnew ? IVideoFrameStep::Stay : IVideoFrameStep::TStep(step))
                         : std::optional(position + Time(step * double(second) / player.Now.FrameRate));
    if (!place || isAnew) {
        if (place)
            (void)graph->Seek(*place);
        frameTimer.start(soon);
        return;
    }
    framesLeft -= step;
    if (step > 0 && pictures && pictures->StepOn()) {
        LeavePlace();
        player.Listeners.Tell(&TPlayerListener::StepsOn, *place);
    } else if (const Time by = *place - position; std::abs(by) > millisecond / 10) {
        SeekBy(by, { true, false });
    }
    // Only the seek back finds out where the picture begins, and that is where it shall stand.
    if (step)
        frameTimer.start(framesLeft ? soon : whenAtRest);
}

int TPlayback::AcceleratedStep(int seconds)
{
    const bool goesOn = Options.UseIncSeeking && sinceStep.isValid() && sinceStep.elapsed() <= stepPause;
    acceleratedStep = goesOn ? acceleratedStep + seconds : seconds;
    sinceStep.start();
    return acceleratedStep ? acceleratedStep : seconds;
}

// ---- A-B repeat -----------------------------------------------------------------------------------

void TPlayback::ABRepeatCommand(TRepeatCommand command, Time position)
{
    if (GetMediaDuration() <= 0)
        return;
    TNowPlaying& now = player.Now;
    switch (command) {
    case SetRepeatStart:
        now.RepeatStart = position;
        host.ShowMessage(repeatStartMsg.With(FormatSecondsText(position / second)));
        break;
    case SetRepeatEnd:
        now.RepeatEnd = position;
        host.ShowMessage(repeatEndMsg.With(FormatSecondsText(position / second)));
        break;
    case ToggleRepeat:
        now.IsRepeating = !now.IsRepeating;
        RepeatPasses = 0;
        host.ShowMessage(now.IsRepeating ? Texts::UseRepeatOnMsg : useRepeatOffMsg);
        if (now.IsRepeating)
            SeekTo(now.RepeatStart);
        break;
    }
    MuteBehindEnd();
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

// An end that isn't behind the start counts as not set: the item would never get away from there.
bool TPlayback::HasRepeatEnd() const { return player.Now.IsRepeating && player.Now.RepeatEnd > player.Now.RepeatStart; }

// At the end of the repeated part. False: that was the last pass.
bool TPlayback::RepeatPart()
{
    if (++RepeatPasses >= RepeatCount) {
        ABRepeatCommand(ToggleRepeat);
    } else {
        if (!player.Now.IsDisc) // it counts its time by itself
            player.Renderers->Effects.Outlets().KeepUntil(rangeStart + player.Now.RepeatEnd);
        SeekTo(player.Now.RepeatStart);
    }
    return player.Now.IsRepeating;
}

// What was wanted may not have come yet, or the file may end before it. The message of the seek named it all the same.
void TPlayback::CheckPlace()
{
    constexpr Time farBefore = 3 * second;
    if (!wantedPlace || !graph->Settle(0))
        return;
    const Time wanted = *std::exchange(wantedPlace, {});
    if (const Time position = GetMediaPosition(); position + rangeStart < wanted - farBefore)
        host.ShowMessage(goesOnFromMsg.With(FormatSecondsText(position / second)));
}

// The next song of a CUE sheet follows in the same file, and nothing is left out between them.
bool TPlayback::GoesOnBehindRange() const
{
    TOpenRequest next;
    next.FileName = player.PlayList->NextEntry().FileName;
    SplitRange(next);
    return next.RangeStart > 0 && next.RangeStart == rangeEnd && next.FileName == player.Now.FileName
        && PlayedEnd() == GetMediaDuration() && PlayedStart() == 0;
}

// Before the jump away from an end comes, the device has been given what lies behind it.
void TPlayback::MuteBehindEnd()
{
    if (wantedPlace) // what may still sound has an end of its own
        return;
    const bool comesBack = HasRepeatEnd() && RepeatPasses + 1 < RepeatCount; // the last pass goes on behind the part
    const Time end = comesBack ? player.Now.RepeatEnd : PlayedEnd();
    const bool isLeft = end > 0 && !IgnoresEnds && (comesBack || !GoesOnBehindRange());
    for (const auto& renderer : ListFiltersByInterface<SoundRenderer>(*graph))
        renderer->MuteFrom(isLeft && !player.Now.IsDisc ? rangeStart + end : 0); // a disc counts its time by itself
}

void TPlayback::CheckPosition()
{
    TNowPlaying& now = player.Now;
    if (!graph || now.IsOpening)
        return;
    lastSeekTarget.reset();
    CheckPlace();
    MuteBehindEnd();
    if (HasRepeatEnd() && !IgnoresEnds) {
        // The next pass is heard a moment after it is asked for. Who dances to it keeps the beat. Without sound, the
        // last picture of the part counts, which takes less than that moment.
        constexpr Time soon = 200 * millisecond;
        const Time untilHeard = (now.Sound.Type.isEmpty() ? 5 : 50) * millisecond;
        const double rate = graph->Rate();
        const Time left = Time(double(now.RepeatEnd - GetMediaPosition()) / rate);
        const Time half = Time(double(now.RepeatEnd - now.RepeatStart) / rate / 2); // of a very short one is heard too
        const Time wait = now.IsRunning ? left - std::min(untilHeard, half) : left;
        if (wait < 0)
            RepeatPart();
        else if (now.IsRunning && wait < soon)
            endTimer.start(int(wait / millisecond) + 1);
    }
    now.Position = ShowsEnd() ? GetMediaDuration() : GetMediaPosition();
    now.Duration = GetMediaDuration();
    now.CanSeek = transport->CanSeek() && now.Duration > 0;
    player.Opening->NextSong().LookAhead();
    CheckStill();
}

// ---- ends that aren't played ----------------------------------------------------------------------

void TPlayback::PlayRange(Time start, Time end, Time position)
{
    const bool wasWhole = PlayedEnd() == GetMediaDuration(); // else what was skipped would be heard now
    const bool goesOn = hasEnded && wasWhole && position == 0 && start == rangeEnd && player.Now.IsRunning;
    SetRange(start, end);
    if (position == 0)
        position = PlayedStart();
    if (!goesOn || position > 0) // else without a gap
        SeekTo(position, { true, false });
    ResumePlayback();
}

Time TPlayback::PlayedStart() const
{
    const bool skips =
        Options.SkipStarModet == TPlaybackOptions::SkipStart && (!IsSound() || !Options.UseSkipOnlyVideo);
    const Time start = skips ? Options.SkipStartPos * second : 0;
    const Time end = GetMediaDuration() - (Options.UseSkipEnd ? Options.SkipEndPos * second : 0);
    return start < end ? start : 0; // nothing would be left of a short one
}

// 0: the file's own.
Time TPlayback::PlayedEnd() const
{
    const bool skips = !IsSound() || !Options.UseSkipOnlyVideo;
    const Time whole = rangeEnd > 0 && graph ? transport->Duration() : 0; // 0: unknown
    Time end = rangeEnd > 0 && (whole <= 0 || rangeEnd < whole) ? GetMediaDuration() : 0;
    if (skips && Options.SkipStarModet == TPlaybackOptions::PlayStartOnly && Options.SkipPlayLength > 0)
        end = end > 0 ? std::min(end, Options.SkipPlayLength * second) : Options.SkipPlayLength * second;
    if (skips && Options.UseSkipEnd && Options.SkipEndPos > 0 && !guessesLength)
        end = (end > 0 ? end : GetMediaDuration()) - Options.SkipEndPos * second;
    return end;
}

bool TPlayback::PlaysToItsEnd() const
{
    return !HasRepeatEnd() && !IgnoresEnds && PlayedEnd() <= 0 && GetDirPlayMode() <= RepeatItem;
}

void TPlayback::CheckSkippedEnd()
{
    const bool isReplaced = player.Now.IsOpening || player.Opening->IsUnderWay();
    const Time end = graph && !isReplaced && !IgnoresEnds ? PlayedEnd() : 0;
    if (end <= 0)
        return;
    if (const Time left = end - GetMediaPosition(); left > 0) {
        const Time wait = Time(double(left) / graph->Rate());
        if (player.Now.IsRunning && wait < second)
            endTimer.start(int(wait / millisecond) + 1);
        return;
    }
    if (!HasRange())
        MoveTo(0); // it counts as seen
    PlaybackEnded();
    if (graph && hasEnded) // nothing has taken its place
        MoveTo(rangeStart);
}
