// An open file: its bytes, its parser, and what that has found. One thread at a time. It needs no graph:
//
//     TDemuxContext file(std::make_unique<TMemorySource>(bytes));
//     if (file.Open(ProbeFlvParser))
//         while (auto packet = file.NextPacket(file.VideoQueue)) ...
#pragma once

#include "core/streams/ByteReader.h"
#include "demux/DemuxTracks.h"
#include "demux/PacketQueue.h"
#include "platform/graph/AttachedFonts.h"

#include <functional>
#include <map>

class TDemuxContext;

// Thrown by a parser's Open: the file is of its kind, but would lose something here. The machine's splitter gets it.
// The reason goes into the trace: "track 2: codec V_VP9 is not known", "fragments".
class EHandOver : public std::runtime_error {
public:
    explicit EHandOver(const QString& reason)
        : std::runtime_error(reason.toStdString())
    {
    }
};

// Any read may throw EReadFailed. Let it pass: Seek is the next call then, so only what a parser keeps across seeks
// (an index that it builds on the way) must stay sound.
class TDemuxParser {
public:
    virtual ~TDemuxParser() = default;

    // The stream stands at 0. Reads the headers, and leaves in the context: every track with its format, Duration,
    // Chapters and Fonts. The tracks' flags choose the picture and the sound that play first, unless it sets the
    // queues' StreamId. Afterwards ReadPacket gives the first packet. False: not this container. Throws EHandOver.
    virtual bool Open() = 0;

    // Reads on by a bounded step, and pushes what it meets of the two chosen tracks and of all subtitle tracks. Packets
    // are whole frames in the order of decoding, unless the track says otherwise; a codec's headers stand in its
    // format. A parser that can read each track by itself serves `hungry`; others ignore it. False: nothing more
    // will come for that queue, and all that was held back has been pushed. It may be asked again after that.
    virtual bool ReadPacket(TPacketQueue& hungry) = 0;

    // The parser follows a file that is being written, and has met its end for now.
    virtual bool IsWaiting() const { return false; }

    // The queues are empty, and their StreamId may have changed: that is how tracks are switched. Goes to the last key
    // frame at or before `target`, else the first; with `forward`, to the first at or after it, else the last. The next
    // picture packet is that key frame, and sound begins no later than the target, with a time. Without a chosen
    // picture track it goes by the sound, early enough for the decoder to settle. Seek(0) gives all that Open gave.
    // Answers the time of the key frame, where it knows it.
    virtual std::optional<Time> Seek(Time target, bool forward) = 0;

    // The key frames of the chosen picture track, ascending, where an index has them.
    virtual std::vector<Time> KeyFrames() { return {}; }

    // Pushes the subtitles that begin in that span or outlast it, if an index leads to them. Seek is the next call.
    // False: the splitter reads through the span instead. A parser whose Seek brings them by itself just says true.
    virtual bool QueueSubtitles([[maybe_unused]] Time from, [[maybe_unused]] Time to) { return false; }

    // Where a file holds several programmes: the one that a track belongs to.
    virtual int ProgrammeOf([[maybe_unused]] int track) const { return 0; }
};

// Makes the parser of one container. It may look at the first bytes, and answer null.
using TParserProbe = std::unique_ptr<TDemuxParser> (*)(TDemuxContext& context);

struct TDemuxChapter {
    Time Start = 0;
    QString Name;
};

class TDemuxContext {
    const std::unique_ptr<IByteSource> source;

public:
    explicit TDemuxContext(std::unique_ptr<IByteSource> source);
    ~TDemuxContext();

    // ---- for the parser

    TByteReader Stream;
    IByteSource& Source() { return *source; } // for a second reader, where tracks lie far apart

    // The file goes on where another ends: 0 is where its own sound begins, and an encoder's delay lies before that.
    bool FollowsAnother = false;

    // The keys are the numbers that the parser gives them; menus list them in that order. Fixed once Open has returned.
    std::map<int, TDemuxVideoTrack> VideoTracks;
    std::map<int, TDemuxAudioTrack> AudioTracks;
    std::map<int, TDemuxSubtitleTrack> SubtitleTracks;
    TPacketQueue VideoQueue, AudioQueue, SubtitleQueue;

    Time Duration = 0; // to the end of the longest track; 0: unknown, and the file isn't sought in
    std::vector<TDemuxChapter> Chapters;
    std::vector<AttachedFont> Fonts;

    void ChooseTracks(); // once they are listed, for a parser that must know before its Open returns

    uint16_t ConnectedFormatTag = 0;                   // of the sound format that the decoder took
    std::function<void(const QString& title)> OnTitle; // of a station; may be empty

    // ---- for its user

    // False: not that container, or nothing in it to play. Throws EHandOver and EReadFailed.
    bool Open(TParserProbe probe);
    TDemuxParser& Parser() { return *parser; }

    const TDemuxVideoTrack* Video() const; // the chosen ones, or null
    const TDemuxAudioTrack* Audio() const;

    // Reads until that queue has a packet. Nothing: it has ended, or IsFull, and another queue must be emptied first.
    std::optional<TDemuxPacket> NextPacket(TPacketQueue& queue);
    bool IsFull() const { return VideoQueue.IsFull() || AudioQueue.IsFull() || SubtitleQueue.IsFull(); }

    std::optional<Time> Seek(Time target, bool forward = false); // empties the queues first
    bool HasCome = true; // what was sought last. Else that was the last key frame that has arrived.

private:
    std::unique_ptr<TDemuxParser> parser;
};
