// What is read aloud, and with which voice. It tells when nothing can be heard.
#pragma once

#include "prefs/BaseConfigForm.h"

class TConfigSpeechForm : public TBaseConfigForm {
public:
    TConfigSpeechForm(TPlayer& player, TPageRows rows);

    void Refresh() override;

private:
    void showEvent(QShowEvent* event) override;

    QLabel* problem;
};
