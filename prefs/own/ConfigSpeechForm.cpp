#include "prefs/own/ConfigSpeechForm.h"

#include "core/texts/MessageTable.h"
#include "plugins/PlugIns.h"
#include "plugins/speech/Speech.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>

TConfigSpeechForm::TConfigSpeechForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , problem(new QLabel(this))
{
    constexpr TMessage listing { "CfgListingVoicesMsg", "목소리를 찾는 중..." };
    findChild<QComboBox*>("TTSVoiceIndex")->setPlaceholderText(listing);
    problem->setObjectName("Problem");
    problem->setProperty("IsData", true);
    problem->setWordWrap(true);
    auto* line = new QHBoxLayout;
    line->addWidget(problem);
    AddWide(*line);
}

void TConfigSpeechForm::Refresh()
{
    TBaseConfigForm::Refresh();
    problem->setText(player.PlugIns->Speech->Problem());
}

void TConfigSpeechForm::showEvent(QShowEvent* event)
{
    player.PlugIns->Speech->Check();
    TBaseConfigForm::showEvent(event);
}
