// The controls for the settings of one picture filter. What is changed here acts on the next picture.
#pragma once

#include "plugins/pictures/DScalerPlugIns.h"

#include <QWidget>

class QGridLayout;
class QLabel;

class TDScalerChangeClass : public QWidget {
public:
    TDScalerChangeClass(TDScalerPlugIns& host, size_t filter, QWidget& page);

private:
    struct TControl {
        QWidget* Widget;
        std::function<void(const VTLFilterSetting&)> Show; // the value that it has now
    };
    void BuildDScalerSettingsPanel();
    TControl MakeControl(size_t index, QLabel& label);
    void SettingChanged(size_t index, const QVariant& value);
    void DefaultClicked(size_t index, const TControl& control);
    VTLFilterSetting* Setting(size_t index) const; // null: the folder has other filters by now

    TDScalerPlugIns& host;
    const size_t filter;
    const QString path;
    QGridLayout* grid;
};
