// Which streams of sound the player decodes by itself, and with which library.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"

struct TAudioCodecOptions;

struct TAudioCodecChoice {
    int CodecId = 0;            // a TAudioCodecId; 0: the stream is for the machine's decoder
    bool UsesOwnLibrary = true; // the codec's own goes before libavcodec
    QString Name = {};

    bool IsRaw() const { return CodecId >= audioLpcm && CodecId <= audioRawFloat; } // and needs no wrapper
};

struct TAudioCodecRules {
    const TAudioCodecOptions& Options;
    bool IsReserve = false;     // takes every codec, whatever the options say
    bool IsLive = false;        // the stream changes on a running connection: the same
    bool IsNextChannel = false; // of television: no other decoder can take over
    bool PassesDts = false;     // then only its core is needed
    bool RefusesPlain = false;
};

// A disc's packets of sound, as the sound that is in them.
MediaType Unwrapped(MediaType type);

// What the machine's decoder does better is refused: more than six channels, lossless sound of more than 16 bits, DTS
// that is more than a core, and every codec that has no row.
TAudioCodecChoice ChooseAudioCodec(const MediaType& type, const TAudioCodecRules& rules);

// The plain sound of DVDs.
struct TLpcmFormat {
    int StoredBits; // 16, 20 or 24
    TSoundFormat Unpacked;
};
std::optional<TLpcmFormat> LpcmFormatOf(const MediaType& type);

// The first wrapper that takes the stream; null: none does.
std::unique_ptr<TBaseAudioCodec> OpenAudioCodec(const TAudioCodecChoice& choice, const MediaType& type);
