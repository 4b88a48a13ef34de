// Which device is watched, and how: a camera, a TV card or a digital tuner. A worker looks for the devices; the choice
// is stored.
#pragma once

#include "capture/television/DeviceChoice.h"
#include "core/texts/MessageTable.h"
#include "widgets/Dialog.h"

struct TPlayer;

inline constexpr TMessage noWatchedDevice { "WDMNoDeviceMsg", "카메라나 TV 카드를 찾지 못했습니다." };

class TTelevisionDeviceForm : public TDialog {
public:
    TTelevisionDeviceForm(TPlayer& player, std::function<void()> then); // once it is stored

private:
    struct TFound;
    QComboBox* AddList(const char* name, const QString& label);
    QComboBox* AddDecoders(const char* name, const QString& label, int category, int chosen);
    void Fill(std::shared_ptr<const TFound> devices);
    void DeviceChosen();
    void EnableRows();
    void Browse();
    void Store();
    const TCaptureDevice* Camera() const; // that is chosen; null: none
    int DeviceCode() const;               // of the chosen digital tuner; -1: it is none

    TPlayer& player;
    TDeviceChoice& choice;
    std::shared_ptr<const TFound> found; // null: it is still looked for
    QComboBox *device, *sound, *input, *standard, *plan, *space;
    QComboBox *videoDecoder, *audioDecoder; // null: the person has none to choose from
};
