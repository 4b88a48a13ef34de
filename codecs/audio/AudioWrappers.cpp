/*
 * Makes the codec object that belongs to a wrapper's number, and hands it over through the base
 * class that all of them share.
 */
#include "codecs/audio/ADPCMAudioCodec.h"
#include "codecs/audio/ClosedLibraries.h"
#include "codecs/audio/FAADCodecAudio.h"
#include "codecs/audio/LibDTSCodecAudio.h"
#include "codecs/audio/LibMadCodecAudio.h"
#include "codecs/audio/MpegAc3AudioCodec.h"
#include "codecs/audio/RealAudioCodec.h"
#include "codecs/audio/VorbisCodecAudio.h"

namespace {

template <class Wrapper> std::unique_ptr<TBaseAudioCodec> Make() { return std::make_unique<Wrapper>(); }

} // namespace

std::unique_ptr<TBaseAudioCodec> MakeAudioCodec(TAudioWrapper wrapper)
{
    // There is no default case, so a compiler that checks enums can tell when a new wrapper has no
    // line here.
    switch (wrapper) {
    case TAudioWrapper::LibAVCodec:
        return Make<TLibAVCodecAudio>();
    case TAudioWrapper::Mplayer:
        return Make<TMpegAc3AudioCodec>();
    case TAudioWrapper::LibMad:
        return Make<TLibMadCodecAudio>();
    case TAudioWrapper::Faad:
        return Make<TFAADCodecAudio>();
    case TAudioWrapper::Vorbis:
        return Make<TVorbisCodecAudio>();
    case TAudioWrapper::LibDts:
        return Make<TLibDTSCodecAudio>();
    case TAudioWrapper::RealAac:
        return Make<TRealAACCodec>();
    case TAudioWrapper::Wma9:
        return Make<TWMA9CodecAudio>();
    case TAudioWrapper::RealAudio:
        return Make<TRealAudioCodec>();
    case TAudioWrapper::Adpcm:
        return Make<TADPCMAudioCodec>();
    case TAudioWrapper::QuickTime:
        return Make<TQTAudioCodec>();
    // The class for QuickTime takes audioQcelp among others; this one takes nothing else.
    case TAudioWrapper::Qcelp:
        return Make<TQSCLAudioCodec>();
    case TAudioWrapper::Evrc:
        return Make<TEVRCAudioCodec>();
    }
    // Reached only with a value that is none of the cases above. The caller then gets null instead
    // of a codec.
    return nullptr;
}
