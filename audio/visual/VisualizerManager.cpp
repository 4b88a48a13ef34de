#include "audio/visual/VisualizerManager.h"

#include "audio/visual/BarsAndScope.h"
#include "filterbase/PlugInModule.h"
#include "platform/graph/FilterTable.h"

#include <QRandomGenerator>

namespace {

constexpr auto effectName = "CurrentEffect", presetName = "CurrentSubEffect";

// What a module throws is a failure like any other.
template <class Call> Result Try(Call call)
{
    Result result = E_FAIL;
    return CallPlugIn([&] { result = call(); }) ? result : E_FAIL;
}

int RandomBelow(int count) { return count > 0 ? QRandomGenerator::global()->bounded(count) : 0; }

} // namespace

TVisualizerManager::TVisualizerManager(const TSettingsKey& identity)
    : key(identity.Open("Effects"))
    , effects { std::make_shared<TBarsAndScope>(300, 200) }
{
    TakeNewEffects();
    spectrum.MaxY = waveform.MaxY = 255;
    spectrum.MixChannels = waveform.MixChannels = false;
    spectrum.SetFFTSize(fts2048);
    waveform.NumSamples = TimedLevel::points;

    const int stored = key.ReadInteger(effectName);
    Use({ GetEffect(stored) ? stored : 0, key.ReadInteger(presetName) });
}

void TVisualizerManager::TakeNewEffects()
{
    for (const RegisteredFilter* row : FilterTable::Machine().InCategory(CLSID_VisualEffectCategory)) {
        if (std::ranges::count(known, row->classId))
            continue;
        known.push_back(row->classId);
        auto effect = Query<IWMPEffects>(FilterTable::Machine().Create(row->classId));
        std::lock_guard hold(lock);
        if (effect)
            effects.push_back(std::move(effect));
    }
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
        const auto effect = GetEffect(number);
        if (Failed(Try([&] { return effect->GetTitle(title); })))
            continue;
        list.push_back({ number, title, {} });
        for (int preset = 0; preset < PresetCountOf(number); preset++) {
            if (Succeeded(Try([&] { return effect->GetPresetTitle(preset, title); })))
                list.back().Presets.push_back({ preset, title });
        }
    }
    return list;
}

int TVisualizerManager::PresetCountOf(int effect) const
{
    constexpr int most = 1 << 16; // of which the list of chosen ones can name each
    int count = 0;
    return Succeeded(Try([&] { return GetEffect(effect)->GetPresetCount(count); })) ? std::clamp(count, 0, most) : 0;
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
    const auto effect = GetEffect(wanted.Effect);
    (void)Try([&] { return effect->SetCurrentPreset(wanted.Preset); });
    (void)Try([&] { return effect->GetCurrentPreset(wanted.Preset); });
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

// Without the lock: its window may stay open in the call.
void TVisualizerManager::ShowSettings(int effect, QWidget* owner) const
{
    if (HasSettings(effect))
        (void)Try([&] { return GetEffect(effect)->DisplayPropertyPage(owner); });
}

bool TVisualizerManager::HasSettings(int effect) const
{
    std::lock_guard hold(lock);
    uint32_t capabilities = 0;
    return GetEffect(effect) && Succeeded(Try([&] { return GetEffect(effect)->GetCapabilities(capabilities); }))
        && capabilities & IWMPEffects::HasPropertyPage;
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

void TVisualizerManager::RenderVisual(TPixels& target, const TSoundBlock& sound, const QString& title, Time timeStamp)
{
    std::lock_guard hold(lock);
    FillLevels(sound);
    levels.State = TimedLevel::playing;
    levels.TimeStamp = timeStamp;
    IWMPEffects& effect = *effects[size_t(current.Effect)];
    const auto format = sound.Format();
    if (std::exchange(toldTitle, title) != title)
        (void)Try([&] { return effect.MediaInfo(format.Channels, format.Rate, title); });
    (void)Try([&] { return effect.Render(levels, target, { 0, 0, target.Width(), target.Height() }); });
}
