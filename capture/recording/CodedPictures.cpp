#include "capture/recording/CodedPictures.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/Packets.h"

extern "C" {
#include <libavcodec/bsf.h>
}

#include <algorithm>

namespace {

constexpr size_t mostReordered = 16; // of H.264
constexpr size_t mostAhead = 32;     // of what is shown: the decoder's threads and the screen have some each

using FilterPtr = std::unique_ptr<AVBSFContext, FfmpegFree<av_bsf_free>>;

// Streams that were made for broadcasting have their set-up within the pictures, and not before them.
void AddSetUp(AVCodecParameters& track, const AVPacket& first)
{
    AVBSFContext* made = nullptr;
    const AVBitStreamFilter* const kind = av_bsf_get_by_name("extract_extradata");
    if (track.extradata_size > 0 || !kind || av_bsf_alloc(kind, &made) < 0)
        return;
    const FilterPtr filter(made);
    const PacketPtr packet(av_packet_clone(&first));
    if (avcodec_parameters_copy(filter->par_in, &track) < 0 || av_bsf_init(filter.get()) < 0
        || av_bsf_send_packet(filter.get(), packet.get()) < 0 || av_bsf_receive_packet(filter.get(), packet.get()) < 0)
        return;
    size_t size = 0;
    const uint8_t* const setUp = av_packet_get_side_data(packet.get(), AV_PKT_DATA_NEW_EXTRADATA, &size);
    auto* const copy = setUp ? static_cast<uint8_t*>(av_mallocz(size + AV_INPUT_BUFFER_PADDING_SIZE)) : nullptr;
    if (!copy)
        return;
    std::copy_n(setUp, size, copy);
    track.extradata = copy;
    track.extradata_size = int(size);
}

} // namespace

TCodedPicture::TCodedPicture(const Sample& sample, Time segmentStart, double rate)
    : Type(sample.type)
{
    PacketTimes times;
    const SampleRef borrowed(SampleRef(), const_cast<Sample*>(&sample)); // it is only read
    Packet = times.Take(borrowed, rate);
    IsWhole = times.IsFramed();
    Packet->pts = sample.start ? segmentStart + Time(double(*sample.start) * rate) : AV_NOPTS_VALUE;
    const auto place = times.StartOf(Packet->dts);
    Packet->dts = place ? segmentStart + *place : AV_NOPTS_VALUE;
    Packet->duration = times.Length(Packet->duration);
}

TCodedPicture::TCodedPicture(PacketPtr packet, std::shared_ptr<const MediaType> type)
    : Packet(std::move(packet))
    , Type(std::move(type))
{
}

TCodedStream::TCodedStream(TContainerFile& file, const TCodedPicture& first, Orientation orientation)
    : file(file)
    , isMp4(orientation != Orientation())
{
    ParametersPtr track = ParametersOf(*first.Type);
    file.Check(track && first.IsWhole);
    AddSetUp(*track, *first.Packet);
    // Apple's devices show H.265 under no other name.
    track->codec_tag = isMp4 && track->codec_id == AV_CODEC_ID_HEVC ? MKTAG('h', 'v', 'c', '1') : 0;
    stream = &file.AddStream(track, { 1, 1000 });
    if (isMp4)
        StoreOrientation(orientation, *stream);
}

void TCodedStream::Write(PacketPtr packet)
{
    places.insert(packet->pts);
    held.push_back(std::move(packet));
    if (held.size() > mostAhead)
        WriteFirst();
}

Time TCodedStream::Reached() const { return written.empty() ? 0 : std::ranges::max(written); }

Time TCodedStream::Finish(Time frameTime, Time lastShown)
{
    const auto dropLast = [this] {
        places.erase(places.find(held.back()->pts));
        held.pop_back();
    };
    while (held.size() > 1 && held.back()->pts > lastShown)
        dropLast();
    const auto hasGap = [&] {
        std::vector<Time> times = LatestTimes();
        std::ranges::sort(times);
        const auto last = times.end() - std::min<ptrdiff_t>(std::ssize(times), mostReordered);
        Time apart = frameTime; // in the dark, phones take fewer
        // The oldest have holes: `written` forgets in the order of decoding.
        for (auto time = times.begin() + std::min<ptrdiff_t>(last - times.begin(), mostReordered / 2); time + 1 < last;
             ++time)
            apart = std::max(apart, time[1] - time[0]);
        return std::adjacent_find(last, times.end(), [&](Time one, Time next) { return next - one > apart * 3 / 2; })
            != times.end();
    };
    // A picture comes before those that are shown ahead of it, but refer to it.
    if (frameTime > 0 && !std::ranges::is_sorted(LatestTimes())) {
        while (held.size() > 1 && hasGap())
            dropLast();
    }
    while (!held.empty())
        WriteFirst();
    return Reached() + frameTime;
}

std::vector<Time> TCodedStream::LatestTimes() const
{
    std::vector<Time> times(written.begin(), written.end());
    for (const PacketPtr& packet : held)
        times.push_back(packet->pts);
    return times;
}

// It is decoded no later than anything that follows it is shown. MP4 also wants a time of its own for each: the next at
// which any is shown, and as much earlier as their order needs.
void TCodedStream::WriteFirst()
{
    if (isMp4 && !lead) {
        lead = 0;
        for (auto place = places.begin(); const PacketPtr& each : held)
            lead = std::max(*lead, *place++ - each->pts);
    }
    PacketPtr packet = std::move(held.front());
    held.pop_front();
    packet->dts = *places.begin() - lead.value_or(0);
    if (isMp4) { // pictures further apart need more; those that follow come at their own times too
        Time latest = packet->pts;
        for (Time room = 0; const PacketPtr& each : held)
            latest = std::min(latest, each->pts - (room += millisecond));
        packet->dts = std::min(packet->dts, latest);
    }
    places.erase(isMp4 ? places.begin() : places.find(packet->pts));
    written.push_back(packet->pts);
    if (written.size() > mostReordered)
        written.pop_front();
    av_packet_rescale_ts(packet.get(), graphTime, stream->time_base);
    file.Write(std::move(packet), *stream);
}
