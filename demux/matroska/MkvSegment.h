// What a Matroska file says outside its clusters, as it says it. https://www.rfc-editor.org/rfc/rfc9559 section 5.1
#pragma once

#include "demux/DemuxContext.h"

struct TMkvContentEncoding {
    enum TScope { Frames = 1, PrivateData = 2 };
    enum TAlgorithm { Zlib = 0, StrippedHeader = 3 };
    int Order = 0;
    int Scope = Frames;
    bool IsEncryption = false;
    int Algorithm = Zlib;
    QByteArray Settings;
};

struct TMkvTrack {
    enum TType { Video = 1, Audio = 2, Subtitle = 17, Metadata = 33 };
    int Number = 0;
    int Type = 0;
    QByteArray CodecId, CodecPrivate;
    QByteArray Language = "eng"; // or a whole tag: "pt-BR"
    QString Name;
    TrackFlags Flags = { .isDefault = true };
    int64_t DefaultDuration = 0;                // ns of a frame
    int64_t CodecDelay = 0;                     // ns; its blocks are stamped so much later than they are heard
    std::vector<TMkvContentEncoding> Encodings; // in the order in which they are undone
    const char* Unread = nullptr;               // something that it has, and that would be lost here

    int PixelWidth = 0, PixelHeight = 0;
    int DisplayWidth = 0, DisplayHeight = 0;
    bool HasDisplaySize = true; // its unit may be "unknown"
    std::optional<Colour> Colours;

    int Channels = 1, BitDepth = 0;
    double SamplingFrequency = 8000, OutputSamplingFrequency = 0;

    // Undoes the encodings of that scope. False: the data are damaged.
    bool Decode(QByteArray& data, TMkvContentEncoding::TScope scope) const;
};

struct TMkvCueEntry {
    int Track = 0;
    int64_t Timestamp = 0;
    int64_t Duration = 0;         // of a subtitle; 0: not said
    int64_t Cluster = 0;          // its place in the file
    int64_t RelativePosition = 0; // of the block, in the cluster's value; 0: not said
};

struct TMkvSegment {
    int64_t Start = 0; // what the positions in the file count from
    int64_t FirstCluster = 0;
    std::set<int64_t> CuePositions;

    int64_t TimestampScale = 1'000'000; // ns
    double Duration = 0;                // in that scale
    std::vector<TMkvTrack> Tracks;
    std::vector<TDemuxChapter> Chapters;
    std::vector<AttachedFont> Fonts;

    Time TimeOf(int64_t timestamp) const;
};

// All but the cues, which stand at the file's end and wait for the first seek. Nothing: this is no Matroska file.
// Throws EHandOver.
std::optional<TMkvSegment> ReadMkvSegment(TByteReader& stream);

// Reads a file that another splitter plays: only its tracks and chapters, as far as they can be read. It may be WebM.
TMkvSegment ReadMkvNames(TByteReader& stream);

std::vector<TMkvCueEntry> ReadMkvCues(TByteReader& stream, const TMkvSegment& segment); // by their times
