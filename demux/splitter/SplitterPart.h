// One file of the splitter, as a run of packets in the order in which they are due. One thread at a time.
#pragma once

#include "demux/DemuxContext.h"
#include "platform/graph/Roles.h"

#include <array>

class TSplitterPart {
public:
    enum TKind { Video, Audio, Subtitles }; // as IAMStreamSelect numbers its groups
    struct TPacket {
        TKind Kind;
        TDemuxPacket Packet; // with its Track
    };

    // Null: not that container. Throws EHandOver and EReadFailed.
    static std::unique_ptr<TSplitterPart> Open(
        std::shared_ptr<IAsyncReader> reader, TParserProbe probe, bool followsAnother = false);

    TDemuxContext& Context() const { return *context; }
    void Select(int videoTrack, int audioTrack, bool withSubtitles); // -1: none

    // Both throw EReadFailed. The subtitles that began shortly before the key frame are the first packets after a seek.
    std::optional<Time> Seek(Time target, bool forward);
    std::optional<TPacket> Read();

    void LookForSubtitles(Time before) { lookBack = before; } // the key frame of the next seek
    Time SubtitlesFrom() const { return subtitlesFrom; }      // since the last one, all of them

    bool GoOn(); // after the end: the file has grown, and Read goes on behind what it gave

    const std::shared_ptr<IAsyncReader> Reader;

private:
    TSplitterPart(std::shared_ptr<IAsyncReader> reader, TParserProbe probe, bool followsAnother);
    TPacketQueue& QueueOf(TKind kind) const;
    std::optional<TPacket> NextOfFile();
    bool IsKnown(const TPacket& packet);
    void ReadEarlierSubtitles(Time keyFrame, Time from);

    const TParserProbe probe;
    std::unique_ptr<TDemuxContext> context;
    bool withSubtitles = false;
    bool isPlaced = true; // the parser stands where Read goes on; else at `target` it does
    Time target = 0;

    struct TProgress {
        bool HasEnded = false;
        std::optional<Time> Last, Furthest; // of the packets that were given
        bool SkipsKnown = false;
    };
    std::array<TProgress, 2> progress; // of pictures and sound

    std::vector<TDemuxPacket> earlier; // of the last seek: steps of single pictures read nothing again
    Time earlierFor = 0, lookedBack = 0;
    Time lookBack = 0; // 0: as usual
    Time subtitlesFrom = 0;
};
