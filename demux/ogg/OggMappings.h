// How each codec lies in a logical stream: its headers, what its granule positions count, how long its packets last.
#pragma once

#include "demux/DemuxContext.h"

class TOggLibrary;

struct TOggFrame {
    QByteArrayView Payload;       // empty: only time passes
    std::optional<int64_t> Units; // how long it lasts
    bool IsKey = true;
    bool IsPrimer = false; // its length is a guess, since it depends on a packet that wasn't read
};

class TOggMapping {
public:
    virtual ~TOggMapping() = default;

    enum TKind { Pictures, Sound, Text };
    TKind Kind = Sound;
    double UnitTime = 0;          // of a sample or a frame
    bool GranuleIsStart = false;  // of the last packet that ends on a page; else it is the end of that packet
    bool IsDecodingOrder = false; // the times of its pictures
    bool TrimsStart = false;      // what lies before granule 0 isn't part of the stream
    QByteArray Comments;          // their block, from the vendor's name on

    // The packets from the second on. False: this is the first of the data. Throws EHandOver.
    virtual bool TakeHeader(QByteArrayView packet) = 0;
    virtual TDemuxTrack& AddTrack(TDemuxContext& context, int number) = 0; // throws EHandOver

    virtual std::optional<TOggFrame> FrameOf(QByteArrayView packet) = 0; // nothing: it holds no data
    virtual int64_t UnitsOf(int64_t granule) const { return granule; }
    virtual void Restart() { } // the next packet doesn't follow the last
};

// Recognises a stream by its first packet. Null: it has nothing to play. Throws EHandOver.
std::unique_ptr<TOggMapping> RecogniseOggStream(QByteArrayView packet, const TOggLibrary& library);

// The track's name and language, and the file's chapters. Throws EHandOver where they hold a cover.
void ApplyOggComments(QByteArrayView comments, TDemuxTrack& track, std::vector<TDemuxChapter>& chapters);
