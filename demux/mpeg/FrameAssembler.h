// Program and transport streams cut pictures and sound wherever a packet is full. This makes whole frames of the
// pieces again, gives each its time, and learns the format on the way.
#pragma once

#include "demux/DemuxTracks.h"
#include "demux/PacketQueue.h"

#include <memory>
#include <vector>

using TFrames = std::vector<TDemuxPacket>;

// The head of a packet. Its times are those of the first frame that begins in it.
struct TPacketStart {
    int64_t Position = -1;
    std::optional<Time> Start, DecodeTime;
};

class TFrameAssembler {
public:
    virtual ~TFrameAssembler() = default;

    void BeginPacket(const TPacketStart& start);
    void Add(QByteArrayView piece, TFrames& frames);
    void Finish(TFrames& frames); // gives what is held back
    void Restart();               // at another place of the stream; what is known of the format stays

    // One of the two, once the stream has shown what it is.
    std::optional<TDemuxVideoTrack> Video;
    std::optional<TDemuxAudioTrack> Audio;
    bool IsDescribed() const { return Video || Audio; }
    bool HasMetForeignData = false; // such as no stream of this codec holds

protected:
    // Takes the whole frames out of Held, and drops them.
    virtual void Cut(bool isLast, TFrames& frames) = 0;
    virtual void Forget() = 0;

    QByteArrayView Held() const { return QByteArrayView(bytes).sliced(dropped); }
    void Drop(qsizetype count);

    // The places are those in Held. A packet gives its times only once.
    TPacketStart TakeStart(qsizetype at);
    bool BeginsPacket(qsizetype at) const;
    bool AreInOnePacket(qsizetype first, qsizetype last) const;

private:
    struct TMark {
        int64_t Offset; // in the stream
        TPacketStart Start;
    };
    QByteArray bytes;
    qsizetype dropped = 0;
    int64_t offset = 0; // of Held in the stream
    std::deque<TMark> marks;
};

// The codec is a code of DemuxTracks.h. `mpeg2VideoCodec` takes MPEG-1 too, `mpegAudioCodec` all three layers.
std::unique_ptr<TFrameAssembler> MakeVideoAssembler(uint32_t codec); // null: it is none of pictures
std::unique_ptr<TFrameAssembler> MakeAudioAssembler(uint32_t codec, const QByteArray& aacConfig);

// A stream of one of several codecs: each tries it, and the first that understands it keeps it.
class TElementaryStream {
public:
    // With a configuration AAC has no ADTS headers, and each packet is a frame.
    explicit TElementaryStream(const std::vector<uint32_t>& codecs, const QByteArray& aacConfig = {});

    void Add(const std::optional<TPacketStart>& start, QByteArrayView piece, TFrames& frames);
    void Finish(TFrames& frames);
    void Restart();

    const TFrameAssembler* Described() const; // null: not yet
    std::optional<Time> FirstTime() const;    // of the first frame that had one

private:
    struct TCandidate {
        std::unique_ptr<TFrameAssembler> Assembler;
        std::optional<Time> FirstTime;
    };
    template <class Step> void ForEachCandidate(TFrames& frames, Step step);

    std::vector<TCandidate> candidates;
};
