// What follows an item, and what follows the last one.
#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "menus/GeneralMenus.h"

namespace {

constexpr TMessageArray playNextModeMsg { "PlayNextModeMsg", "목록을 아래로 차례대로 재생합니다.",
    "목록을 위로 차례대로 재생합니다.", "무작위로 재생합니다.", "현재 파일을 반복합니다.",
    "이 파일이 끝나면 프로그램을 종료합니다.", "이 파일이 끝나면 시스템을 종료합니다." };
constexpr TMessageArray afterListMsg { "CompOperationMsg", "목록이 끝나면 다음 목록을 재생합니다.",
    "목록이 끝나면 처음부터 반복합니다.", "목록이 끝나면 멈춥니다.", "목록이 끝나면 프로그램을 종료합니다.",
    "목록이 끝나면 시스템을 종료합니다.", "목록이 끝나면 파일을 닫습니다." };

constexpr int modeCount = 6; // of either kind

void SetDirMode(TPlayer& player, int mode)
{
    player.Playback->SetDirPlayMode(TPlayback::TDirPlayMode(mode));
    player.Host->ShowMessage(playNextModeMsg[mode]);
}

void SetAlbumMode(TPlayer& player, int mode)
{
    player.Playback->SetAlbumPlayMode(TPlayback::TAlbumPlayMode(mode));
    player.Host->ShowMessage(afterListMsg[mode]);
}

void ChooseDirMode(TPlayer& player, int mode)
{
    SetDirMode(player, player.Playback->GetDirPlayMode() == mode ? 0 : mode);
}

void ChooseAlbumMode(TPlayer& player, int mode)
{
    SetAlbumMode(player, player.Playback->GetAlbumPlayMode() == mode ? 0 : mode);
}

// One button leads round: repeat the list, repeat the item, repeat nothing.
void CycleRepeating(TPlayer& player)
{
    TPlayback& playback = *player.Playback;
    TOption<int>& before = player.Options<TCommandOptions>().OldNextMode[playback.IsSound()];
    if (playback.GetAlbumPlayMode() != TPlayback::RepeatAlbum) {
        SetAlbumMode(player, TPlayback::RepeatAlbum);
    } else if (playback.GetDirPlayMode() != TPlayback::RepeatItem) {
        before.Set(playback.GetDirPlayMode());
        if (before >= TPlayback::ExitAfterItem) // that is meant for this run only
            before.Set(TPlayback::PlayDown);
        SetDirMode(player, TPlayback::RepeatItem);
    } else {
        playback.SetDirPlayMode(before >= 0 ? TPlayback::TDirPlayMode(int(before)) : TPlayback::PlayDown);
        before.Set(-1);
        SetAlbumMode(player, TPlayback::StopAtEnd);
    }
}

// A skin's buttons don't all go back as the rows do.
void AddModeCommands(TPlayer& player)
{
    const auto next = [&player](QStringView name, int mode, void (*choose)(TPlayer&, int)) {
        player.Commands->Add(name,
            { [&player, mode, choose] { choose(player, mode); },
                [&player, mode] { return player.Playback->GetDirPlayMode() == mode; } });
    };
    next(u"PlayModeDirDown", TPlayback::PlayDown, SetDirMode);
    next(u"PlayModeDirUp", TPlayback::PlayUp, SetDirMode);
    next(u"PlayModeDirRandom", TPlayback::PlayRandom, ChooseDirMode);
    next(u"PlayModeDirRepeat", TPlayback::RepeatItem, ChooseDirMode);

    const auto atEnd = [&player](QStringView name, int mode, TMenuNode::TAction own = {}) {
        player.Commands->Add(name,
            { own ? own : [&player, mode] { SetAlbumMode(player, mode); },
                [&player, mode] { return player.Playback->GetAlbumPlayMode() == mode; } });
    };
    atEnd(u"PlayModeAlbumNext", TPlayback::NextAlbum, [&player] {
        const bool isOn = player.Playback->GetAlbumPlayMode() == TPlayback::NextAlbum;
        SetAlbumMode(player, isOn ? TPlayback::StopAtEnd : TPlayback::NextAlbum);
    });
    atEnd(u"PlayModeAlbumRepeat", TPlayback::RepeatAlbum, [&player] { CycleRepeating(player); });
    atEnd(u"PlayModeAlbumNone", TPlayback::StopAtEnd);
    atEnd(u"PlayModeAlbumExit", TPlayback::ExitAtEnd);
    atEnd(u"PlayModeAlbumPowerOff", TPlayback::PowerOffAtEnd);
    atEnd(u"PlayModeAlbumFileClose", TPlayback::CloseAtEnd);
}

TMenuNode OneOfSeveral(TMenuNode row)
{
    row.IsRadio = true;
    return row;
}

} // namespace

TMenuNode DirPlayModeRow(TPlayer& player, const QString& name, const QString& caption, int mode)
{
    return Item(name, caption, {}, [&player, mode] { ChooseDirMode(player, mode); }).CheckedIf([&player, mode] {
        return player.Playback->GetDirPlayMode() == mode;
    });
}

TMenuNode AlbumPlayModeRow(TPlayer& player, const QString& name, const QString& caption, int mode)
{
    return Item(name, caption, {}, [&player, mode] { ChooseAlbumMode(player, mode); }).CheckedIf([&player, mode] {
        return player.Playback->GetAlbumPlayMode() == mode;
    });
}

TMenuNode PlayModeMenu(TPlayer& player)
{
    const auto next = [&](const char* name, const char* caption, TPlayback::TDirPlayMode mode) {
        return OneOfSeveral(DirPlayModeRow(player, name, caption, mode));
    };
    const auto atEnd = [&](const char* name, const char* caption, TPlayback::TAlbumPlayMode mode) {
        return OneOfSeveral(AlbumPlayModeRow(player, name, caption, mode));
    };
    AddModeCommands(player);
    return Menu("PlayModeMenu", "재생 순서",
        {
            Item("N418", "파일이 끝나면 할 일 바꾸기", {},
                [&player] { ChooseDirMode(player, (player.Playback->GetDirPlayMode() + 1) % modeCount); }),
            next("UpPlayMenu", "아래로 차례대로", TPlayback::PlayDown),
            next("DownPlayMenu", "위로 차례대로", TPlayback::PlayUp),
            next("RandomPlayMenu", "무작위로", TPlayback::PlayRandom),
            next("N268", "현재 파일 반복", TPlayback::RepeatItem),
            next("N474", "프로그램 종료", TPlayback::ExitAfterItem),
            next("N476", "시스템 종료", TPlayback::PowerOffAfterItem),
            Line(),
            Item("N419", "목록이 끝나면 할 일 바꾸기", {},
                [&player] { ChooseAlbumMode(player, (player.Playback->GetAlbumPlayMode() + 1) % modeCount); }),
            atEnd("N6", "다음 목록", TPlayback::NextAlbum),
            atEnd("N7", "처음부터 반복", TPlayback::RepeatAlbum),
            atEnd("N11", "멈춤", TPlayback::StopAtEnd),
            atEnd("N14", "프로그램 종료", TPlayback::ExitAtEnd),
            atEnd("N16", "시스템 종료", TPlayback::PowerOffAtEnd),
            atEnd("N286", "파일 닫기", TPlayback::CloseAtEnd),
        });
}
