// Compressed sound for a receiver: each frame in a burst that takes as long as the frame would, at four bytes for each
// sample. IEC 61937-3 (AC-3) and -5 (DTS).
#pragma once

#include "codecs/encoders/AudioEncoder.h"
#include "platform/graph/MediaType.h"

class TSoundBlock;

// What is in a burst, as its preamble says it.
enum TBurstData : uint16_t { Ac3Data = 1, Dts512Data = 11, Dts1024Data, Dts2048Data };

// Compressed sound travels as if it were 16-bit stereo. The kind of data follows the format.
MediaType BurstTypeOf(int sampleRate, TBurstData data);

struct TAudioBurst {
    TBurstData Data = Ac3Data;
    int SampleRate = 0;
    int Samples = 0;
    QByteArray Bytes;
};

// Wraps a whole frame of audioAc3 or audioDts; where DTS has an extension, its core. None: it is broken, or too long.
std::optional<TAudioBurst> BurstOf(int codecId, QByteArrayView frame);

// Encodes sound of 48 kHz to AC-3, from a time on.
class TReceiverEncoder {
public:
    static constexpr int Rate = 48000;
    static bool Takes(uint32_t speakers); // a mask, of the layouts that AC-3 has

    TReceiverEncoder(uint32_t speakers, int bitRateIndex, Time start);
    ~TReceiverEncoder();

    const uint32_t Speakers;
    const int BitRateIndex;
    Time End() const; // of what was given

    std::vector<TAudioBurst> Encode(TSoundBlock& block); // those that are full by now
    std::vector<TAudioBurst> Finish();

private:
    std::unique_ptr<IAudioEncoder> encoder; // null: it can't be opened
    const Time start;
    int64_t given = 0; // frames
};
