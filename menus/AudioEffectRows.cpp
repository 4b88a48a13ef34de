#include "menus/AudioEffectRows.h"

#include "audio/AudioOptions.h"
#include "audio/EqualizerPresets.h"
#include "commands/Dispatcher.h"
#include "commands/ScreenMessages.h"
#include "core/EqualizerBands.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "forms/tools/EqualizerPresetForm.h"
#include "prefs/Preferences.h"
#include "skin/StatusDisplay.h"

#include <cmath>

namespace {

constexpr TMessage audioAmpMsg { "AudioAmpMsg", "음성 증폭을 %d%%로 합니다." };
constexpr TMessageArray audioChannelSelectMsg { "AudioChannelSelectMsg", "양쪽 채널을 모두 듣습니다.",
    "왼쪽 채널만 듣습니다.", "오른쪽 채널만 듣습니다." };
constexpr TMessageArray audioEqulizerModeMsg { "AudioEqulizerModeMsg", "이퀄라이저를 주파수 영역에서 처리합니다.",
    "이퀄라이저를 시간 영역에서 처리합니다.", "이퀄라이저를 파라메트릭 필터로 처리합니다." };
constexpr TMessage equlizerSelectMsg { "EqulizerSelectMsg", "%s로 설정합니다." };
constexpr TMessage audio3DMsg { "Audio3DMsg", "3D 음향을 %d로 합니다." };

constexpr TMessage onlyInStereoMsg { "OnlyInStereoMsg",
    "스테레오 소리에만 적용됩니다.\n바꾸기: 환경 설정 > 소리 > 스피커" };

constexpr int normalAmp = 1000, normalWidth = 5000;

TMenuNode AmpStep(TPlayer& player, const char* name, const char* caption, const char* keys, int step)
{
    TOption<int>& amp = player.Options<TAudioOptions>().AudioAmp;
    const auto change = [&player, &amp, step] {
        const int wanted = std::clamp(amp + step, 0, 4000);
        amp.Set(wanted >= 996 && wanted <= 1049 ? normalAmp : wanted);
        player.Host->ShowMessage(audioAmpMsg.With(amp / 10));
    };
    return Item(name, caption, keys, change).CheckedIf([&amp, step] {
        return step < 0 ? amp < normalAmp : amp > normalAmp;
    });
}

TMenuNode WidthStep(TPlayer& player, const char* name, const char* caption, int step)
{
    TOption<int>& width = player.Options<TAudioOptions>().Audio3DVolume;
    const auto change = [&player, &width, step] {
        width.Set(std::clamp(width + step, 0, 10000));
        player.Host->ShowMessage(audio3DMsg.With(int(width)));
    };
    return Item(name, caption, {}, change).CheckedIf([&width, step] {
        return step < 0 ? width < normalWidth : width > normalWidth;
    });
}

// An effect whose amounts leave the sound as it is gets some when its row switches it on.
struct TAmount {
    TOption<int>& Option;
    int Neutral, Audible;
};

TMenuNode WithAmounts(TMenuNode toggle, std::vector<TAmount> amounts)
{
    toggle.Click = [flip = toggle.Click, isOn = toggle.Checked, amounts] {
        if (!isOn() && std::ranges::all_of(amounts, [](const TAmount& one) { return one.Option == one.Neutral; })) {
            for (const TAmount& amount : amounts)
                amount.Option.Set(amount.Audible);
        }
        flip();
    };
    return toggle;
}

// Sound for more speakers passes such an effect by. So does mono, where it would make two different sides of it.
enum TPassedBy { MoreSpeakers, MonoToo };
TMenuNode OnlyInStereo(TPlayer& player, TMenuNode row, TPassedBy by = MoreSpeakers)
{
    row.Click = [&player, by, click = row.Click, isOn = row.Checked] {
        click();
        const int channels = player.Now.Sound.Channels;
        const bool isAsInFile = player.Options<TAudioOptions>().AFOutputMode == 0; // else a person has chosen
        const bool isWorkedOn = !player.Renderers->Transforms().Audio.empty();     // else the device leaves sides out
        if (isOn() && isAsInFile && isWorkedOn && (channels > 2 || (channels == 1 && by == MonoToo)))
            player.Host->ShowMessage(player.Messages->Text() + '\n' + onlyInStereoMsg.Text());
    };
    return row;
}

// ---- the equaliser --------------------------------------------------------------------------------

void EqualizerPresetMenuClick(TPlayer& player, const QString& name)
{
    TAudioOptions& options = player.Options<TAudioOptions>();
    options.LastEqulizerName.Set(name);
    options.UseEqulizer.Set(true);
    TEqualizerPresets(*player.Settings).Apply(name);
    player.Host->ShowMessage(equlizerSelectMsg.With(TEqualizerPresets::PlainName(name)));
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

TMenuNode::TRows PresetRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    for (const QString& name : TEqualizerPresets(*player.Settings).Names()) {
        const auto choose = [&player, name] { EqualizerPresetMenuClick(player, name); };
        const auto isChosen = [&player, name] {
            return QString(player.Options<TAudioOptions>().LastEqulizerName) == name;
        };
        rows.push_back(Item("_EqulizerMenu" + QString::number(rows.size()), name, {}, choose).ChosenIf(isChosen));
    }
    return rows;
}

TMenuNode EqulizerListMenu(TPlayer& player)
{
    const auto engine = [&player](const char* name, int mode, const char* caption) {
        return Choice(
            player, name, caption, {}, player.Options<TAudioOptions>().EqulizerMode, mode, audioEqulizerModeMsg[mode]);
    };
    const auto showSliders = [&player] { player.Preferences->Show("ConfigEqualizerForm"); };
    return Menu("EqulizerListMenu", "이퀄라이저 설정",
        {
            Item("EqualizerSliders", "이퀄라이저 조절...", {}, showSliders),
            Line(),
            engine("Freq1", 0, "주파수 영역에서 처리"),
            engine("imeDomain1", 1, "시간 영역에서 처리"),
            engine("DirectXDMO1", 2, "파라메트릭 필터로 처리"),
            Line("N310"),
            Listed([&player] { return PresetRows(player); }),
        });
}

// ---- what is no row -------------------------------------------------------------------------------

void AddSkinControls(TPlayer& player)
{
    constexpr int ampSlider = 4, firstBandSlider = 5;
    TAudioOptions& options = player.Options<TAudioOptions>();
    TDispatcher& commands = *player.Commands;

    commands.AddLevel(ampSlider, { [&] { return int(options.AudioAmp); }, [&](int to) { options.AudioAmp.Set(to); } });
    for (size_t band = 0; band < TEqualizerBands().size(); band++) {
        const auto get = [band] { return int(std::lrint(CurrentEqualizer().Bands[band])); };
        const auto set = [band, &options](int to) {
            options.UseEqulizer.Set(true);
            TEqualizerBands bands = CurrentEqualizer().Bands;
            bands[band] = float(to);
            ApplyEqualizerBands(bands);
        };
        commands.AddLevel(firstBandSlider + int(band), { get, set });
    }
    commands.AddLabel(LabelEqPresetList, [&](bool) { return TEqualizerPresets::PlainName(options.LastEqulizerName); });

    const auto flatten = [&] {
        options.AudioAmp.Use(normalAmp);
        ApplyEqualizerBands({});
        player.Playback->SetAudioBalance(50);
    };
    const auto shows = [&player](TEqualizerPresetForm::TTask task) {
        return [&player, task] { (new TEqualizerPresetForm(*player.Settings, task, player.Window))->Show(); };
    };
    commands.Add(u"Audio0dBCmd", { flatten });
    commands.Add(u"AudioEqPresetSaveCmd", { shows(TEqualizerPresetForm::Save) });
    commands.Add(u"AudioEqPresetDelCmd", { shows(TEqualizerPresetForm::Delete) });
}

TMenuNode UselessAFilterMenu(TPlayer& player)
{
    TAudioOptions& options = player.Options<TAudioOptions>();
    return Menu("UselessAFilterMenu", "기타 효과",
        {
            WithAmounts(Toggle(player, "N309", "대역 통과 필터", {}, options.AudioUseBandPass,
                            TMessageArray("AudioUseBandPassMsg", "BandPassFilter Off", "BandPassFilter On")),
                { { options.AudioLowPassCutoff, 10000, 3000 }, { options.AudioHighPassCutoff, 1, 250 } }),
            OnlyInStereo(player,
                Toggle(player, "N149", "목소리 없애기", {}, options.AudioRemoveVoice,
                    TMessageArray("AudioRemoveVoiceMsg", "목소리를 없애지 않습니다.", "목소리를 없앱니다."))),
            OnlyInStereo(player,
                Toggle(player, "N279", "목소리 강조", {}, options.AudioAmpVoice,
                    TMessageArray("AudioAmpVoiceMsg", "목소리를 강조하지 않습니다.", "목소리를 강조합니다."))),
            Toggle(player, "N150", "컴프레서", {}, options.AudioUseDynCompress,
                TMessageArray("AudioUseDynamicAmpMsg", "컴프레서를 사용하지 않습니다.", "컴프레서를 사용합니다.")),
            Toggle(player, "N431", "잡음 제거", {}, options.AudioUseDeNoise,
                TMessageArray("AudioUseDenoiseMsg", "Denoise Off", "Denoise On")),
            OnlyInStereo(player,
                Toggle(player, "Freeverb1", "잔향", {}, options.AudioFreeverbUse,
                    TMessageArray("AudioFreeverbUseMsg", "Freeverb Off", "Freeverb On")),
                MonoToo),
            Line(),
            OnlyInStereo(player,
                Toggle(player, "N3D3", "3D 음향", "Shift+F10", options.Audio3DEffect,
                    TMessageArray("Audio3DEffectMsg", "3D 음향을 사용하지 않습니다.", "3D 음향을 사용합니다."))),
            WidthStep(player, "N3D1", "3D 음향 약하게", -500),
            WidthStep(player, "N3D2", "3D 음향 강하게", 500),
        });
}

} // namespace

TMenuNode::TRows AudioEffectRows(TPlayer& player)
{
    AddSkinControls(player);
    TAudioOptions& options = player.Options<TAudioOptions>();
    TPlaybackOptions& playback = player.Options<TPlaybackOptions>();
    return {
        AmpStep(player, "N139", "증폭 줄이기", "Shift+PgDn", -100),
        AmpStep(player, "N140", "증폭 키우기", "Shift+PgUp", 100),
        Line(),
        Toggle(player, "N142", "이퀄라이저 사용", "Shift+F1", options.UseEqulizer,
            TMessageArray("UseEqulizerMsg", "이퀄라이저를 사용하지 않습니다.", "이퀄라이저를 사용합니다.")),
        EqulizerListMenu(player),
        Line(),
        Toggle(player, "N155", "음량 고르게", "Shift+F2", options.AudioUseAutoGain_2,
            TMessageArray("AudioUseAutoGainMsg", "음량을 고르게 맞추지 않습니다.", "음량을 고르게 맞춥니다.")),
        WithAmounts(Toggle(player, "rueBass1", "저음 강화", "Shift+F3", options.AudioUseTrueBass,
                        TMessageArray("AudioUseTrueBassMsg", "TrueBass Off", "TrueBass On")),
            { { options.AudioTrueBass, 0, 200 } }),
        WithAmounts(Toggle(player, "rebleEhancer1", "고음 강화", "Shift+F4", options.AudioUseTrebleEnhance,
                        TMessageArray("AudioUseTrebleEnhancerMsg", "TrebleEnhancer Off", "TrebleEnhancer On")),
            { { options.AudioTrebleEnhance, 0, 200 } }),
        OnlyInStereo(player,
            Toggle(player, "N145", "왼쪽 소리 없애기", "Shift+F5", playback.AudioRmLeft,
                TMessageArray("AudioRmLeftMsg", "왼쪽 소리를 들려줍니다.", "왼쪽 소리를 없앱니다.")),
            MonoToo),
        OnlyInStereo(player,
            Toggle(player, "N146", "오른쪽 소리 없애기", "Shift+F6", playback.AudioRmRight,
                TMessageArray("AudioRmRightMsg", "오른쪽 소리를 들려줍니다.", "오른쪽 소리를 없앱니다.")),
            MonoToo),
        OnlyInStereo(player,
            Toggle(player, "N147", "좌우 바꾸기", "Shift+F7", options.AudioSwapRL,
                TMessageArray("AudioSwapRLMsg", "좌우 소리를 바꾸지 않습니다.", "좌우 소리를 바꿉니다."))),
        Toggle(player, "N148", "좌우 섞기", "Shift+F8", playback.AudioMergeRL,
            TMessageArray("AudioMergeRLMsg", "좌우 소리를 섞지 않습니다.", "좌우 소리를 섞습니다.")),
        Toggle(player, "Crystality1", "맑은 소리", "Shift+F9", options.AudioXtalUse,
            TMessageArray("AudioUseCrystalityMsg", "Crystality Off", "Crystality On")),
        UselessAFilterMenu(player),
        Line(),
        Toggle(player, "N157", "소리 설정 모두 무시", "Shift+BkSp", options.IgnoreAudioFilter,
            TMessageArray("IgnoreAudioFilterMsg", "소리 설정을 적용합니다.", "모든 소리 설정을 무시합니다.")),
        Toggle(player, "N13", "오디오 플러그인 사용", {}, options.UseAudioPlugIn,
            TMessageArray(
                "UseAudioPlugInMsg", "오디오 플러그인을 사용하지 않습니다.", "오디오 플러그인을 사용합니다.")),
    };
}

TMenuNode::TRows AudioChannelRows(TPlayer& player)
{
    enum { both, leftOnly, rightOnly };
    TPlaybackOptions& options = player.Options<TPlaybackOptions>();
    const auto row = [&](const char* name, int choice, const char* caption, TMenuNode::TQuestion isChosen) {
        const auto choose = [&player, &options, choice] {
            options.AudioRmLeft.Set(choice == rightOnly);
            options.AudioRmRight.Set(choice == leftOnly);
            options.AudioMergeRL.Set(choice != both);
            player.Host->ShowMessage(audioChannelSelectMsg[choice]);
        };
        return Item(name, caption, {}, choose).ChosenIf(std::move(isChosen));
    };
    return {
        row("N437", both, "양쪽 채널", [&] { return !options.AudioRmLeft && !options.AudioRmRight; }),
        OnlyInStereo(player, row("N438", leftOnly, "왼쪽 채널만", [&] { return bool(options.AudioRmRight); })),
        OnlyInStereo(player, row("N439", rightOnly, "오른쪽 채널만", [&] { return bool(options.AudioRmLeft); })),
    };
}
