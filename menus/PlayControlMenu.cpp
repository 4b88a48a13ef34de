#include "audio/AudioOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/ShortCut.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/discs/DvdOpening.h"
#include "forms/tools/AutoSkipForm.h"
#include "forms/tools/PlayPositionForm.h"
#include "menus/CaptionMenus.h"
#include "menus/GeneralMenus.h"
#include "menus/SoundSyncMenu.h"
#include "menus/SpecialRows.h"
#include "platform/disc/DvdNavigator.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "skin/SkinHost.h"
#include "skin/window/WindowOptions.h"

namespace {

constexpr TMessage shutdownTimerStr { "ShutdownTimerStr", "%.2d:%.2d:%.2d에 시스템 종료" };
// The first two follow a duration: "5초 뒤로".
constexpr TMessageArray playSeekMsg { "PlaySeekMsg", " 뒤로", " 앞으로", "처음으로 이동합니다.", "중간으로 이동합니다.",
    "끝부분으로 이동합니다." };
constexpr TMessageArray startSkipModeMsg { "StartSkipModeMsg", "파일을 처음부터 재생합니다.", "시작 부분을 건너뜁니다.",
    "앞부분만 재생합니다." };
constexpr TMessageArray openWithFileModeMsg { "OpenWithFileModeMsg", "선택한 파일만 엽니다.",
    "이름이 비슷한 파일을 함께 엽니다.", "폴더의 모든 파일을 함께 엽니다." };

constexpr int rateStep = 50; // thousandths

TMenuNode::TQuestion CanSeek(const TPlayer& player)
{
    return [&now = player.Now] { return now.CanSeek && !now.IsOpening; };
}

// ---- moving ---------------------------------------------------------------------------------------

TMenuNode SeekStep(TPlayer& player, const char* name, const char* keys, const TOption<int>& seconds, int sign)
{
    const bool isBack = sign < 0;
    // One that moves has a length, and more than one picture.
    const auto isPhoto = [&player] {
        return (player.Now.Duration < second || player.Playback->IsStill()) && IsPhoto(player.Now.FileName);
    };
    const auto seek = [&player, &seconds, isBack, isPhoto] {
        TPlayback& playback = *player.Playback;
        if (isPhoto()) // has no later place, and people leaf through photos with the arrows
            return playback.ExecutePlayControl(isBack ? TPlayback::PreviousControl : TPlayback::NextControl);
        const int step = playback.AcceleratedStep(isBack ? -seconds : seconds);
        // While a key is held, pictures follow each other only where they needn't be waited for.
        playback.SeekBy(step * second, { isBack, playback.Options.UseDirKeyFrame || IsKeyHeld() });
        player.Host->ShowMessage(
            FormatMinSecText(std::abs(step)) + playSeekMsg[!isBack].Text() + playback.PositionTitleText());
        if (playback.Options.UseIncSeeking) { // the steps outrun the heartbeat
            playback.CheckPosition();
            player.Skin->Heartbeat();
        }
    };
    const auto canGo = [isPhoto, canSeek = CanSeek(player)] { return isPhoto() || canSeek(); };
    return Item(name, {}, keys, seek).EnabledIf(canGo).Titled([&seconds, isBack] {
        return FormatMinSecText(seconds) + playSeekMsg[!isBack].Text();
    });
}

TMenuNode PlayMoveMenu(TPlayer& player)
{
    const TPlaybackOptions& options = player.Playback->Options;
    const auto place = [&player](const char* name, const char* caption, const char* keys, TPlayback::TPlace where) {
        const auto seek = [&player, where] {
            player.Host->ShowMessage(playSeekMsg[2 + where]);
            player.Playback->SeekMedia(where);
        };
        return Item(name, caption, keys, seek).EnabledIf(CanSeek(player));
    };
    return Menu("PlayMoveMenu", "이동",
        {
            SeekStep(player, "N510", "Left", options.Play1stSec, -1),
            SeekStep(player, "N511", "Right", options.Play1stSec, 1),
            SeekStep(player, "N42", "Ctrl+Left", options.Play2ndSec, -1),
            SeekStep(player, "N43", "Ctrl+Right", options.Play2ndSec, 1),
            SeekStep(player, "N44", "Shift+Left", options.Play3rdSec, -1),
            SeekStep(player, "N45", "Shift+Right", options.Play3rdSec, 1),
            SeekStep(player, "N1010", "Ctrl+Shift+Left", options.Play4thSec, -1),
            SeekStep(player, "N1011", "Ctrl+Shift+Right", options.Play4thSec, 1),
            CaptionJumpRow(player, -1),
            CaptionJumpRow(player, 1),
            Line(),
            place("N47", "처음으로", "Home", TPlayback::AtStart),
            place("N48", "중간으로", "", TPlayback::InMiddle),
            place("N301", "끝부분으로", "End", TPlayback::NearEnd),
            Item("N375", "시간으로 이동...", "Ctrl+J", [&player] { ShowToolWindow<TPlayPositionForm>(player); }),
        });
}

// ---- what plays of a file, and with it ------------------------------------------------------------

TMenuNode PlaySkipMenu(TPlayer& player)
{
    TPlaybackOptions& options = player.Playback->Options;
    const auto start = [&](const char* name, const char* caption, TPlaybackOptions::TSkipStart mode) {
        const auto choose = [&player, &options, mode] {
            options.SkipStarModet.Set(
                options.SkipStarModet == TPlaybackOptions::PlayAll ? mode : TPlaybackOptions::PlayAll);
            player.Host->ShowMessage(startSkipModeMsg[options.SkipStarModet]);
        };
        return Item(name, caption, {}, choose).CheckedIf([&options, mode] { return options.SkipStarModet == mode; });
    };
    return Menu("PlaySkipMenu", "건너뛰기",
        {
            start("N105", "시작 부분 건너뛰기", TPlaybackOptions::SkipStart),
            start("N232", "앞부분만 재생", TPlaybackOptions::PlayStartOnly),
            Toggle(player, "N168", "끝부분 건너뛰기", {}, options.UseSkipEnd,
                TMessageArray("UseEndSkipMsg", "끝부분을 건너뛰지 않습니다.", "끝부분을 건너뜁니다.")),
            Line(),
            Item("N217", "건너뛰기 설정...", {}, [&] { (new TAutoSkipForm(options, player.Window))->Show(); }),
        });
}

TMenuNode OpenSameFileMenu(TPlayer& player)
{
    TOpeningOptions& options = player.Opening->Options;
    const auto with = [&](const char* name, const char* caption, TOpeningOptions::TCompanions mode) {
        return Choice(player, name, caption, {}, options.OpenWithFileMode, mode, openWithFileModeMsg[mode]);
    };
    return Menu("OpenSameFileMenu", "함께 열 파일",
        {
            with("N505", "선택한 파일만", TOpeningOptions::OnlyFile),
            with("N322", "이름이 비슷한 파일", TOpeningOptions::Series),
            with("N507", "폴더의 모든 파일", TOpeningOptions::WholeFolder),
            Line(),
            Toggle(player, "N506", "이전/다음 파일을 폴더에서도 찾기", {}, options.FindPrevNextFile,
                TMessageArray("FindPrevNextFileMsg", "이전/다음 파일을 목록에서만 찾습니다.",
                    "이전/다음 파일을 폴더에서도 찾습니다.")),
        });
}

// From its menu, or behind the last chapter of a disc that has none, to another entry. Beside a disc lie only its own
// files, so the list must have one.
bool LeavesDisc(const TPlayer& player, bool isNext)
{
    const auto disc = FindDvd(player);
    const int row = player.PlayList->GetCurrentIndex();
    if (!disc || row < 0 || (isNext ? row + 1 >= player.PlayList->Count() : row == 0))
        return false;
    const DvdPlace place = disc->Place();
    const auto& titles = disc->Contents().Titles;
    const bool hasMenu = std::ranges::any_of(disc->Contents().Menus, &DvdMenuStreams::Kinds);
    const bool isAtEnd = isNext && !titles.empty() && place.TitleNumber == int(titles.size())
        && place.Chapter == int(titles.back().Chapters.size());
    return place.Domain == DvdPlace::Menu || (isAtEnd && !hasMenu);
}

TMenuNode SystemShutdownMenu(TPlayer& player)
{
    auto& options = player.Options<TWindowOptions>();
    const auto caption = [&options] {
        const int time = options.ShutdownTimerVal;
        return shutdownTimerStr.With(time / 3600, time / 60 % 60, time % 60);
    };
    const auto flip = [&player, &options, caption] {
        options.UseOffTimer.Set(!options.UseOffTimer);
        if (!options.UseOffTimer)
            return;
        options.UseOffTimer.Hold();
        player.Host->ShowMessage(caption());
    };
    return Item("SystemShutdownMenu", {}, {}, flip).Titled(caption).CheckedIf([&options] {
        return bool(options.UseOffTimer);
    });
}

} // namespace

TMenuNode PlayControlMenu(TPlayer& player)
{
    TPlayback& playback = *player.Playback;
    const TNowPlaying& now = player.Now;
    TPlaybackOptions& options = playback.Options;
    auto& sound = player.Options<TAudioOptions>();

    const auto control = [&](TPlayback::TPlayControl which) {
        return [&playback, which] { playback.ExecutePlayControl(which); };
    };
    const auto rate = [&](int change) { return [&playback, change] { playback.ChangePlaybackRate(change); }; };
    const auto hasFrames = [&now, canSeek = CanSeek(player)] { return canSeek() && now.IsFilm; };
    const auto playsFiles = [&now] { return !now.IsDisc && !now.IsTelevision; };
    const auto hasFiles = [&player, &now, playsFiles] {
        return now.IsDisc || (playsFiles() && player.PlayList->Count() > 0);
    };
    const auto hasNext = [&player, hasFiles, playsFiles] { // the folder's, if the only listed file was deleted
        return hasFiles() || (playsFiles() && !player.PlayList->LastPlayedFile().isEmpty());
    };
    // A disc has chapters. Their rows are in its menu; media keys, remote controls and the wheel know only these.
    const auto step = [&player, &now, control](TPlayback::TPlayControl which, const char* chapter) {
        return [&player, &now, chapter, goes = control(which), isNext = which == TPlayback::NextControl] {
            now.IsDisc && !LeavesDisc(player, isNext) ? void(player.Menus->Click(chapter)) : goes();
        };
    };
    const auto never = [] { return false; };
    player.Commands->Add(u"AudioTempoResetCmd", { rate(0) });
    return Menu("PlayControlMenu", "재생",
        {
            Item("N36", "재생/일시 정지", "Space", control(TPlayback::PlayPauseControl)).OncePerPress(),
            Item("N37", "정지", "Ctrl+S", control(TPlayback::StopControl)).EnabledIf([&now, &player] {
                return !now.FileName.isEmpty() || player.Opening->IsUnderWay() || player.Opening->IsRetrying();
            }),
            Item("N1106", "한 프레임 뒤로", ",", [&] { playback.StepFrames(-1); }).EnabledIf(hasFrames),
            Item("N250", "한 프레임 앞으로", ".", [&] { playback.StepFrames(1); }).EnabledIf(hasFrames),
            Line(),
            Item("N39", "이전 파일", "PgUp", step(TPlayback::PreviousControl, "ChapterP1"))
                .EnabledIf(hasFiles)
                .VisibleIf(playsFiles),
            Item("N40", "다음 파일", "PgDn", step(TPlayback::NextControl, "ChapterN1"))
                .EnabledIf(hasNext)
                .VisibleIf(playsFiles),
            Line(),
            PlayMoveMenu(player),
            RepeatPlayMenu(player),
            PlayModeMenu(player),
            PlaySkipMenu(player),
            OpenSameFileMenu(player),
            Line(),
            Item("N50", "느리게", "-", rate(-rateStep)),
            Item("N51", "보통 속도", "BkSp", rate(0)),
            Item("N52", "빠르게", "=", rate(rateStep)),
            Item("N281", "낮은 음으로", {}, rate(-rateStep)).VisibleIf(never),
            Item("N282", "보통 음으로", {}, rate(0)).VisibleIf(never),
            Item("N283", "높은 음으로", {}, rate(rateStep)).VisibleIf(never),
            Toggle(player, "N2833", "속도가 바뀌어도 음높이 유지", {}, sound.AudioUseDSPTempo,
                TMessageArray("AudioUseTempoMsg", "속도를 바꾸면 음높이도 함께 바뀝니다.",
                    "속도를 바꾸어도 음높이를 유지합니다.")),
            Toggle(player, "N311", "속도 대신 음높이 바꾸기", {}, sound.FAudioUsePitch,
                TMessageArray("AudioUsePitchMsg", "음높이 조절을 사용하지 않습니다.", "음높이 조절을 사용합니다.")),
            SoundSyncMenu(player),
            Line(),
            Toggle(player, "N295", "멈췄던 곳에서 영상을 이어서 재생", {}, options.SaveFilePosition,
                TMessageArray("SaveFilePositionMsg", "파일마다 재생 위치를 기억하지 않습니다.",
                    "파일마다 재생 위치를 기억합니다.")),
            Toggle(player, "AVI2", "마우스로 이동할 때 키프레임에 맞춤", {}, options.UseAVIKeyFrame,
                TMessageArray(
                    "UseAVIKeyFrameMsg", "키프레임에 맞추지 않고 이동합니다.", "키프레임에 맞추어 이동합니다.")),
            Toggle(player, "AVI3", "방향키로 이동할 때 키프레임에 맞춤", {}, options.UseDirKeyFrame,
                TMessageArray("UseAVIKeyFrameKeyMsg", "방향키는 키프레임에 맞추지 않고 이동합니다.",
                    "방향키도 키프레임에 맞추어 이동합니다.")),
            SystemShutdownMenu(player),
        });
}
