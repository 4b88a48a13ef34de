// Decodes any subtitle codec that libavcodec knows, to text or to pictures.
#pragma once

#include "platform/filters/Packets.h"
#include "platform/graph/MediaType.h"

#include <QImage>
#include <QRect>

struct SubtitlePicture {
    QRect place;  // in the frame that it was made for
    QImage image; // its colours have numbers, and aren't multiplied
    bool isForced = false;
};

// What shows from a time on, in place of what showed before. Neither text nor pictures: nothing does.
struct ShownSubtitle {
    Time start = 0;           // in the media
    std::optional<Time> stop; // nothing: until the next one
    QString text;             // as in a script: "{\i1}first line{\i0}\Nsecond"
    QSize frame;              // of the pictures; empty: the film's own
    std::vector<SubtitlePicture> pictures;
};

class SubtitleDecoder {
public:
    explicit SubtitleDecoder(const MediaType& type); // one that HasDecoder knows
    bool GivesPictures() const;

    // Nothing: that packet alone changes nothing. `rate` is the stream's.
    std::optional<ShownSubtitle> Decode(SampleRef sample, Time segmentStart, double rate);
    void Reset() { codec.reset(); } // what follows comes from elsewhere

private:
    const ParametersPtr track;
    CodecPtr codec; // opened with the first packet: a film may have dozens of streams
    PacketTimes times;
};
