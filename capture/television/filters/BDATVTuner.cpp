#include "capture/television/filters/BDATVTuner.h"

TBDATVTuner::TBDATVTuner(std::unique_ptr<TunerCard> card, std::vector<Transponder> table)
    : TunerSource(std::move(card))
    , table(std::move(table))
{
}

void TBDATVTuner::PutChannel(int newChannel)
{
    if (!IsChannel(newChannel))
        return;
    channel = newChannel;
    Tune(table[size_t(newChannel) - 1]);
}

// Many tables only have frequencies: "506 MHz".
QString TBDATVTuner::ChannelName(int number) const
{
    if (!IsChannel(number))
        return {};
    const Transponder& one = table[size_t(number) - 1];
    if (!one.Name.isEmpty())
        return one.Name;
    constexpr double mega = 1e6, kilo = 1e3;
    return QStringLiteral("%1 MHz").arg(one.Frequency / (one.IsSatellite() ? kilo : mega), 0, 'f', 0);
}

bool TBDATVTuner::TuneTo(int number, std::stop_token stop)
{
    PutChannel(number);
    return IsChannel(number) && AwaitSignal(stop).IsPresent;
}
