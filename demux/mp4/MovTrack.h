// What a "trak" atom says. It looks into the movie's header, which must outlive it. ISO/IEC 14496-12, 8.3 to 8.7
#pragma once

#include "demux/SampleIndex.h"
#include "demux/mp4/Atom.h"

// Some sound has tables that count single moments: so many of them are stored in so many bytes.
struct TMovSoundBlock {
    uint32_t Frames = 0, Bytes = 0;
};

// Where a song says that it lies in its track, in samples. All 0: it doesn't.
struct TMovMusic {
    int64_t Delay = 0, Padding = 0, Length = 0;
};

struct TMovTrack {
    enum TKind { Other, Video, Audio, Text };

    int Index = 0; // among the movie's tracks
    uint32_t Id = 0;
    TKind Kind = Other;
    QString Name, Language;
    TrackFlags Flags;
    uint32_t TimeScale = 1;
    int Width = 0, Height = 0; // as it is shown

    TAtom Header, Edits, References, DataReferences, SampleTable;
    TAtom Description; // the first; its type names the format

    [[noreturn]] void HandOver(const QString& why) const;
    void CheckStructure() const; // hands over what would be played wrongly
    std::vector<uint32_t> ChapterTracks() const;

    // On the track's own time line. Hands over where they are more than `atMost`.
    TSampleIndex ReadSamples(TMovSoundBlock block, size_t atMost) const;

    // Moves them to the movie's time line, and leaves out what isn't played: of a song also an encoder's padding.
    // Answers when the track begins.
    Time ApplyEdits(TSampleIndex& index, uint32_t movieTimeScale, std::optional<TMovMusic> song) const;
};

TMovTrack ReadMovTrack(TAtom track, int index);

bool KeepsPictureAsItIs(QByteArrayView matrix); // it doesn't rotate, mirror or stretch
