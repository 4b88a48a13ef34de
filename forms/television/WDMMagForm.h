// forms/television/WDMMagForm.h
// The person's channels: their numbers, names and standards.
#pragma once

#include "capture/ChannelLists.h"
#include "widgets/Dialog.h"

class QTreeWidget;
class TTelevision;

class TWDMMagForm : public TDialog {
public:
    TWDMMagForm(TTelevision& television, int currentChannel, QWidget* owner);

    void Reload(); // the list was replaced

private:
    void ShowChosen();
    void TakeFields();
    void Add();
    void Delete();
    TChannel* Chosen();

    TTelevision& television;
    const int currentChannel;
    std::vector<TChannel> channels; // one for each row
    QTreeWidget* list;
    QSpinBox* number;
    QLineEdit* name;
    QComboBox* standard;
};
