// A part of the item, again and again.
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "forms/tools/RepeatMagForm.h"
#include "menus/CaptionMenus.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"

namespace {

constexpr TMessage fastRepeatStr { "FastRepeatStr", "마지막 %d초 반복" };

void SetPointA(TPlayback& playback, TNowPlaying&)
{
    playback.RepeatCount = playback.Options.NorRepeatCnt;
    playback.ABRepeatCommand(TPlayback::SetRepeatStart, playback.GetMediaPosition());
}

// With "AutoRepeatStart" one key both begins and ends the repeating.
void SetPointB(TPlayback& playback, TNowPlaying& now)
{
    Time end = playback.GetMediaPosition();
    if (end < now.RepeatStart)
        std::swap(end, now.RepeatStart);
    playback.RepeatCount = playback.Options.NorRepeatCnt;
    if (!playback.Options.AutoRepeatStart || !now.IsRepeating)
        playback.ABRepeatCommand(TPlayback::SetRepeatEnd, end);
    if (playback.Options.AutoRepeatStart)
        playback.ABRepeatCommand(TPlayback::ToggleRepeat);
}

void ToggleRepeat(TPlayback& playback, TNowPlaying&)
{
    playback.RepeatCount = playback.Options.NorRepeatCnt;
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
}

void RepeatLastSeconds(TPlayback& playback, TNowPlaying& now)
{
    if (now.IsRepeating)
        playback.ABRepeatCommand(TPlayback::ToggleRepeat);
    now.RepeatEnd = playback.GetMediaPosition();
    now.RepeatStart = now.RepeatEnd - playback.Options.FastRepeatTime * second;
    playback.RepeatCount = playback.Options.FastRepeatCnt;
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
}

void RepeatFromOldEnd(TPlayback& playback, TNowPlaying& now)
{
    if (now.IsRepeating)
        return;
    if (now.RepeatEnd > 0)
        now.RepeatStart = now.RepeatEnd;
    if (now.RepeatStart < playback.GetMediaPosition())
        SetPointB(playback, now);
}

void GoToPointA(TPlayback& playback, TNowPlaying& now)
{
    if (now.RepeatStart > 0)
        playback.SeekTo(now.RepeatStart, { true, false });
}

} // namespace

TMenuNode RepeatPlayMenu(TPlayer& player)
{
    TPlaybackOptions& options = player.Playback->Options;
    const auto row = [&player](const char* name, const char* caption, const char* keys,
                         void (*action)(TPlayback&, TNowPlaying&)) {
        return Item(name, caption, keys, [&player, action] {
            action(*player.Playback, player.Now);
        }).EnabledIf([&player] { return player.Playback->GetMediaDuration() > 0; });
    };
    return Menu("RepeatPlayMenu", "구간 반복",
        {
            row("N221", "시작점(A) 설정", "I", SetPointA),
            row("N222", "종료점(B) 설정", "O", SetPointB).OncePerPress(),
            row("N223", "구간 반복 사용", "L", ToggleRepeat).OncePerPress().CheckedIf([&player] {
                return player.Now.IsRepeating;
            }),
            Line(),
            row("N1014", "", "", RepeatLastSeconds).Titled([&options] {
                return fastRepeatStr.With(int(options.FastRepeatTime));
            }),
            RepeatCaptionRow(player),
            row("N377", "이전 종료점부터 여기까지", "", RepeatFromOldEnd),
            row("N420", "시작점(A)으로 이동", "", GoToPointA),
            Line(),
            Item("N378", "종료점을 정하면 바로 반복", {},
                [&options] { options.AutoRepeatStart.Set(!options.AutoRepeatStart); })
                .CheckedIf([&options] { return bool(options.AutoRepeatStart); }),
            Item("N19", "구간 반복 설정...", {}, [&player] { ShowToolWindow<TRepeatMagForm>(player); }),
        });
}
