// audio/visual/VisualizerManager.h
// Hosts the effects: it knows which there are and which is chosen, and has that one draw a block of sound.
//
// The player's own is number 0. The others are the sub-keys of the settings' key "Effects", each with the "classid" of
// a registered filter in its key "Properties". The choice is stored there too.
#pragma once

#include "audio/AutoVisList.h"
#include "audio/visual/Analysers.h"
#include "audio/visual/WMPEffects.h"
#include "core/settings/TntRegistry.h"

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

    int GetEffectCount() const { return int(effects.size()); }
    std::shared_ptr<IWMPEffects> GetEffect(int index) const; // null: there is none; for its page of settings
    std::vector<TEffectEntry> FillEffectList() const;        // without those whose title can't be read

    // An effect that isn't there changes nothing; a preset that isn't there is the first.
    TVisualChoice Current() const;
    void Select(TVisualChoice wanted);
    void SelectEffect(int index) { Select({ index, Current().Preset }); }
    void SelectPreset(int preset) { Select({ Current().Effect, preset }); }
    void StepPreset(bool backward); // at the ends into the neighbouring effect
    void SelectRandomVisual();

    // On the thread that makes the pictures.
    void RenderVisual(TFastDIB& target, const TSoundBlock& sound, const QString& title, Time timeStamp);

private:
    void Use(TVisualChoice wanted);
    int PresetCountOf(int effect) const;
    void FillLevels(const TSoundBlock& sound);

    // Fixed once it is made.
    const TSettingsKey key;
    std::vector<std::shared_ptr<IWMPEffects>> effects;

    mutable std::recursive_mutex lock; // held around every call of an effect; guards what follows
    TVisualChoice current;
    std::optional<QString> toldTitle; // none: the effect has yet to hear what plays
    TDCSpectrum spectrum;
    TDCWaveform waveform;
    TimedLevel levels;
};
