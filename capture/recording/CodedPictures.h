// capture/recording/CodedPictures.h
// Pictures on their way into a file as the film has them, without being decoded.
#pragma once

#include "capture/recording/ContainerFile.h"

#include <deque>

class MediaType;
class Sample;

struct TCodedPicture {
    // Of what a decoder gets. Its times become positions in the media, in graph time.
    TCodedPicture(const Sample& sample, Time segmentStart, double rate);
    TCodedPicture(PacketPtr packet, std::shared_ptr<const MediaType> type); // with such times

    PacketPtr Packet;
    std::shared_ptr<const MediaType> Type;
    bool IsWhole = true; // else it is a piece of a stream, cut anywhere
};

// A film has its pictures in the order of decoding, and only says when each is shown. A file wants both.
class TCodedStream {
public:
    TCodedStream(TContainerFile& file, const TCodedPicture& first); // adds its stream to a file that hasn't begun

    void Write(PacketPtr packet); // the times count from the first one's
    void Finish();

private:
    void WriteFirst();

    TContainerFile& file;
    AVStream* stream;
    std::deque<PacketPtr> held;
};
