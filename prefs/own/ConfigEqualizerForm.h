// The ten bands, and their presets.
#pragma once

#include "engine/Listeners.h"
#include "prefs/BaseConfigForm.h"

class QComboBox;
class QLabel;
class QSlider;

class TConfigEqualizerForm : public TBaseConfigForm, TPlayerListener {
public:
    TConfigEqualizerForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override;

private:
    void Heartbeat(bool isSlow) override;
    void AddBands();
    void AddPresets();
    void BandsChanged(const QString& preset);
    void AskToSave();

    struct TBand {
        // Holds the band rounded to whole units; the exact value stays with the equalizer.
        QSlider* Slider;
        QLabel* Gain;
    };
    // Indexed like the equalizer's own bands.
    std::vector<TBand> bands;
    QComboBox* presets;
    // Revision last put into the controls; Heartbeat() refreshes when the live one differs.
    unsigned shownRevision = 0;
};
