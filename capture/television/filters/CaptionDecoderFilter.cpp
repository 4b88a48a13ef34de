#include "capture/television/filters/CaptionDecoderFilter.h"

#include "platform/devices/LivePin.h"
#include "platform/graph/Formats.h"

#include <array>

TCaptionDecoderFilter::TCaptionDecoderFilter(const TFilterContext& context)
    : decoder(context, std::nullopt)
{
}

bool TCaptionDecoderFilter::AcceptsInput(const MediaType& type) const { return type.major == MEDIATYPE_AUXLine21Data; }

Result TCaptionDecoderFilter::Receive(SampleRef sample)
{
    constexpr uint8_t firstField = 0xFC; // as digital captions mark a pair, which the decoder knows
    const auto bytes = BytesOf(*sample);
    if (!isShown || bytes.size() < 2)
        return S_OK;
    const std::array pair { firstField, uint8_t(bytes[0]), uint8_t(bytes[1]) };
    decoder.TakePairs(pair, Input().SegmentStart() + sample->start.value_or(0));
    return S_OK;
}
