#include "platform/filters/FilmWithoutTimes.h"

#include "platform/filters/ArrivingFilm.h"

template <class Kind> int FilmWithoutTimes<Kind>::ReadPacket(AVPacket& packet)
{
    const int error = Kind::ReadPacket(packet);
    if (error < 0)
        return error;
    packet.dts = std::exchange(nextTime, nextTime + packet.duration);
    if (packet.flags & AV_PKT_FLAG_KEY && packet.pos >= 0)
        keyFrames[TimeOf(packet)] = packet.pos;
    return error;
}

template <class Kind> bool FilmWithoutTimes<Kind>::NoteProgress(const AVPacket& packet)
{
    GuessDuration(TimeOf(packet), packet.pos);
    return Kind::NoteProgress(packet);
}

// What lies behind the last picture that was read is counted on the way there.
template <class Kind> bool FilmWithoutTimes<Kind>::Jump(Time position, Container::KeyFrame)
{
    ForgetRead();
    if (!GoToKeyFrame(position))
        return false;
    if (keyFrames.upper_bound(position) != keyFrames.end())
        return true;
    const AVRational unit = context->streams[mainStream]->time_base;
    const int64_t end = av_rescale_q(position + StartTime(), graphTime, unit);
    for (const PacketPtr packet(av_packet_alloc()); nextTime <= end && ReadPacket(*packet) >= 0;)
        av_packet_unref(packet.get());
    ForgetEnd();
    return GoToKeyFrame(position);
}

// To the last one of those that were read, or to the start.
template <class Kind> bool FilmWithoutTimes<Kind>::GoToKeyFrame(Time position)
{
    const auto behind = keyFrames.upper_bound(position);
    const auto [time, byte] = behind == keyFrames.begin() ? std::pair<const Time, int64_t>() : *std::prev(behind);
    nextTime = av_rescale_q(time + StartTime(), graphTime, context->streams[mainStream]->time_base);
    return av_seek_frame(context, -1, byte, AVSEEK_FLAG_BYTE) >= 0;
}

template class FilmWithoutTimes<Container>;
template class FilmWithoutTimes<ArrivingFilm>;
