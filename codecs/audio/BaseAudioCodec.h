// One stream of compressed sound, decoded by one library. Each library has its wrapper; the decoder filter chooses.
#pragma once

#include "audio/SoundBlock.h"
#include "platform/filters/Ffmpeg.h"

// Takes what a wrapper has decoded, piece by piece.
class ISoundSink {
public:
    virtual ~ISoundSink() = default;

    // The channels are in the order of their speakers' bits, and the format is the piece's own: it may change at any
    // time. `time` is that of the first frame, in the packets' time base; without one the piece goes on where the last
    // ended.
    virtual void TakeSound(
        const TSoundFormat& format, std::span<const std::byte> frames, std::optional<int64_t> time) = 0;
};

// Used by one thread at a time.
class TBaseAudioCodec {
public:
    virtual ~TBaseAudioCodec() = default;

    // Once, before anything else. False: the library is missing, or doesn't take the stream.
    virtual bool Open(int codecId, const MediaType& type) = 0;
    virtual QString LibraryName() const = 0; // as a person may know it

    // One whole frame, or what the container holds as one packet. Null: the stream has ended, and what is left comes
    // out. False: the packet was broken and is dropped; the next may be good.
    virtual bool Decode(const AVPacket* packet, ISoundSink& sink) = 0;

    virtual void Flush() = 0; // after it, nothing old is heard
};

// The player's own numbers of codecs. They stand in settings and reports, so they never change.
enum TAudioCodecId {
    audioMpegLibrary = 101, // MPEG audio through libavcodec; else audioMpeg
    audioVorbis = 102,
    audioAc3 = 103,
    audioWma1 = 104,
    audioWma2 = 105, // and its successors
    audioAac = 106,
    audioDts = 107,
    audioMuLaw = 113,
    audioALaw = 114,
    audioImaQuickTime = 115,
    audioImaWav = 116,
    audioMsAdpcm = 117,
    audioImaDk3 = 118,
    audioImaDk4 = 119,
    audioG726 = 125,
    audioFlashAdpcm = 127,
    audioAmv = 132,
    audioFlac = 133,
    audioAmrNarrow = 134,
    audioTta = 136,
    audioMace3 = 137,
    audioMace6 = 138,
    audioQdm2 = 139,
    audioCook = 140,
    audioReal144 = 142,
    audioReal288 = 143,
    audioAtrac3 = 144,
    audioNellymoser = 145,
    audioAmrWide = 190,
    audioWavPack = 191,
    audioAlac = 192,
    audioGsmQuickTime = 193,
    audioMpeg = 500,
    audioLpcm = 550, // of DVDs; this one and the raw ones need no wrapper
    audioRaw8 = 571,
    audioRaw16 = 572,
    audioRaw24 = 573,
    audioRaw32 = 574,
    audioRawFloat = 575,
    audioQDesign = 580,
    audioQcelp = 590,
    audioEvrc = 591,
    audioReal = 750,
    audioBroadcast = 800, // for the machine's decoder, which can't take over while television runs
};

enum class TAudioWrapper {
    LibAVCodec,
    Mplayer, // MPEG audio, and AC-3 through liba52
    LibMad,
    Faad,
    RealAac,
    Vorbis,
    Wma9,
    LibDts,
    RealAudio,
    Adpcm,
    QuickTime,
    Qcelp,
    Evrc,
};
std::unique_ptr<TBaseAudioCodec> MakeAudioCodec(TAudioWrapper wrapper); // not yet open
