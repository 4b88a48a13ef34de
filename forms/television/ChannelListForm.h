// The person's channels: their numbers, names and standards.
#pragma once

#include "capture/ChannelLists.h"
#include "engine/Listeners.h"
#include "widgets/Dialog.h"

class QTreeWidget;
class TTelevision;
struct TPlayer;

class TChannelListForm : public TDialog, TPlayerListener {
public:
    explicit TChannelListForm(TPlayer& player); // a tuner plays

    void Reload(); // the list was replaced

private:
    void ItemCloses() override { reject(); } // the next one may have another list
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
