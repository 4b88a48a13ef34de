// Hosts the effects: it knows which there are and which is chosen, and has that one draw a block of sound.
//
// The player's own is number 0. The others are the filters that are registered as effects; they are other people's, and
// may fail. The choice is stored in the settings' key "Effects".
#pragma once

#include "audio/AutoVisList.h"
#include "audio/visual/Analysers.h"
#include "audio/visual/WMPEffects.h"
#include "core/settings/SettingsStore.h"

// An effect as menus and lists show it.
struct TEffectEntry {
    struct TPreset {
        int Number;
        QString Title;
    };
    int Number;
    QString Title;
    std::vector<TPreset> Presets;
};

class TVisualizerManager {
public:
    explicit TVisualizerManager(const TSettingsKey& identity);

    // Adds the effects that were registered since. One that is no longer registered stays as long as the manager.
    void TakeNewEffects();

    int GetEffectCount() const { return int(effects.size()); }
    std::shared_ptr<IWMPEffects> GetEffect(int index) const; // null: there is none
    std::vector<TEffectEntry> FillEffectList() const;        // without those whose title can't be read

    // An effect that isn't there changes nothing; a preset that isn't there is the first.
    TVisualChoice Current() const;
    void Select(TVisualChoice wanted);
    void SelectEffect(int index) { Select({ index, Current().Preset }); }
    void SelectPreset(int preset) { Select({ Current().Effect, preset }); }
    void StepPreset(bool backward); // at the ends into the neighbouring effect
    void SelectRandomVisual();

    // The effect's own window for its settings.
    bool HasSettings(int effect) const;
    void ShowSettings(int effect, QWidget* owner) const;

    // On the thread that makes the pictures.
    void RenderVisual(TPixels& target, const TSoundBlock& sound, const QString& title, Time timeStamp);

private:
    void Use(TVisualChoice wanted);
    int PresetCountOf(int effect) const;
    void FillLevels(const TSoundBlock& sound);

    const TSettingsKey key;

    // Changed with the lock, on the interface thread.
    std::vector<std::shared_ptr<IWMPEffects>> effects;
    std::vector<Guid> known; // the classes that were tried

    mutable std::recursive_mutex lock; // held around every call of an effect; guards what follows
    TVisualChoice current;
    std::optional<QString> toldTitle; // none: the effect has yet to hear what plays
    TSpectrum spectrum;
    TWaveform waveform;
    TimedLevel levels;
};
