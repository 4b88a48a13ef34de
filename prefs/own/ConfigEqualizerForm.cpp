/*
 * Shows the equalizer as a row of vertical sliders with a box of presets, and keeps both in step
 * with the live bands. A moved slider or a chosen preset changes the bands first; BandsChanged()
 * then stores the preset's name and the levels, and Refresh() reads everything back into the
 * controls. Bands can change elsewhere too, so Heartbeat() compares revisions and refreshes a
 * visible page.
 */
#include "prefs/own/ConfigEqualizerForm.h"

#include "audio/EqualizerPresets.h"
#include "core/EqualizerBands.h"
#include "core/texts/MessageTable.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "forms/tools/EqualizerPresetForm.h"
#include "prefs/Effects.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSlider>

namespace {

constexpr TMessage namePrompt { "CfgPresetNameMsg", "프리셋 이름:" };
constexpr TMessage installQuestion { "CfgRestorePresetsMsg", "기본 프리셋을 처음 상태로 되돌릴까요?" };
constexpr TMessage deleteQuestion { "CfgDeletePresetMsg", "\"%s\" 프리셋을 지울까요?" };
// This spelling is the stored option's name; changing it would lose track of the preset remembered
// so far.
constexpr auto lastPreset = "LastEqulizerName";

} // namespace

TConfigEqualizerForm::TConfigEqualizerForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , TPlayerListener(player.Listeners)
    , presets(new QComboBox(this))
{
    AddPresets();
    AddBands();
}

void TConfigEqualizerForm::AddPresets()
{
    presets->setObjectName("Preset");
    presets->setProperty("IsData", true);
    // activated comes from a person's choice and not from setCurrentIndex(), so Refresh() can fill
    // the box without applying a preset again.
    connect(presets, &QComboBox::activated, this, [this] {
        const QString name = presets->currentData().toString();
        TEqualizerPresets(*player.Settings).Apply(name);
        BandsChanged(name);
    });
    auto* line = new QHBoxLayout;
    line->addWidget(presets, 1);
    AddButton(*line, "SaveButton", "저장...", [this] { AskToSave(); });
    AddButton(*line, "DeleteButton", "지우기", [this] {
        // The name is copied when the button is pressed, so a refresh while the question is open
        // can't change which preset goes. Afterwards the empty name leaves none remembered.
        WideAsk(this, deleteQuestion.With(presets->currentText()), [this, name = presets->currentData().toString()] {
            TEqualizerPresets(*player.Settings).Delete(name);
            BandsChanged({});
        });
    });
    AddButton(*line, "InstallButton", "기본 프리셋", [this] {
        WideAsk(this, installQuestion, [this] {
            InstallEqualizerPresets(*player.Settings, true);
            Refresh();
        });
    });
    AddField("Preset", "프리셋", *line);
}

void TConfigEqualizerForm::AddBands()
{
    constexpr int most = 100; // tenths of a decibel
    auto* table = new QGridLayout;
    AddWide(*table, true);
    for (const char* frequency :
        { "80 Hz", "170 Hz", "310 Hz", "600 Hz", "1 kHz", "3 kHz", "6 kHz", "12 kHz", "14 kHz", "16 kHz" }) {
        // Taken before the band is added, so the first gets 0. The number is both the grid column
        // and the index into the equalizer's bands.
        const int column = int(bands.size());
        const TBand band = bands.emplace_back(TBand { new QSlider(Qt::Vertical, this), new QLabel(this) });
        band.Slider->setObjectName("Band" + QString::number(column));
        band.Slider->setAccessibleName(frequency);
        // With tenths as the unit, 100 allows 10 dB either way, and a page step of 10 moves by 1
        // dB.
        band.Slider->setRange(-most, most);
        band.Slider->setPageStep(most / 10);
        connect(band.Slider, &QSlider::valueChanged, this, [this, column](int value) {
            // Starts from the live bands and not from the other sliders, which hold rounded
            // values; only the moved band changes.
            TEqualizerBands now = CurrentEqualizer().Bands;
            now[size_t(column)] = float(value);
            ApplyEqualizerBands(now);
            // Bands moved by hand belong to no preset, hence the empty name.
            BandsChanged({});
        });
        table->addWidget(band.Gain, 0, column, Qt::AlignHCenter);
        table->addWidget(band.Slider, 1, column, Qt::AlignHCenter);
        table->addWidget(new QLabel(frequency, this), 2, column, Qt::AlignHCenter);
        table->setColumnStretch(column, 1);
    }
    table->addWidget(new QLabel("dB", this), 0, int(bands.size()));
}

void TConfigEqualizerForm::AskToSave()
{
    InputQueryWide(this, window()->windowTitle(), namePrompt, presets->currentText(), [this](const QString& typed) {
        // BandsChanged() gets the name handed back after saving, not the typed text.
        SaveEqualizerPreset(this, *player.Settings, typed, [this](const QString& name) { BandsChanged(name); });
    });
}

void TConfigEqualizerForm::BandsChanged(const QString& preset)
{
    // The name has to be stored before Refresh(), which reads it back to choose the entry in the
    // box. The callers have changed the live bands by then.
    Store(lastPreset, preset);
    player.Playback->StoreLevels();
    Refresh();
}

// The bands are no options while the player runs.
void TConfigEqualizerForm::Heartbeat(bool)
{
    // A hidden page does no work here.
    if (isVisible() && shownRevision != EqualizerRevision())
        Refresh();
}

void TConfigEqualizerForm::Refresh()
{
    const TEqualizerTables now = CurrentEqualizer();
    // Sliders and presets can be used while the equalizer is on and Rows::SoundEffects() returns
    // nothing.
    const bool isOn = ValueOf("UseEqulizer").toBool() && Rows::SoundEffects(player).isEmpty();
    shownRevision = now.Revision;
    for (size_t i = 0; i < bands.size(); i++) {
        // Without the blocker setValue() would act like a hand on the slider: a band of 12.4 would
        // be written back as 12 and the preset's name would be cleared.
        const QSignalBlocker quiet(bands[i].Slider);
        bands[i].Slider->setValue(qRound(now.Bands[i]));
        bands[i].Slider->setEnabled(isOn);
        bands[i].Gain->setEnabled(isOn);
        bands[i].Gain->setText(locale().toString(now.DmoGain[i], 'f', 1));
    }
    presets->clear();
    for (const QString& name : TEqualizerPresets(*player.Settings).Names())
        presets->addItem(TEqualizerPresets::PlainName(name), name);
    // A stored name that matches no entry gives -1, which leaves the box blank and the delete
    // button off.
    presets->setCurrentIndex(presets->findData(ValueOf(lastPreset)));
    presets->setEnabled(isOn);
    findChild<QWidget*>("DeleteButton")->setEnabled(presets->currentIndex() >= 0);
    TBaseConfigForm::Refresh();
}

void TConfigEqualizerForm::RestoreDefaults()
{
    // The live bands are reset first, because BandsChanged() ends by reading them into the
    // sliders.
    ApplyEqualizerBands({});
    BandsChanged({});
    TBaseConfigForm::RestoreDefaults();
}

QStringList TConfigEqualizerForm::OptionNames() const
{
    // The sliders and the box are built by hand, so the options behind them are added to the base
    // page's names here.
    QStringList names = TBaseConfigForm::OptionNames() << lastPreset;
    for (const TOption<int>& band : player.Playback->Options.Equalizer)
        names += band.Name;
    return names;
}
