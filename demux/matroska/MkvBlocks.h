// The clusters of a Matroska file, and the blocks in them. https://www.rfc-editor.org/rfc/rfc9559 sections 5.1.3 and 10
#pragma once

#include "demux/matroska/Ebml.h"

#include <vector>

struct TMkvCluster {
    int64_t Position = 0; // of its identifier
    int64_t Timestamp = 0;
};

struct TMkvBlock {
    enum TLacing { None, Xiph, Fixed, Ebml };
    int Track = 0;
    int64_t Timestamp = 0;
    int64_t Duration = 0;       // of all its frames; 0: not said
    int64_t DiscardPadding = 0; // ns
    bool IsKey = false;
    TLacing Lacing = None;
    int64_t Cluster = 0; // its place in the file
    int64_t DataStart = 0, DataSize = 0;
};

// Walks through them, reading only their heads. Behind what is damaged it goes on at the next cluster. A copy is a
// second walker, over the same stream.
class TMkvBlockReader {
public:
    TMkvBlockReader(TByteReader& stream, int64_t cluster)
        : stream(&stream)
        , next(cluster)
    {
    }

    std::optional<TMkvBlock> NextBlock();
    std::optional<TMkvCluster> NextCluster();     // passes over the rest of this one
    void SkipInCluster(int64_t relativePosition); // as a cue gives it

    std::vector<QByteArray> ReadFrames(const TMkvBlock& block); // none where their sizes don't fit

private:
    std::optional<TElementHead> NextElement();
    bool Belongs(const TElementHead& head) const;
    bool FindCluster();
    std::optional<TMkvBlock> ReadBlockHead(const TElementHead& head);
    std::optional<TMkvBlock> ReadBlockGroup(const TElementHead& group);

    TByteReader* stream;
    int64_t next;            // the place of the next element
    int64_t searchedEnd = 0; // no cluster begins between `next` and there
    TMkvCluster cluster;
    TElementHead clusterHead;
};
