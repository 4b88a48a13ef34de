/*
 * Takes caption samples from the graph and hands their blocks to the decoder, each with its media
 * time. All three subtypes may connect, but only samples of groupPacket are read; others are
 * dropped with S_OK. TLine21Decoder puts a switch before the same path, and its captions are shown
 * under another choice of the person.
 */
#include "codecs/captions/ClosedCaptionSink.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

namespace {

constexpr Guid groupPacket = "{6E8D4A23-310C-11D0-B79A-00AA003767A7}"_guid;
constexpr Guid acceptedSubtypes[] = { "{6E8D4A22-310C-11D0-B79A-00AA003767A7}"_guid, groupPacket,
    "{6E8D4A24-310C-11D0-B79A-00AA003767A7}"_guid };

} // namespace

TClosedCaptionSink::TClosedCaptionSink(const TFilterContext& context)
    : TClosedCaptionSink(context, TClosedCaptionOptions::AsSubtitles)
{
}

TClosedCaptionSink::TClosedCaptionSink(const TFilterContext& context, TClosedCaptionOptions::TChoice shownFor)
    : decoder(context, shownFor)
{
}

Guid TClosedCaptionSink::ClassId() const { return CLSID_CCRendererFilter; }

bool TClosedCaptionSink::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_AUXLine21Data
        && std::ranges::find(acceptedSubtypes, type.subtype) != std::end(acceptedSubtypes);
}

// Only the packets of a group of pictures are of use. They begin with a start code.
Result TClosedCaptionSink::Receive(SampleRef sample)
{
    constexpr size_t startCode = 4;
    const auto bytes = sample->Data();
    if (sample->type->subtype != groupPacket || bytes.size() <= 2 * startCode)
        return S_OK;
    // At rate 2, a start of 5 s in a segment from 60 s is 70 s of media time. A sample without a
    // start gets the position of the graph.
    const Time now = sample->start ? Input().SegmentStart() + Time(double(*sample->start) * Input().Rate())
                                   : (Graph() ? Graph()->Position() : 0);
    const auto block = bytes.subspan(startCode);
    decoder.ParsePacket({ reinterpret_cast<const uint8_t*>(block.data()), block.size() }, now);
    return S_OK;
}

TLine21Decoder::TLine21Decoder(const TFilterContext& context)
    : TClosedCaptionSink(context, TClosedCaptionOptions::OfDiscs)
{
}

Result TLine21Decoder::Receive(SampleRef sample)
{
    // While it is off, samples are still answered with S_OK, so the sender sees no error.
    return isOn ? TClosedCaptionSink::Receive(std::move(sample)) : S_OK;
}
