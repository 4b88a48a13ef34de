#include "prefs/own/ConfigSpeechForm.h"

#include "plugins/PlugIns.h"
#include "plugins/speech/Speech.h"

#include <QHBoxLayout>
#include <QLabel>

TConfigSpeechForm::TConfigSpeechForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , problem(new QLabel(this))
{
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
