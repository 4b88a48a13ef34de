#include "platform/filters/MpegFilm.h"

#include "platform/filters/MpegTimes.h"
#include "platform/filters/OpenedFilm.h"

#include <algorithm>
#include <numeric>

// The next picture from there on; of sound files the next sound.
std::optional<MpegFilm::Place> MpegFilm::PlaceBehind(int64_t byte) const
{
    constexpr int64_t mostDisorder = 60 * MpegTime::PerSecond; // what seems to be earlier is later by a whole span
    const AVStream& stream = *context->streams[mainStream];
    const auto found = NextMpegTime(*source->Reader, byte, stream.id, source->Is("mpegts"));
    if (!found || stream.start_time == AV_NOPTS_VALUE)
        return {};
    const int64_t since = (found->Stamp - stream.start_time + mostDisorder) & (MpegTime::Span - 1);
    return Place { found->Byte,
        av_rescale_q(stream.start_time + since - mostDisorder, stream.time_base, graphTime) - StartTime() };
}

// By three looks, since most don't, and a disk may be slow. Their distances differ, or parts of one length would pass
// for a single film. The rate of the bytes differs too, but hardly that much over such stretches.
bool MpegFilm::SeemsToJump(int64_t total) const
{
    constexpr Time leeway = 10 * second, disorder = second;
    constexpr double least = 0.6, most = 1.5;
    Place last;
    for (const double share : { 0.15, 0.39, 0.67, 1.0 }) {
        const int64_t byte = int64_t(share * double(total));
        const auto place = byte < total ? PlaceBehind(byte) : Place { total, Duration() };
        if (!place)
            continue;
        const Time rise = place->At - last.At;
        const double usual = double(place->Byte - last.Byte) / double(total) * double(Duration());
        if (rise < -disorder || double(rise - leeway) > most * usual || double(rise + leeway) < least * usual)
            return true;
        last = *place;
    }
    return false;
}

// Times that fall, or rise much faster than elsewhere, are followed to the spot.
void MpegFilm::FindJumps()
{
    constexpr int stretches = 16;
    constexpr Time longestStep = 10 * second, mostDisorder = second;
    int64_t total = 0, arrived = 0;
    mainStream = av_find_best_stream(context, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    mainStream = mainStream < 0 ? av_find_best_stream(context, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0) : mainStream;
    if (mainStream < 0 || context->duration == AV_NOPTS_VALUE
        || context->duration_estimation_method != AVFMT_DURATION_FROM_PTS || HoldsSeveralStations()
        || Failed(source->Reader->Length(total, arrived)) || !SeemsToJump(total))
        return;
    std::vector<Place> places;
    for (int i = 0; i < stretches; i++) {
        const auto place = PlaceBehind(total / stretches * i);
        if (place && (places.empty() || place->Byte > places.back().Byte))
            places.push_back(*place);
    }
    if (places.empty())
        places.push_back({});
    places.push_back({ total, Duration() });
    std::vector<Time> rises;
    for (size_t i = 1; i < places.size(); i++)
        rises.push_back(places[i].At - places[i - 1].At);
    std::ranges::sort(rises);
    const Time longestRise = std::max(longestStep, 3 * rises[rises.size() / 2]);

    std::unique_ptr<Container> twin;
    Time shift = 0;
    for (size_t i = 1; i < places.size(); i++) {
        Place low = places[i - 1], high = places[i];
        const bool falls = high.At < low.At - mostDisorder;
        if (!falls && high.At - low.At <= longestRise)
            continue;
        for (int64_t from = low.Byte, to = high.Byte; to - from > 1;) {
            const int64_t middle = std::midpoint(from, to);
            const auto place = PlaceBehind(middle);
            const bool isThere = place && place->Byte < high.Byte;
            const bool isLow =
                isThere && (falls ? place->At >= low.At - mostDisorder : place->At - low.At < high.At - place->At);
            (isLow ? from : to) = isLow ? place->Byte : middle;
            if (isThere)
                (isLow ? low : high) = *place;
        }
        if (high.Byte == total || (!falls && high.At - low.At <= longestStep))
            continue;
        if (!twin)
            twin = Twin();
        auto* const scout = dynamic_cast<MpegFilm*>(twin.get());
        if (!scout)
            return;
        scout->mainStream = mainStream;
        const Time now = scout->ShiftAcross(low, high, shift);
        if (now == shift)
            continue;
        shift = now;
        marks[high.At + shift] = { high.Byte, shift };
    }
    hasJumps = !marks.empty();
    if (hasJumps) {
        marks[0] = {};
        context->duration += av_rescale_q(shift, graphTime, { 1, AV_TIME_BASE });
        context->duration_estimation_method = AVFMT_DURATION_FROM_STREAM;
    }
}

// A picture may stand while the sound goes on, so the spot is read as if it was played.
Time MpegFilm::ShiftAcross(Place low, Place high, Time shift)
{
    constexpr Time longestStill = 60 * second;
    constexpr int64_t runUp = 256 << 10, most = 32 << 20; // bytes
    timeLine.Restart(low.At + shift, shift);
    ForgetRead();
    if (high.Byte - low.Byte > most
        || av_seek_frame(context, -1, std::max<int64_t>(low.Byte - runUp, 0), AVSEEK_FLAG_BYTE) < 0)
        return shift;
    Time now = shift;
    for (PacketPtr packet = ReadNext(); packet && TimeOf(*packet) < low.At + shift + longestStill;
         packet = ReadNext()) {
        if (packet->stream_index != mainStream || packet->pos < high.Byte || TimeOf(*packet) == noTime)
            continue;
        // The first picture there may lack a time of its own, and be counted on from those before. So the next one
        // decides, unless it is too far away.
        now = timeLine.ShiftOf(mainStream);
        if (packet->pos > high.Byte)
            break;
    }
    return now;
}

// Sets further marks on the way there: libavformat's search by times doesn't lead across jumps.
bool MpegFilm::GoTo(Time position, KeyFrame which)
{
    auto behind = marks.upper_bound(position);
    while (hasJumps && behind != marks.begin() && position - std::prev(behind)->first > second) {
        const auto [time, mark] = *std::prev(behind);
        int64_t end = 0, arrived = 0;
        (void)source->Reader->Length(end, arrived);
        end = behind == marks.end() ? end : behind->second.Byte;
        const auto place = PlaceBehind(std::midpoint(mark.Byte, end));
        if (!place || place->Byte >= end
            || !marks.try_emplace(place->At + mark.Shift, Mark { place->Byte, mark.Shift }).second)
            break;
        behind = marks.upper_bound(position);
    }
    return Container::GoTo(position, which);
}
