#include "menus/SkinPlayer.h"

#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/ScreenMessages.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "menus/OpenLink.h"
#include "skin/StatusDisplay.h"

void TSkinPlayer::RunCommand(int command, const TCommandSender& sender)
{
    player.Commands->ExecuteCommand(command, sender);
}

TCommandState TSkinPlayer::QueryCommand(int command) const { return player.Commands->QueryCommand(command); }

std::optional<int> TSkinPlayer::Level(int kind) const { return player.Commands->Level(kind); }

void TSkinPlayer::SetLevel(int kind, int value) { player.Commands->SetLevel(kind, value); }

Time TSkinPlayer::SeekTo(Time position, bool isDragged)
{
    return player.Playback->SeekTo(position, { .IsDragged = isDragged });
}

bool TSkinPlayer::SeeksQuickly() const { return player.Playback->Options.UseAVIKeyFrame && player.Now.HasKeyFrames; }

bool TSkinPlayer::IsFastest() const { return player.Renderers->Options.FastestMode; }

// The transform draws them, and a person may do without it.
bool TSkinPlayer::HasPictureControls() const
{
    return !player.Now.HasPicture || player.Now.IsOpening || GetVideoTransform(player);
}

void TSkinPlayer::ShowMessage(const QString& text) { player.Messages->ShowOsdMessage(text); }

QString TSkinPlayer::LabelText(int kind, bool asNumber) const { return player.Commands->LabelText(kind, asNumber); }

void TSkinPlayer::LinkClicked(const QString& target) { OpenLink(player, target); }

void TSkinPlayer::LabelClicked(int kind, QWidget& label)
{
    if (kind == LabelEqPresetList)
        player.Menus->Click("EqulizerListMenu", &label);
    else if (kind == LabelWDMChannel)
        player.Menus->Click("RegChannelMenu", &label);
    else if (kind == LabelAlbumList)
        player.Commands->Run(u"AlbumListCmd", { &label, {} });
}
