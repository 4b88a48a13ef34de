// Pictures on their way into a file as the film has them, without being decoded.
#pragma once

#include "capture/recording/ContainerFile.h"
#include "platform/filters/Orientation.h"
#include "platform/graph/Time.h"

#include <deque>
#include <optional>
#include <set>

struct MediaType;
class Sample;

struct TCodedPicture {
    // The sample is one that a decoder gets. Its times become positions in the media, in graph time.
    TCodedPicture(const Sample& sample, Time segmentStart, double rate);
    TCodedPicture(PacketPtr packet, std::shared_ptr<const MediaType> type); // with such times

    PacketPtr Packet;
    std::shared_ptr<const MediaType> Type;
    bool IsWhole = true; // else it is a piece of a stream, cut anywhere
};

// A film has its pictures in the order of decoding, and only says when each is shown. A file wants both.
class TCodedStream {
public:
    // Adds its stream to a file that hasn't begun.
    TCodedStream(TContainerFile& file, const TCodedPicture& first, Orientation orientation);

    void Write(PacketPtr packet); // the times count from the first one's
    Time Reached() const;         // the latest that can't be left out any more
    // Pictures behind `lastShown`, and those after which others were still to come, are left out. Answers where the
    // last one ends.
    Time Finish(Time frameTime, Time lastShown);

private:
    void WriteFirst();
    std::vector<Time> LatestTimes() const; // in the order of decoding

    TContainerFile& file;
    AVStream* stream;
    std::deque<PacketPtr> held;
    const bool isMp4;
    std::multiset<Time> places; // at which pictures are shown and none is decoded yet
    std::optional<Time> lead;   // of decoding, in MP4
    std::deque<Time> written;   // when the latest pictures in the file are shown
};
