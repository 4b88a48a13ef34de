// What a splitter read of one stream, on its way to the decoder.
#pragma once

#include "platform/filters/Ffmpeg.h"

struct FilmPacket {
    PacketPtr bytes; // with its stream_index and time_base; null: the end
    Time zero = 0;   // on the packet's time line: where media time is 0
    bool isFramed = true;
    std::shared_ptr<const std::vector<MediaType>> types = {}; // where a stream may change them on the way
    bool isOvertaken = false;
    Time leftOut = 0; // of the film before it, since the last seek; its times don't count that

    std::optional<Time> Start() const // media time; of its decoding, where no other is known
    {
        const int64_t stamp = bytes->pts != AV_NOPTS_VALUE ? bytes->pts : bytes->dts;
        if (stamp == AV_NOPTS_VALUE)
            return {};
        return av_rescale_q(stamp, bytes->time_base, graphTime) - zero;
    }
};
