#include "platform/filters/Packets.h"

#include <algorithm>

PacketPtr PacketTimes::Take(SampleRef sample, double newRate)
{
    PacketPtr packet(av_packet_alloc());
    const auto* planes = sample->Planes();
    if (const auto* source = planes ? dynamic_cast<const PacketSource*>(planes->source.get()) : nullptr) {
        av_packet_ref(packet.get(), source->packet.get());
        base = source->timeBase;
        zero = source->zero;
        rate = source->rate;
        return packet;
    }
    base = graphTime;
    zero = 0;
    rate = newRate;
    const auto bytes = sample->Data();
    if (av_new_packet(packet.get(), int(bytes.size())) >= 0)
        std::copy(bytes.begin(), bytes.end(), reinterpret_cast<std::byte*>(packet->data));
    packet->pts = sample->start ? Time(double(*sample->start) * rate) : AV_NOPTS_VALUE;
    if (sample->start && sample->stop)
        packet->duration = Time(double(*sample->stop - *sample->start) * rate);
    if (sample->syncPoint)
        packet->flags |= AV_PKT_FLAG_KEY;
    return packet;
}
