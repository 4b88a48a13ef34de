// AC-3 and DTS as they lie in a file, one frame after another.
#pragma once

#include "core/streams/ByteReader.h"
#include "platform/graph/Time.h"

#include <optional>

struct TSoundFrame {
    enum TKind { Ac3, Dts };
    TKind Kind = Ac3;
    bool IsPlain = true; // the bytes stand in the order of the published formats, all of their bits in use
    int Length = 0;      // bytes in the file
    int Samples = 0, SampleRate = 0, Channels = 0;
    int BitRate = 0; // bit/s; 0: it doesn't say
};

// Reads the frame that begins with the first byte. E-AC-3 and what DTS-HD adds are none.
std::optional<TSoundFrame> ParseSoundFrame(QByteArrayView bytes);

class TSoundFrameFile {
public:
    explicit TSoundFrameFile(IByteSource& source);

    // Both: false, where the file is of another kind, or its frames come at no even rate. They throw EReadFailed, as
    // ReadFrame does.
    bool OpenRaw();
    bool OpenWave(); // sound that passes for samples

    const TSoundFrame& First() const { return first; }
    int LargestFrame() const { return largest; }
    Time Duration() const { return TimeOfFrame(count); }
    Time TimeOfFrame(int64_t number) const;
    int64_t FrameAt(Time time) const;

    // The frame of that number, or the next that is sound, whose number it then becomes. Empty: the end.
    QByteArray ReadFrame(int64_t& number);

private:
    static constexpr qsizetype headSize = 20;

    bool Open(int64_t from, int64_t to, int64_t mostBefore);
    bool IsLikeFirst(int64_t position);
    std::optional<int64_t> FindFrame(int64_t from, int64_t mostBytes);
    int64_t PlaceOf(int64_t number) const;
    int64_t NumberAt(int64_t position) const;

    TByteReader file;
    TSoundFrame first;
    int largest = 0;
    int64_t start = 0, end = 0; // of the frames
    int64_t count = 0;

    // So many bytes hold so many frames.
    int64_t stepBytes = 1, stepFrames = 1;

    int64_t nextNumber = 0, nextPlace = 0; // behind the last one that was read
};
