#include "audio/AudioOptions.h"
#include "audio/EqualizerPresets.h"
#include "tests/app/actions/Steps.h"
#include "tests/audio/Halving.h"

#include <QComboBox>
#include <QPushButton>
#include <QSpinBox>

namespace {

TPreparation With(TOption<int> TAudioOptions::*option, int value)
{
    return [option, value](TTrial& t) { (t.Player.Options<TAudioOptions>().*option).Use(value); };
}

TPreparation WithPresets(const QString& names)
{
    return [names](TTrial& trial) {
        InstallEqualizerPresets(*trial.Player.Settings, false);
        trial.Fire(names);
    };
}

void AddPlugin(TTrial& trial)
{
    static const auto plugins = std::make_shared<THalving>();
    trial.Player.Renderers->Effects.Outlets().SetPlugins(plugins);
}

TPreparation Names(const QString& name)
{
    return [name](TTrial& trial) {
        const QWidget& form = *trial.Shown("EqulizerPresetForm");
        form.findChild<QComboBox*>()->setCurrentText(name);
        form.findChild<QPushButton*>("DoButton")->click();
    };
}

void EnterOffset(TTrial& trial)
{
    const QWidget& form = *trial.Shown("AVResyncForm");
    form.findChild<QSpinBox*>()->setValue(120);
    form.findChild<QPushButton*>("OkButton")->click();
}

TDemand MovesTo(int offset)
{
    return Becomes([offset](TTrial& t) { return t.Player.Renderers->Effects.AudioSyncOffset() == offset; });
}

bool IsSaved(TTrial& trial)
{
    return trial.Player.Settings->OpenIdentity().Open("EqulizerList").Open("R && B").ReadInteger("0") == 40;
}

bool TechnoIsRock(TTrial& trial)
{
    return trial.Player.Settings->OpenIdentity().Open("EqulizerList").Open("Techno").ReadInteger("0") == 40;
}

void ReplacesTechno(TTrial& trial)
{
    Names("techno")(trial);
    EXPECT_FALSE(TechnoIsRock(trial)) << "without a question";
    Agree(trial);
}

bool IsDeleted(TTrial& t) { return !TEqualizerPresets(*t.Player.Settings).Names().contains("Full Bass && Treble"); }

} // namespace

static const TActions effects("AudioEffectRows", [] {
    return TActions::TTable {
        { "N139 N140 N155 N145 N146 N147 N148 Crystality1 N149 N279 Freeverb1 N3D3", Music, SoundChanges() },
        { "N438 N439", Music, SoundChanges() },
        { "N437", Music, SoundChanges(), After("N438") },
        { "N3D1 N3D2", Music, SoundChanges(), After("N3D3") },
        { "N145 N146 N147 N149 N279 Freeverb1 N3D3 N438 N439", Music, Says("스테레오"),
            [](TTrial& t) { t.Player.Now.Sound.Channels = 6; } },
        { "N145 N146 Freeverb1", Music, Says("스테레오"), [](TTrial& t) { t.Player.Now.Sound.Channels = 1; } },
        { "rueBass1 rebleEhancer1 N309", Music, SoundChanges() },
        { "N150", Music, SoundChanges(), With(&TAudioOptions::AudioDynThreshold2, -3000) },
        { "N431", Music, SoundChanges(), With(&TAudioOptions::AudioDeNoiseVal, 30) },
        { "N157 Audio0dBCmd", Music, SoundChanges(), After("N140") },
        { "N13", Music, SoundChanges(), AddPlugin },
        { "N142", Music, SoundChanges(), WithPresets("EqulizerListMenu/Rock") },
        { "EqulizerListMenu/Techno", Music, SoundChanges(), WithPresets({}) },
        { "EqualizerSliders", Idle, OpensWindow("ConfigForm") },
        { "Freq1 imeDomain1", Music, SoundChanges(), WithPresets("EqulizerListMenu/Rock") },
        { "DirectXDMO1", Music, SoundChanges(), WithPresets("EqulizerListMenu/Rock Freq1") },
        { "AudioEqPresetSaveCmd", Idle, Then(Names("R & B"), Becomes(IsSaved)), WithPresets("EqulizerListMenu/Rock") },
        { "AudioEqPresetSaveCmd", Idle, Then(ReplacesTechno, Becomes(TechnoIsRock)),
            WithPresets("EqulizerListMenu/Rock") },
        { "AudioEqPresetDelCmd", Idle, Then(Names("Full Bass & Treble"), Becomes(IsDeleted)), WithPresets({}) },
    };
});

static const TActions syncing("SoundSyncMenu", [] {
    return TActions::TTable {
        { "N053", Music, MovesTo(-500) },
        { "N054", Music, MovesTo(500) },
        { "N516", Music, MovesTo(-50) },
        { "N501", Music, MovesTo(50) },
        { "N517", Music, MovesTo(545), After("N054 N501") },
        { "N518", Music, MovesTo(5) },
        { "N280", Music, Then(EnterOffset, MovesTo(120)) },
    };
});
