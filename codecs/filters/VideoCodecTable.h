// Which streams of pictures the player decodes by itself, and with which library.
#pragma once

#include "codecs/video/BaseVideoCodec.h"

struct TVideoCodecOptions;

struct TVideoCodecChoice {
    int CodecId = 0;             // a TVideoCodecId; 0: the stream is for the machine's decoder
    bool UsesOwnLibrary = false; // the codec's own goes before libavcodec
    QString Name = {};
};

struct TVideoCodecRules {
    const TVideoCodecOptions& Options;
    bool IsReserve = false; // takes every codec, whatever the options say
    bool IsLive = false;    // the stream changes on a running connection: the same
};

TVideoCodecChoice ChooseVideoCodec(const MediaType& type, const TVideoCodecRules& rules);

// The first wrapper that takes the stream; null: none does.
std::unique_ptr<TBaseVideoCodec> OpenVideoCodec(const TVideoCodecChoice& choice, const TVideoStream& stream);
