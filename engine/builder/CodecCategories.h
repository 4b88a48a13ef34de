// The kinds of streams for which a person chooses a splitter or a decoder.
#pragma once

#include "platform/graph/FilterTable.h"

// Stored preferences hold a category as its number, or several as bits: the order is fixed.
enum TCodecCategory {
    Mpeg1Video,
    Mpeg2Video,
    Mp3Audio,
    Mpeg1Audio,
    Mpeg2Audio,
    Ac3Audio,
    DtsAudio,
    ProgramStream,
    SystemStream,
    WaveStream, // where a splitter is chosen, this is the number of the MP4 one
    AacAudio,
    VorbisAudio,
    XvidVideo,
    DivX3Video,
    DivX4Video,
    DivX5Video,
    TransportStream,
    OggStream,
    LpcmAudio,
    MpegAudioStream,
    H264Video,
    Vc1Video,
    Avc1Video,
};
constexpr int codecCategoryCount = Avc1Video + 1;

const std::vector<TypePair>& CodecMediaTypes(int category);     // empty for a number that is none
uint32_t CodecCategoriesOf(const std::vector<TypePair>& types); // a bit for each that shares a type

// The machine's best filter for it: one that names such a stream, else one that takes any. Null: there is none. A
// number that is no category asks for a splitter of any container. It makes filters, so not on the interface thread.
const RegisteredFilter* ListFiltersForCodecCategory(int category);
