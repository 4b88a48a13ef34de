// forms/television/WDMSetForm.h
// Which device is watched, and how: a camera, a TV card or a digital tuner. A worker looks for the devices; the choice
// is stored.
#pragma once

#include "capture/television/DeviceChoice.h"
#include "widgets/Dialog.h"

struct TPlayer;

class TWDMSetForm : public TDialog {
public:
    TWDMSetForm(TPlayer& player, std::function<void()> then); // once it is stored

private:
    struct TFound;
    QComboBox* AddList(const char* name, const QString& label);
    void Fill(std::shared_ptr<const TFound> devices);
    void DeviceChosen();
    void EnableRows();
    void Browse();
    void Store();
    const TCaptureDevice* Camera() const; // that is chosen; null: none
    int DeviceCode() const;               // of the chosen digital tuner; -1: it is none

    TDeviceChoice& choice;
    std::shared_ptr<const TFound> found; // null: it is still looked for
    QComboBox *device, *sound, *input, *standard, *plan, *space;
};
