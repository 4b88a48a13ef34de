// A digital tuner whose channels are the rows of a table of frequencies, from 1.
#pragma once

#include "platform/devices/TunerSource.h"

class TBDATVTuner : public TunerSource, public IAMTuner {
public:
    TBDATVTuner(std::unique_ptr<TunerCard> card, std::vector<Transponder> table);

    TRange ChannelMinMax() const override { return { 1, int(table.size()) }; }
    int Channel() const override { return channel; }
    void PutChannel(int newChannel) override;
    QString ChannelName(int channel) const override;
    int AvailableModes() const override { return Digital; }
    int Mode() const override { return Digital; }
    void PutMode(int) override { }
    TSignal Signal() const override { return LastSignal(); }
    bool TuneTo(int channel, std::stop_token stop) override;

private:
    bool IsChannel(int number) const { return number >= 1 && number <= int(table.size()); }

    const std::vector<Transponder> table;
    std::atomic<int> channel { 0 };
};
