#pragma once

#include "engine/Listeners.h"
#include "widgets/Dialog.h"

class TChannelScan;
class TTelevision;
struct TPlayer;

// Shows how far a scan is. Only one that gets to its end replaces the channel list.
class TAutoTuneForm : public TDialog, TPlayerListener {
public:
    explicit TAutoTuneForm(TPlayer& player); // a tuner plays
    ~TAutoTuneForm() override;

private:
    void Heartbeat(bool) override;
    void ItemCloses() override;

    TPlayer& player;
    QLabel* progress;
    std::unique_ptr<TChannelScan> scan;
};
