#include "capture/television/BroadcastBranch.h"

#include "capture/television/DeviceChoice.h"
#include "capture/television/filters/AudioDetectFilter.h"
#include "capture/television/filters/BroadcastTap.h"
#include "capture/television/filters/TransportDetectFilter.h"
#include "engine/OpenJob.h"
#include "engine/builder/CodecCategories.h"
#include "engine/builder/CustomGraphBuilder.h"
#include "engine/builder/UserFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/devices/StreamDemultiplexer.h"
#include "platform/filters/Tee.h"
#include "platform/graph/Formats.h"

namespace {

// A tuner that finds something does so within two seconds, and a programme begins within another.
constexpr Time longestLook = 5 * second;

template <class Made> std::shared_ptr<Made> Add(FilterGraph& graph, const QString& name)
{
    const auto filter = std::make_shared<Made>();
    (void)graph.Add(filter, name);
    return filter;
}

// Reads what is broadcast now, until it is clear of which kinds it is.
void Identify(const TOpenJob& job, IStreamPreview& source, TTransportDetectFilter* selector, StreamDemultiplexer& to)
{
    const Time end = MachineTime() + longestLook;
    bool isGone = false;
    to.Identify([&] {
        if (const PacketPtr packet = source.ReadNow(isGone)) {
            const std::span bytes(reinterpret_cast<const std::byte*>(packet->data), size_t(packet->size));
            if (selector) {
                bool isAnew = false;
                const std::vector<std::byte> chosen = selector->Choose(bytes, isAnew);
                to.Take(chosen, isAnew);
            } else {
                to.Take(bytes, false);
            }
        }
        return !isGone && !source.IsSilent() && MachineTime() < end && !job.Stop.stop_requested();
    });
}

void AddHdtvDecoderCandidates(TCustomGraphBuilder& builder)
{
    const auto& choice = builder.Context.Options<TDeviceChoice>();
    const struct {
        int Number;
        TCodecCategory Listed, Streams;
    } rows[] = { { choice.VideoDecoder, Mpeg2Video, Mpeg2Video }, { choice.VideoDecoder, Mpeg2Video, H264Video },
        { choice.AudioDecoder, Mpeg2Audio, Mpeg1Audio }, { choice.AudioDecoder, Mpeg2Audio, Ac3Audio } };
    const auto codecs = ReadUserFilters(ExtCodecList(*builder.Context.Settings));
    for (const auto& row : rows) {
        if (row.Number > 0)
            builder.AddCandidate(CreateExtFilterCandidate(
                codecs, row.Number - 1, 1u << row.Listed, CodecMediaTypes(row.Streams), MeritTop(100)));
    }
}

} // namespace

void BuildBroadcastBranch(TOpenJob& job, TCustomGraphBuilder& builder, Filter& source)
{
    FilterGraph& graph = *job.Graph;
    const auto tee = Add<Tee>(graph, "Inf Tee");
    const bool isTransport = PairsOf(*OutputsOf(source).front()).front().subtype == MEDIASUBTYPE_MPEG2_TRANSPORT;
    const auto selector = isTransport ? Add<TTransportDetectFilter>(graph, "VTL Transport Stream Selector") : nullptr;
    const auto demultiplexer = Add<StreamDemultiplexer>(graph, "MPEG2 Demultiplexer");
    const auto writer = Add<TBroadcastTap>(graph, "VTL TP/PS Writer Filter");
    const bool isWired = ConnectFiltersDirect(graph, source, *tee)
        && (!selector || ConnectFiltersDirect(graph, *tee, *selector))
        && ConnectFiltersDirect(graph, selector ? static_cast<Filter&>(*selector) : *tee, *demultiplexer)
        && ConnectFiltersDirect(graph, *tee, *writer);
    const auto preview = Query<IStreamPreview>(&source);
    if (!isWired || !preview) {
        job.Built.Outcome = E_FAIL;
        return;
    }
    Identify(job, *preview, selector.get(), *demultiplexer);
    AddHdtvDecoderCandidates(builder);
    const auto detector = Add<TAudioDetectFilter>(graph, "VTL Audio Analizer");
    if (Succeeded(graph.ConnectDirect(*demultiplexer->Sound(), detector->Input())))
        (void)builder.RenderOutputs(graph, *detector);
    else
        (void)graph.Remove(detector);
    job.Built.Outcome = builder.RenderOutputs(graph, *demultiplexer);
}
