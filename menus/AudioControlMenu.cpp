#include "menus/AudioControlMenu.h"

#include "commands/Dispatcher.h"
#include "core/texts/LanguageTexts.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/StreamChoice.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "menus/AudioEffectRows.h"
#include "menus/DvdCtlMenu.h"
#include "menus/SoundSyncMenu.h"
#include "skin/LevelKinds.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage audioStreamSelectMsg { "AudioStreamSelectMsg", "선택: %s" };

// ---- tracks ---------------------------------------------------------------------------------------

// "Commentary [English]"
QString NameOf(const TSoundTrack& track, int index)
{
    const QString name = track.Name.isEmpty() ? QStringLiteral("Unknown Stream %1").arg(index + 1) : track.Name;
    const QString language = LanguageText(track.Language);
    return language.isEmpty() ? name : name + " [" + language + ']';
}

void SourceStreamClick(TPlayer& player, int index, const QString& caption)
{
    if (ChangeSoundTrack(player, index))
        player.Host->ShowMessage(audioStreamSelectMsg.With(caption));
}

void NextTrack(TPlayer& player)
{
    if (NextSoundOfDisc(player))
        return;
    const auto tracks = player.Playback->SoundTracks();
    const auto chosen = std::ranges::find_if(tracks, &TSoundTrack::IsChosen);
    if (tracks.size() < 2 || chosen == tracks.end())
        return;
    const size_t next = size_t(chosen - tracks.begin() + 1) % tracks.size();
    SourceStreamClick(player, int(next), NameOf(tracks[next], int(next)));
}

TMenuNode::TRows TrackRows(TPlayer& player)
{
    TMenuNode::TRows rows = DvdSoundRows(player); // sought here as well as under "DVD"
    if (!rows.empty()) {
        rows.push_back(Line());
        return rows;
    }
    const auto tracks = player.Playback->SoundTracks();
    if (tracks.size() < 2)
        return rows;
    for (int index = 0; const TSoundTrack& track : tracks) {
        const QString caption = NameOf(track, index);
        const auto click = [&player, index, caption] { SourceStreamClick(player, index, caption); };
        rows.push_back(Item({}, Literal(caption), {}, click).Chosen(track.IsChosen));
        index++;
    }
    rows.push_back(Line());
    return rows;
}

TMenuNode AudioSelectMenu(TPlayer& player)
{
    const auto hasSeveral = [&player] {
        return DvdSoundRows(player).size() > 1 || player.Playback->SoundTracks().size() > 1;
    };
    TMenuNode menu = Menu("AudioSelectMenu", "오디오 트랙",
        {
            Item("N374", "다음 오디오 트랙", "Ctrl+X", [&player] { NextTrack(player); }).VisibleIf(hasSeveral),
            Listed([&player] { return TrackRows(player); }).OnlyShown(),
            Line(),
        });
    std::ranges::move(AudioChannelRows(player), std::back_inserter(menu.Items));
    return menu;
}

// ---- devices --------------------------------------------------------------------------------------

TMenuNode::TRows DeviceRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto& options = player.Options<TSoundDeviceOptions>();
    for (const auto& [number, device] : options.Numbered(KnownSoundDevices())) {
        const auto click = [&player, number, name = device.Text()] {
            player.Renderers->ChooseDevice(number);
            player.Host->ShowMessage(name);
        };
        rows.push_back(Item({}, Literal(device.Text()), {}, click).ChosenIf([&options, number] {
            return options.AudioOutDevice == number;
        }));
    }
    return rows;
}

// ---- volume ---------------------------------------------------------------------------------------

void ChangeVolume(TPlayer& player, int by)
{
    const TOption<int>& level = player.Playback->Options.VolumeLevel;
    player.Playback->SetVolume(level + by);
    player.Host->ShowMessage(Texts::VolumeLevelMsg.With(int(level)));
}

// The machine's own mixer.
void AddLineLevels(TDispatcher& commands)
{
    constexpr int firstLineKind = 24;
    for (int i = 0; i <= int(SoundLine::Analog); i++) {
        const auto line = SoundLine(i);
        commands.AddLevel(firstLineKind + i,
            { [line] { return LineVolume(line); }, [line](int level) { SetLineVolume(line, level); } });
    }
}

} // namespace

TMenuNode AudioControlMenu(TPlayer& player)
{
    constexpr int volumeStep = 5;
    AddLineLevels(*player.Commands);
    TMenuNode::TRows rows {
        AudioSelectMenu(player),
        Menu("AudioRenSelMenu", "소리 출력 장치", { Listed([&player] { return DeviceRows(player); }).OnlyShown() }),
        // The menu for synchronising stands under "Playing", with its keys, and is sought here as well.
        Listed([&player] { return TMenuNode::TRows { SoundSyncMenu(player) }; }).OnlyShown(),
        Line(),
        Item("N135", "소리 작게", "Down", [&player] { ChangeVolume(player, -volumeStep); }),
        Item("N136", "소리 크게", "Up", [&player] { ChangeVolume(player, volumeStep); }),
        Item("N137", "소리 끄기", "M", [&player] { player.Playback->ToggleMute(); })
            .OncePerPress()
            .CheckedIf([&player] { return player.Playback->Options.VolumeLevel == 0; }),
    };
    rows.push_back(Line());
    std::ranges::move(AudioEffectRows(player), std::back_inserter(rows));
    // The devices are looked up when this row is shown, and so are there by the time that a person gets to them.
    return Menu("AudioControlMenu", "소리", std::move(rows)).VisibleIf([] {
        KnownSoundDevices();
        return true;
    });
}
