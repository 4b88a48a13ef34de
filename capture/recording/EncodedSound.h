// The sound of a recording, from blocks of any format to a stream of its file: 16 bits, two channels at most.
#pragma once

#include "capture/CaptureOptions.h"
#include "capture/recording/ContainerFile.h"
#include "capture/recording/PlainSound.h"

struct TSoundEncoding {
    TSoundCodec Codec = WavSound;
    int BitRate = 192; // kbit/s
};

class TEncodedSound {
public:
    // Adds its stream to a file that hasn't begun. Beside pictures it starts at 0, with the encoder's padding; in a
    // file of its own, players are told to skip that.
    TEncodedSound(TContainerFile& file, TSoundEncoding encoding, const TSoundFormat& first, bool isBesidePictures);

    int Rate() const { return sound.Rate; }
    int Channels() const { return sound.Channels; }
    int64_t Frames() const { return frames; } // in the stream so far

    std::vector<int16_t> Convert(TSoundBlock block) { return sound.Convert(std::move(block)); }
    void Write(std::span<const int16_t> samples);
    void Finish();

private:
    void Deliver(bool isEncoded, TPackets packets);

    TContainerFile& file;
    std::unique_ptr<IAudioEncoder> encoder;
    TPlainSound sound;
    AVStream* stream = nullptr;
    int64_t shift = 0, frames = 0;
};
