/*
 * Decodes MPEG audio with libmad, one packet behind the caller. Decode swaps the new packet for
 * the waiting one, and DecodePacket decodes the latter with the start of the new one behind it; a
 * null packet brings out the last. Decoded frames go through AppendFrame into Sound, which sends
 * what a packet has made to the sink. Stream and Frame carry data from frame to frame, as does
 * Synth, so Flush sets up all three afresh.
 */
#include "codecs/audio/LibMadCodecAudio.h"

#if __has_include(<mad.h>)
#include "codecs/audio/PacketSound.h"
#include "filterbase/CodecModule.h"

#include <mad.h>

#include <algorithm>

namespace {

struct TMad : TCodecEntries {
    TMad()
        : TCodecEntries(TCodecLibrary::Mad)
    {
    }
    decltype(&mad_stream_init) StreamInit = Entry("mad_stream_init");
    decltype(&mad_stream_finish) StreamFinish = Entry("mad_stream_finish");
    decltype(&mad_stream_buffer) StreamBuffer = Entry("mad_stream_buffer");
    decltype(&mad_frame_init) FrameInit = Entry("mad_frame_init");
    decltype(&mad_frame_finish) FrameFinish = Entry("mad_frame_finish");
    decltype(&mad_frame_decode) FrameDecode = Entry("mad_frame_decode");
    decltype(&mad_frame_mute) FrameMute = Entry("mad_frame_mute");
    decltype(&mad_synth_init) SynthInit = Entry("mad_synth_init");
    decltype(&mad_synth_frame) SynthFrame = Entry("mad_synth_frame");
};

} // namespace

struct TLibMadCodecAudio::TState {
    // The check keeps missing functions from being called. A state that Open refuses for its codec
    // number gets here without Init, but make_unique has zeroed the structs, so they hold no
    // memory to free.
    ~TState()
    {
        if (Mad.IsComplete())
            Finish();
    }
    void Init()
    {
        Mad.StreamInit(&Stream);
        Mad.FrameInit(&Frame);
        Mad.SynthInit(&Synth);
    }
    void Finish()
    {
        Mad.FrameFinish(&Frame);
        Mad.StreamFinish(&Stream);
    }
    bool DecodePacket(const AVPacket& packet, const AVPacket* next, ISoundSink& sink);
    void AppendFrame();

    TMad Mad;
    mad_stream Stream;
    mad_frame Frame;
    mad_synth Synth;
    PacketPtr Waiting;          // for the next one, which says how much of its data is still needed
    // Stream keeps pointers into these bytes, so they may change only just before the next
    // StreamBuffer.
    std::vector<uint8_t> Bytes; // of a packet, and the guard behind it
    TPacketSound Sound;
};

bool TLibMadCodecAudio::TState::DecodePacket(const AVPacket& packet, const AVPacket* next, ISoundSink& sink)
{
    Bytes.assign(packet.data, packet.data + packet.size);
    if (next)
        Bytes.insert(Bytes.end(), next->data, next->data + std::min(next->size, MAD_BUFFER_GUARD));
    // Zeros fill what the next packet lacks: with a guard of 8 bytes, a packet of 417 and a next
    // one of 5, the buffer has 425 bytes and ends in three zeros.
    Bytes.resize(size_t(packet.size) + MAD_BUFFER_GUARD);
    Mad.StreamBuffer(&Stream, Bytes.data(), Bytes.size());

    const uint8_t* const end = Bytes.data() + packet.size;
    bool isFine = true;
    // A frame that begins in the guard belongs to the next packet and waits for its turn.
    while (Stream.next_frame < end) {
        if (Mad.FrameDecode(&Frame, &Stream) == 0) {
            AppendFrame();
        } else if (Stream.error == MAD_ERROR_BADDATAPTR) { // its data began before the place of a seek
            // Synthesising the muted frame gives silence of the frame's length, so what follows
            // keeps its time.
            Mad.FrameMute(&Frame);
            AppendFrame();
        } else {
            isFine = false;
            // After a recoverable error the next call looks for a later frame; the good ones are
            // still sent, though the result is false.
            if (!MAD_RECOVERABLE(Stream.error)) // the frame is cut off
                break;
        }
    }
    Sound.Give(packet, sink);
    return isFine;
}

void TLibMadCodecAudio::TState::AppendFrame()
{
    Mad.SynthFrame(&Synth, &Frame);
    const mad_pcm& made = Synth.pcm;
    float planes[2][std::size(made.samples[0])];
    for (int channel = 0; channel < made.channels; channel++) {
        // From fixed point to float: MAD_F_ONE becomes 1, half of it 0.5.
        for (int i = 0; i < made.length; i++)
            planes[channel][i] = float(made.samples[channel][i]) * (1.0f / float(MAD_F_ONE));
    }
    // Speaker 0 is unknown to Append, which then leaves the channels in the library's order.
    const TSpeakerPlane channels[] = { { planes[0], 0 }, { planes[1], 0 } };
    Sound.Append(int(made.samplerate), std::span(channels).first(made.channels), made.length);
}

TLibMadCodecAudio::TLibMadCodecAudio() = default;
TLibMadCodecAudio::~TLibMadCodecAudio() = default;

bool TLibMadCodecAudio::Open(int codecId, const MediaType&)
{
    auto made = std::make_unique<TState>();
    if (codecId != audioMpeg || !made->Mad.IsComplete())
        return false;
    made->Init();
    state = std::move(made);
    return true;
}

bool TLibMadCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    // An empty packet mustn't take the waiting one's place: that one would be decoded with only
    // zeros for its guard.
    if (!state || (packet && packet->size <= 0))
        return state != nullptr;
    const PacketPtr last = std::exchange(state->Waiting, PacketPtr(packet ? av_packet_clone(packet) : nullptr));
    return !last || state->DecodePacket(*last, packet, sink);
}

void TLibMadCodecAudio::Flush()
{
    if (!state)
        return;
    state->Finish();
    state->Init();
    state->Waiting.reset();
    state->Sound.Reset();
}

#else // the library was missing when the player was built

struct TLibMadCodecAudio::TState { };

TLibMadCodecAudio::TLibMadCodecAudio() = default;
TLibMadCodecAudio::~TLibMadCodecAudio() = default;
bool TLibMadCodecAudio::Open(int, const MediaType&) { return false; }
bool TLibMadCodecAudio::Decode(const AVPacket*, ISoundSink&) { return false; }
void TLibMadCodecAudio::Flush() { }

#endif
