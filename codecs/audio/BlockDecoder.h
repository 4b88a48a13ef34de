// What liba52 and libdca have in common: a frame is decoded in blocks of 256 samples, in which each channel has a
// plane.
#pragma once

#include "codecs/audio/PacketSound.h"

#include <utility>
#include <vector>

// `Entries` are the library's, with Init, Block, Samples and Free. `State` is what it decodes with.
template <class Entries, class State> class TBlockDecoder {
public:
    virtual ~TBlockDecoder() { Close(); }

    bool Open() // false: the library is missing
    {
        decoder = library.IsComplete() ? library.Init(0) : nullptr;
        return decoder != nullptr;
    }
    bool Decode(const AVPacket& packet, ISoundSink& sink)
    {
        bytes.assign(packet.data, packet.data + packet.size);
        bytes.resize(bytes.size() + AV_INPUT_BUFFER_PADDING_SIZE);
        const bool isFine = decoder && AppendFrame(bytes.data(), packet.size);
        sound.Give(packet, sink);
        return isFine;
    }
    void Flush()
    {
        Close(); // half of the last block is still in it
        (void)Open();
        sound.Reset();
    }

protected:
    virtual bool AppendFrame(uint8_t* frame, int size) = 0; // false: it is broken
    bool AppendBlocks(int count, int rate, const std::vector<uint32_t>& speakers)
    {
        constexpr int blockSamples = 256;
        bool isFine = true;
        for (; count > 0; count--) {
            isFine = isFine && library.Block(decoder) == 0; // what follows a broken one can't be read either
            sound.Append(rate, speakers, isFine ? library.Samples(decoder) : nullptr, blockSamples);
        }
        return isFine;
    }

    Entries library;
    State* decoder = nullptr;

private:
    void Close()
    {
        if (decoder)
            library.Free(std::exchange(decoder, nullptr));
    }

    std::vector<uint8_t> bytes; // of a packet; the library reads a little past their end
    TPacketSound sound;
};
