#include "audio/visual/VisualizerManager.h"

#include "audio/visual/WinMediaVis.h"
#include "platform/graph/FilterTable.h"

#include <QRandomGenerator>

namespace {

constexpr auto effectName = "CurrentEffect", presetName = "CurrentSubEffect";

std::shared_ptr<IWMPEffects> CreateRegistered(const TSettingsKey& entry)
{
    const auto classId = GuidFromText(entry.Open("Properties").ReadString("classid"));
    return classId ? Query<IWMPEffects>(FilterTable::Machine().Create(*classId)) : nullptr;
}

int RandomBelow(int count) { return count > 0 ? QRandomGenerator::global()->bounded(count) : 0; }

} // namespace

TVisualizerManager::TVisualizerManager(const TSettingsKey& identity)
    : key(identity.Open("Effects"))
    , effects { std::make_shared<TWinMediaVis>(300, 200) }
{
    for (const QString& name : key.GetKeyNames()) {
        if (auto effect = CreateRegistered(key.Open(name)))
            effects.push_back(std::move(effect));
    }
    spectrum.MaxY = waveform.MaxY = 255;
    spectrum.MixChannels = waveform.MixChannels = false;
    spectrum.SetFFTSize(fts2048);
    waveform.NumSamples = TimedLevel::points;

    const int stored = key.ReadInteger(effectName);
    Use({ GetEffect(stored) ? stored : 0, key.ReadInteger(presetName) });
}

std::shared_ptr<IWMPEffects> TVisualizerManager::GetEffect(int index) const
{
    return index >= 0 && index < GetEffectCount() ? effects[size_t(index)] : nullptr;
}

std::vector<TEffectEntry> TVisualizerManager::FillEffectList() const
{
    std::lock_guard hold(lock);
    std::vector<TEffectEntry> list;
    for (int number = 0; number < GetEffectCount(); number++) {
        QString title;
        if (Failed(GetEffect(number)->GetTitle(title)))
            continue;
        list.push_back({ number, title, {} });
        for (int preset = 0; preset < PresetCountOf(number); preset++) {
            if (Succeeded(GetEffect(number)->GetPresetTitle(preset, title)))
                list.back().Presets.push_back({ preset, title });
        }
    }
    return list;
}

int TVisualizerManager::PresetCountOf(int effect) const
{
    int count = 0;
    return Succeeded(GetEffect(effect)->GetPresetCount(count)) ? count : 0;
}

// ---- the choice -----------------------------------------------------------------------------------

TVisualChoice TVisualizerManager::Current() const
{
    std::lock_guard hold(lock);
    return current;
}

void TVisualizerManager::Use(TVisualChoice wanted)
{
    if (wanted.Preset < 0 || wanted.Preset >= PresetCountOf(wanted.Effect))
        wanted.Preset = 0;
    (void)GetEffect(wanted.Effect)->SetCurrentPreset(wanted.Preset);
    (void)GetEffect(wanted.Effect)->GetCurrentPreset(wanted.Preset);
    if (std::exchange(current, wanted).Effect != wanted.Effect)
        toldTitle.reset();
}

void TVisualizerManager::Select(TVisualChoice wanted)
{
    if (!GetEffect(wanted.Effect))
        return;
    std::lock_guard hold(lock);
    Use(wanted);
    key.WriteInteger(effectName, current.Effect);
    key.WriteInteger(presetName, current.Preset);
}

void TVisualizerManager::StepPreset(bool backward)
{
    std::lock_guard hold(lock);
    const int step = backward ? -1 : 1;
    TVisualChoice next { current.Effect, current.Preset + step };
    if (next.Preset < 0 || next.Preset >= PresetCountOf(next.Effect)) {
        next.Effect = (next.Effect + step + GetEffectCount()) % GetEffectCount();
        next.Preset = backward ? PresetCountOf(next.Effect) - 1 : 0;
    }
    Select(next);
}

void TVisualizerManager::SelectRandomVisual()
{
    std::lock_guard hold(lock);
    const int effect = RandomBelow(GetEffectCount());
    Select({ effect, RandomBelow(PresetCountOf(effect)) });
}

// ---- drawing --------------------------------------------------------------------------------------

void TVisualizerManager::FillLevels(const TSoundBlock& sound)
{
    waveform.Process(sound);
    spectrum.Process(sound);
    const auto copy = [&](const TVisualBuffer& from, TimedLevel::TLevels& to) {
        for (int side = 0; side < 2; side++) {
            const auto row = from[std::min(side, sound.Format().Channels - 1)].first(TimedLevel::points);
            std::ranges::transform(
                row, to[size_t(side)].begin(), [](int level) { return uint8_t(std::min(level, 255)); });
        }
    };
    copy(waveform.Buffer, levels.Waveform);
    copy(spectrum.Buffer, levels.Frequency);
}

void TVisualizerManager::RenderVisual(TFastDIB& target, const TSoundBlock& sound, const QString& title, Time timeStamp)
{
    std::lock_guard hold(lock);
    FillLevels(sound);
    levels.State = TimedLevel::playing;
    levels.TimeStamp = timeStamp;
    IWMPEffects& effect = *effects[size_t(current.Effect)];
    try {
        if (std::exchange(toldTitle, title) != title)
            (void)effect.MediaInfo(sound.Format().Channels, sound.Format().Rate, title);
        (void)effect.Render(levels, target, { 0, 0, target.Width(), target.Height() });
    } catch (const std::exception&) { // somebody else's effect; the next picture tries again
    }
}
