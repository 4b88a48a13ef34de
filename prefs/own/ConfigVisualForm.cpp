#include "prefs/own/ConfigVisualForm.h"

#include "audio/visual/VisualizerManager.h"
#include "engine/Player.h"
#include "engine/visual/Visualization.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QPushButton>

TConfigVisualForm::TConfigVisualForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , effects(new QComboBox(this))
{
    const auto screen =
        std::ranges::find_if(rows, [](const TPageRow& row) { return row.Name == QLatin1String("AudioVisScreen"); });
    const size_t above = size_t(screen - rows.begin()) + 1;
    AddRows(rows.first(above));
    AddEffects();
    AddRows(rows.subspan(above));
}

void TConfigVisualForm::AddEffects()
{
    effects->setObjectName("Effect");
    effects->setProperty("IsData", true);
    connect(effects, &QComboBox::activated, this, [this] {
        player.Visuals->VisualizerManager().SelectEffect(effects->currentData().toInt());
        Refresh();
    });
    auto* line = new QHBoxLayout;
    line->addWidget(effects, 1);
    AddButton(*line, "EffectSettingsButton", "설정...",
        [this] { player.Visuals->VisualizerManager().ShowSettings(effects->currentData().toInt(), window()); });
    AddField("Effect", "효과", *line);
}

void TConfigVisualForm::Refresh()
{
    TBaseConfigForm::Refresh();
    const TVisualizerManager& manager = player.Visuals->VisualizerManager();
    const int chosen = manager.Current().Effect;
    if (std::exchange(effectCount, manager.GetEffectCount()) != manager.GetEffectCount()) {
        effects->clear();
        for (const TEffectEntry& effect : manager.FillEffectList())
            effects->addItem(effect.Title, effect.Number);
    }
    effects->setCurrentIndex(effects->findData(chosen));
    findChild<QWidget*>("EffectSettingsButton")->setEnabled(manager.HasSettings(chosen));
}
