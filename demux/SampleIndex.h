// For files whose tables name every packet, as MP4 and AVI do: where each track stands, and which one is read next.
#pragma once

#include "demux/DemuxContext.h"

struct TIndexedSample {
    int64_t Position = 0;
    int64_t Start = 0; // in the track's units, as is Duration
    uint32_t Duration = 0;
    uint32_t Size : 31 = 0;
    uint32_t IsKey : 1 = 0;
};

struct TSampleIndex {
    static constexpr size_t mostSamples = 8'000'000; // of all tracks of a file
    static constexpr uint32_t largestSample = INT32_MAX;

    std::vector<TIndexedSample> Samples; // in the order of decoding
    uint32_t Scale = 1, Rate = 1;        // a unit lasts Scale / Rate seconds
    Time Offset = 0;                     // the media time of unit 0
    int64_t SoundEnd = INT64_MAX;        // in units; what a sample has behind it is padding
    size_t Next = 0;

    Time Length(int64_t units) const;
    Time StartOf(const TIndexedSample& sample) const { return Offset + Length(sample.Start); }
    Time End() const; // 0 without samples

    void SeekTo(Time target); // to the last sample that begins no later, else the first; not for pictures
};

// The part of a parser that goes by such tables.
class TIndexedParser : public TDemuxParser {
public:
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;
    std::vector<Time> KeyFrames() override;

protected:
    explicit TIndexedParser(TDemuxContext& context)
        : context(context)
    {
    }

    // Fills in the bytes of a packet whose other fields are set. Without any it is left out.
    virtual void ReadSample(const TIndexedSample& sample, TDemuxPacket& packet) = 0;

    TDemuxPacket PacketOf(int track, const TIndexedSample& sample) const;
    bool IsInFile(const TIndexedSample& sample) const; // it may be cut off

    TDemuxContext& context;
    std::map<int, TSampleIndex> indexes; // by the numbers of the tracks

private:
    TSampleIndex* UnreadOf(const TPacketQueue& queue);
    Time LastArrived() const; // what both chosen tracks have
    std::optional<Time> SeekPictures(TSampleIndex& index, Time target, bool forward) const;
};
