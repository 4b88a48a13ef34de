// For containers that can be entered anywhere and have no list of their key frames. A seek narrows down the place by
// the times that it finds there, and reads the frames around it.
#pragma once

#include "demux/DemuxContext.h"

class TSearchingParser : public TDemuxParser {
public:
    bool ReadPacket(TPacketQueue& hungry) final;
    std::optional<Time> Seek(Time target, bool forward) final;

protected:
    explicit TSearchingParser(TDemuxContext& context)
        : context(context)
    {
    }

    struct TLandmark {
        int64_t Position = 0;
        Time At = 0;
    };

    // Forgets the frames that were begun. Any place will do.
    virtual void RestartAt(int64_t position) = 0;

    // Reads on by a bounded step, and adds the frames of the chosen tracks, each with its Track and with a Position
    // from which it can be read again. No number stands for both a picture and a sound track. False: the end.
    virtual bool ReadFrames(std::vector<TDemuxPacket>& frames) = 0;

    // The first time of that track between two places. RestartAt is called before frames are read again.
    virtual std::optional<TLandmark> FindLandmark(int track, int64_t from, int64_t to) = 0;

    // Where the file has a rough index: a place not far before the last key frame up to that time.
    virtual std::optional<int64_t> PlaceByIndex(Time) { return {}; }

    int MainTrack() const;

    TDemuxContext& context;
    int64_t dataStart = 0;

private:
    struct TEntry {
        int64_t From = 0; // where reading begins
        TLandmark Key;
        std::optional<Time> Sound; // of a frame shortly before the key frame, if one was seen
    };
    int64_t PlaceBefore(Time time);
    std::optional<TEntry> SearchFrom(int64_t from, Time target, bool forward);
    std::optional<TEntry> FindEntry(Time target, bool forward);
    bool IsBeforeEntry(const TDemuxPacket& frame);

    std::optional<TLandmark> awaitedKey;
    std::optional<Time> awaitedSound;
};
