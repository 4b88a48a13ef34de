// Stretches the times of the current track by the ratio of two frame rates, and keeps named pairs of them for the menu.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
struct TPlayer;

struct TCaptionFPSPreset {
    QString PresetName;
    QString DstFps; // for which the subtitles were made; both as they were typed
    QString SrcFps; // that the film has
};

class TCaptionEditFpsForm : public TDialog {
public:
    explicit TCaptionEditFpsForm(TPlayer& player);

    void done(int result) override;

private:
    QComboBox* AddRate(const char* name, const QString& label);
    void ListPresets(int selected);
    void ShowPreset();
    void TakeFields();
    void Add();
    void Delete();
    void Move(int by);
    void Apply();

    TPlayer& player;
    std::vector<TCaptionFPSPreset> presets;
    QListWidget* list;
    QLineEdit* name;
    QComboBox *madeFor, *filmHas;
};
