// Snapshots and recordings. Their workers and windows are made when they are first needed; the three recording windows
// are kept from then on.
#pragma once

#include "engine/Listeners.h"

#include <QPointer>

#include <memory>
#include <vector>

class QDialog;
class TRecordingForm;
class TSnapshots;
struct TPlayer;

class TCaptures : TPlayerListener {
public:
    explicit TCaptures(TPlayer& player);
    ~TCaptures() override; // waits until what was recorded is on the disk

    TSnapshots& Snapshots();
    void SaveSnapshotAs(bool scaleToWindow);
    void MakeSnapshotSheet();

    TRecordingForm& AudioCodecForm();
    TRecordingForm& ClipCaptureForm();
    TRecordingForm& PicGraberForm();

    void SaveMediaAs();
    void ChooseFolder();
    void OpenFolder();

private:
    void ItemOpened() override;
    template <class Form> Form& Own(Form* form);

    TPlayer& player;
    std::unique_ptr<TSnapshots> snapshots;
    TRecordingForm *sound = nullptr, *clip = nullptr, *series = nullptr;
    std::vector<QPointer<QDialog>> forms; // they end with this, while the player's parts still live
};
