// Moving through an item by its subtitles.
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "menus/CaptionMenus.h"

namespace {

constexpr TMessageArray captionGotoMsg { "CaptionGotoMsg", "이전 자막으로 이동합니다.", "다음 자막으로 이동합니다." };

void RepeatBetween(TPlayer& player, Time start, Time end)
{
    player.Now.RepeatStart = start;
    player.Now.RepeatEnd = end;
    player.Playback->RepeatCount = player.Playback->Options.CapRepeatCnt;
    player.Playback->RepeatPasses = 0;
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

// A part that is repeated follows.
void Jump(TPlayer& player, int step)
{
    const auto line = player.Subtitles->LineTimes(step);
    if (!line)
        return;
    if (player.Now.IsRepeating)
        RepeatBetween(player, line->first, line->second);
    player.Playback->SeekTo(line->first, { true, false });
    player.Host->ShowMessage(captionGotoMsg[step > 0]);
}

void ToggleLineRepeat(TPlayer& player)
{
    if (player.Now.IsRepeating) {
        player.Now.RepeatStart = player.Now.RepeatEnd = 0;
        return player.Playback->ABRepeatCommand(TPlayback::ToggleRepeat);
    }
    const auto line = player.Subtitles->LineTimes(0);
    const Time start = line ? line->first : player.Playback->GetMediaPosition();
    player.Now.IsRepeating = true; // without a seek: the line is heard to its end first
    RepeatBetween(player, start, line ? line->second : start + 10 * second);
    player.Host->ShowMessage(Texts::UseRepeatOnMsg);
}

} // namespace

TMenuNode CaptionJumpRow(TPlayer& player, int step)
{
    const auto jump = [&player, step] { player.Subtitles->FindLine(step, [&player, step] { Jump(player, step); }); };
    TMenuNode row = step < 0 ? Item("N125", "이전 자막 위치로", "Alt+Left", jump)
                             : Item("N126", "다음 자막 위치로", "Alt+Right", jump);
    return std::move(row).EnabledIf([&player] { return player.Now.CanSeek && player.Subtitles->HasSubtitles(); });
}

TMenuNode RepeatCaptionRow(TPlayer& player)
{
    return Item("N355", "현재 자막 반복", {}, [&player] { ToggleLineRepeat(player); }).EnabledIf([&player] {
        return player.Playback->GetMediaDuration() > 0;
    });
}
