#include "app/Controls.h"

#include "commands/ScreenMessages.h"
#include "commands/Shortcuts.h"
#include "core/CommandNames.h"
#include "core/texts/MessageTable.h"
#include "core/texts/TimeTexts.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "playlist/PlayList.h"
#include "skin/LevelKinds.h"
#include "widgets/Look.h"
#include "widgets/Translator.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QScreen>

namespace {

constexpr int volumeStep = 5;

struct TKeyRow {
    QKeyCombination Keys;
    const char16_t* Command;
};
constexpr TKeyRow keyRows[] = {
    { Qt::Key_Space, u"PlayPlayCmd" },
    { Qt::Key_Return, u"MaxCmd" },
    { Qt::Key_Enter, u"MaxCmd" },
    { Qt::Key_Escape, u"ScreenRestoreSize" },
    { Qt::Key_Left, u"PlayBackward1Cmd" },
    { Qt::Key_Right, u"PlayForward1Cmd" },
    { Qt::CTRL | Qt::Key_Left, u"PlayBackward2Cmd" },
    { Qt::CTRL | Qt::Key_Right, u"PlayForward2Cmd" },
    { Qt::Key_Up, u"AudioIncVolumeCmd" },
    { Qt::Key_Down, u"AudioDecVolumeCmd" },
    { Qt::Key_M, u"AudioMuteVolumeCmd" },
    { Qt::Key_PageUp, u"PlayPrevFileCmd" },
    { Qt::Key_PageDown, u"PlayNextFileCmd" },
    { Qt::Key_F, u"PlayFrameCmd" },
    { Qt::Key_F3, u"OpenFileCmd" },
    { Qt::CTRL | Qt::Key_O, u"OpenFileCmd" },
    { Qt::CTRL | Qt::Key_R, u"OpenRecentCmd" },
    { Qt::Key_F4, u"CloseCmd" },
    { Qt::ALT | Qt::Key_F4, u"ExitCmd" },
};

} // namespace

TControls::TControls(TPlayer& player, TTntRegistry& settings, QWidget& window)
    : Options(settings.Options().Get<TControlOptions>())
    , player(player)
    , window(window)
{
    AddOpenCommands();
    AddPlayCommands();
    AddSeekCommands();
    AddModeCommands();
}

bool TControls::IsOpen() const { return !player.Now.FileName.isEmpty() && !player.Now.IsOpening; }

// ---- the table ------------------------------------------------------------------------------------

void TControls::AddOpenCommands()
{
    Add(u"OpenFileCmd", { [this] { Open(); }, {}, {} });
    Add(u"OpenFolderCmd", { [this] { OpenFolder(); }, {}, {} });
    Add(u"OpenRecentCmd", { [this] { OpenLast(); }, {}, {} });
    Add(u"CloseCmd", { [this] { player.Opening->EnterIdleState(); }, {}, [this] { return IsOpen(); } });
}

void TControls::AddPlayCommands()
{
    const auto control = [this](TPlayback::TPlayControl which) {
        return [this, which] { player.Playback->ExecutePlayControl(which); };
    };
    const auto isListed = [this] { return player.PlayList->Count() > 0; };
    for (const QStringView name : { u"PlayPlayPauseCmd", u"PlayPausePlayCmd", u"PlayPlayCmd" })
        Add(name, { control(TPlayback::PlayPauseControl), {}, {} });
    Add(u"PlayStopCmd", { control(TPlayback::StopControl), {}, [this] { return !player.Now.FileName.isEmpty(); } });
    Add(u"PlayPrevFileCmd", { control(TPlayback::PreviousControl), {}, isListed });
    Add(u"PlayNextFileCmd", { control(TPlayback::NextControl), {}, isListed });

    const auto volume = [this](int by) {
        return [this, by] {
            player.Playback->SetVolume(player.Playback->Options.VolumeLevel + by);
            ShowMessage(Texts::VolumeLevelMsg.With(int(player.Playback->Options.VolumeLevel)));
        };
    };
    Add(u"AudioIncVolumeCmd", { volume(volumeStep), {}, {} });
    Add(u"AudioDecVolumeCmd", { volume(-volumeStep), {}, {} });
    Add(u"AudioMuteVolumeCmd",
        { [this] { player.Playback->ToggleMute(); }, [this] { return player.Playback->Options.VolumeLevel == 0; },
            {} });

    const auto rate = [this](int change) { return [this, change] { player.Playback->ChangePlaybackRate(change); }; };
    Add(u"PlaySlowerPitchCmd", { rate(-100), {}, {} });
    Add(u"PlayNormalPitchCmd", { rate(0), {}, {} });
    Add(u"PlayFasterPitchCmd", { rate(100), {}, {} });
}

void TControls::AddSeekCommands()
{
    const auto canSeek = [this] { return IsOpen() && player.Now.CanSeek; };
    const auto step = [this](TOption<int>& seconds, int direction) {
        return [this, &seconds, direction] {
            const int step = player.Playback->AcceleratedStep(seconds);
            player.Playback->SeekBy(
                direction * step * second, { direction < 0, bool(player.Playback->Options.UseDirKeyFrame) });
            ShowMessage(FormatMinSecText(step) + Texts::PlaySeekMsg[direction > 0]);
        };
    };
    TOption<int>* steps[] = { &Options.Play1stSec, &Options.Play2ndSec, &Options.Play3rdSec, &Options.Play4thSec };
    for (int i = 0; i < 4; i++) {
        const QString number = QString::number(i + 1);
        Add("PlayBackward" + number + "Cmd", { step(*steps[i], -1), {}, canSeek });
        Add("PlayForward" + number + "Cmd", { step(*steps[i], 1), {}, canSeek });
    }
    const auto place = [this](TPlayback::TPlace where) { return [this, where] { player.Playback->SeekMedia(where); }; };
    Add(u"PlayStartPosCmd", { place(TPlayback::AtStart), {}, canSeek });
    Add(u"PlayMidPosCmd", { place(TPlayback::InMiddle), {}, canSeek });
    Add(u"PlayLastPosCmd", { place(TPlayback::NearEnd), {}, canSeek });

    const auto hasFrames = [this, canSeek] { return canSeek() && player.Now.IsFilm; };
    Add(u"PlayFrameCmd", { [this] { player.Playback->StepFrames(1); }, {}, hasFrames });
    Add(u"PlayBackFrameCmd", { [this] { player.Playback->StepFrames(-1); }, {}, hasFrames });

    const auto repeat = [this](TPlayback::TRepeatCommand command) {
        return [this, command] { player.Playback->ABRepeatCommand(command, player.Playback->GetMediaPosition()); };
    };
    Add(u"PlayRepeatStartCmd", { repeat(TPlayback::SetRepeatStart), {}, canSeek });
    Add(u"PlayRepeatEndCmd", { repeat(TPlayback::SetRepeatEnd), {}, canSeek });
    Add(u"PlayRepeatUseCmd", { repeat(TPlayback::ToggleRepeat), [this] { return player.Now.IsRepeating; }, canSeek });
}

void TControls::AddModeCommands()
{
    const char16_t* next[] = { u"PlayModeDirDown", u"PlayModeDirUp", u"PlayModeDirRandom", u"PlayModeDirRepeat" };
    for (int mode = 0; mode < 4; mode++) {
        const auto set = [this, mode] {
            player.Playback->SetDirPlayMode(TPlayback::TDirPlayMode(mode));
            ShowMessage(Texts::PlayNextModeMsg[mode]);
        };
        Add(next[mode], { set, [this, mode] { return player.Playback->GetDirPlayMode() == mode; }, {} });
    }
    const char16_t* atEnd[] = { u"PlayModeAlbumNext", u"PlayModeAlbumRepeat", u"PlayModeAlbumNone",
        u"PlayModeAlbumExit", u"PlayModeAlbumPowerOff", u"PlayModeAlbumFileClose" };
    for (int mode = 0; mode < 6; mode++) {
        const auto set = [this, mode] {
            player.Playback->SetAlbumPlayMode(TPlayback::TAlbumPlayMode(mode));
            ShowMessage(Texts::CompOperationMsg[mode]);
        };
        Add(atEnd[mode], { set, [this, mode] { return player.Playback->GetAlbumPlayMode() == mode; }, {} });
    }
}

// ---- keys and the wheel ---------------------------------------------------------------------------

void TControls::Press(QKeyEvent& event)
{
    if (player.Shortcuts->Press(ShortCutOf(event)))
        return;
    const QKeyCombination keys(event.modifiers() & ~Qt::KeypadModifier, Qt::Key(event.key()));
    const auto row =
        std::find_if(std::begin(keyRows), std::end(keyRows), [&](const TKeyRow& each) { return each.Keys == keys; });
    event.setAccepted(row != std::end(keyRows));
    if (event.isAccepted())
        RunByName(row->Command);
}

void TControls::RunByName(QStringView name) { player.Commands->Run(name); }

// ---- what they do ---------------------------------------------------------------------------------

void TControls::Add(QStringView name, TDispatcher::TCommand command)
{
    player.Commands->StandIns[CommandNumberByName(name)] = std::move(command);
}

void TControls::ShowMessage(const QString& text) { player.Messages->ShowOsdMessage(text); }
