// FLI and FLC animations: frames of 256 colours, each as what has changed since the one before it.
// After Jim Kent's "The FLIC File Format" (Dr. Dobb's Journal, March 1993).
#pragma once

#include "core/streams/ByteReader.h"
#include "platform/graph/Time.h"

#include <array>
#include <vector>

class TFlicFile {
public:
    explicit TFlicFile(IByteSource& source);

    bool Open(); // false: none, or of another kind. Throws EReadFailed, as Decode does.

    int Width() const { return width; }
    int Height() const { return height; }
    int FrameCount() const { return int(frames.size()); }
    Time FrameTime() const { return frameTime; }

    // The picture becomes that frame, from the last one or from a key frame on. Gives up halfway when told to.
    template <class Stopped> void Decode(int frame, Stopped isStopped)
    {
        for (int next = FirstToDecode(frame); next <= frame && !isStopped(); next++)
            DecodeNext(next);
    }

    std::span<const uint8_t> Row(int y) const
    {
        return std::span(pixels).subspan(size_t(y) * size_t(width), size_t(width));
    }
    const std::array<uint32_t, 256>& Palette() const { return palette; } // 0x00RRGGBB

private:
    struct TFrame {
        int64_t Position = 0; // of its first chunk
        int64_t End = 0;
        bool IsKey = false; // it needs no other
    };

    bool ReadFrame(int64_t start);
    int FirstToDecode(int frame) const;
    void DecodeNext(int frame);
    void DecodeChunk(int type, TByteReader data);
    int ReadPalette(TByteReader& data, int shift);
    void ReadCopy(TByteReader& data);
    void ReadRuns(TByteReader& data);
    void ReadByteChanges(TByteReader& data);
    void ReadWordChanges(TByteReader& data);
    std::span<uint8_t> RowOf(int y) { return std::span(pixels).subspan(size_t(y) * size_t(width), size_t(width)); }

    TByteReader file;
    int width = 0, height = 0;
    Time frameTime = 0;
    std::vector<TFrame> frames;

    int decoded = -1; // the frame that `pixels` holds
    std::vector<uint8_t> pixels;
    std::array<uint32_t, 256> palette {};
};
