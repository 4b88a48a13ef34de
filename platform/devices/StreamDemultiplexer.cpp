/*
 * Takes an MPEG stream apart while it arrives. Take appends bytes on the caller's thread and feeds
 * the clock; the capturing thread pulls them out through ReadBytes, which FFmpeg calls, and Send
 * gives the packets their times and pins. `broadcast` counts up when another stream begins, and
 * `openBroadcast` is the one the container was opened for: once they differ, reading ends and
 * Capture opens the container anew. Identify has to come before the graph runs, for Capture uses
 * both pins without asking whether they exist.
 */
#include "platform/devices/StreamDemultiplexer.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t mostBytes = 32 << 20; // nobody takes them apart any more
constexpr int readSize = 32 * 1024;

// From when a packet is due at the sender until it is seen or heard here: decoders work on several pictures at once,
// and the output of sound has some in hand.
constexpr Time delay = 600 * millisecond;

// A codec's parameters come with its first whole picture.
constexpr int64_t longestLook = 2 * AV_TIME_BASE;

constexpr int pictureGroup = 0, soundGroup = 1; // as IAMStreamSelect has them

// What most stations send.
std::vector<MediaType> UsualTypes(AVMediaType kind)
{
    // Nothing is read with this context. It only lends a stream to hold the parameters, so that
    // TypesOf describes the usual formats just as it does real ones.
    const std::unique_ptr<AVFormatContext, FfmpegFreePlain<avformat_free_context>> context(avformat_alloc_context());
    AVStream* const stream = avformat_new_stream(context.get(), nullptr);
    auto& track = *stream->codecpar;
    track.codec_type = kind;
    track.codec_id = kind == AVMEDIA_TYPE_VIDEO ? AV_CODEC_ID_MPEG2VIDEO : AV_CODEC_ID_AC3;
    track.width = 720;
    track.height = 480;
    track.sample_rate = 48000;
    av_channel_layout_default(&track.ch_layout, 2);
    return TypesOf(*stream);
}

} // namespace

// ---- input ----------------------------------------------------------------------------------------

StreamDemultiplexer::StreamInput::StreamInput(StreamDemultiplexer& demultiplexer)
    : InputPin(demultiplexer, "MPEG-2 Stream")
    , demultiplexer(demultiplexer)
{
}

bool StreamDemultiplexer::StreamInput::Accepts(const MediaType& type) const
{
    return type.major == MEDIATYPE_Stream
        && (type.subtype == MEDIASUBTYPE_MPEG2_TRANSPORT || type.subtype == MEDIASUBTYPE_MPEG2_PROGRAM);
}

Result StreamDemultiplexer::StreamInput::Receive(SampleRef sample)
{
    std::lock_guard hold(receiveLock);
    const Result result = Prepare(*sample);
    if (result == S_OK)
        demultiplexer.Take(BytesOf(*sample), sample->discontinuity);
    return result;
}

void StreamDemultiplexer::Take(std::span<const std::byte> more, bool newBroadcast)
{
    std::lock_guard hold(byteLock);
    // A backlog of more than 32 MB is treated like a new broadcast: it is thrown away, and the
    // higher count makes the reading side begin again instead of going on after a gap.
    if (newBroadcast || bytes.size() > mostBytes) {
        bytes.clear();
        taken = 0;
        clock.Reset();
        broadcast++;
    }
    // The clock is read on arrival, not when the bytes are taken apart, since it compares the
    // sender's time with the moment they came. The same lock covers the clock and the count, so
    // Send can tell whether they belong together.
    clock.Read(more, MachineTime());
    bytes.insert(bytes.end(), more.begin(), more.end());
    bytesCame.notify_all();
}

// ---- pins -----------------------------------------------------------------------------------------

StreamDemultiplexer::StreamDemultiplexer()
    : input(*this)
{
}

StreamDemultiplexer::~StreamDemultiplexer()
{
    // The thread may still be reading from the container, so it has to end before Close frees
    // that.
    Halt();
    Close();
}

std::vector<Pin*> StreamDemultiplexer::Pins()
{
    auto all = LiveSource::Pins();
    all.insert(all.begin(), &input);
    return all;
}

void StreamDemultiplexer::Identify(const std::function<bool()>& feed)
{
    wait = feed;
    bool isKnown = false;
    // During Open, ReadBytes calls `feed` whenever it runs out of bytes. A failed try has used up
    // what it read, and the next goes on with what follows.
    while (!(isKnown = Open()) && feed()) { }
    wait = nullptr;
    const auto typesOf = [&](int stream, AVMediaType kind) {
        return stream >= 0 ? TypesOf(*container->streams[stream]) : UsualTypes(kind);
    };
    // Open also answers false when it got a container without usable tracks. Closing it here sets
    // both streams to -1, so typesOf falls back to the usual types and doesn't touch a container
    // that is gone.
    if (!isKnown)
        Close();
    const auto soundTypes = typesOf(soundStream, AVMEDIA_TYPE_AUDIO);
    pictures = &AddPin("MPEG Video", typesOf(pictureStream, AVMEDIA_TYPE_VIDEO));
    const bool isAc3 = !soundTypes.empty() && soundTypes.front().subtype == SubtypeOf(0x2000);
    sound = &AddPin(isAc3 ? "AC3 Audio" : "MPEG Audio", soundTypes);
}

// ---- taking it apart ------------------------------------------------------------------------------

void StreamDemultiplexer::Capture(std::stop_token stop)
{
    // A new broadcast ends the wait even without bytes, so that ReadBytes can report the end of
    // the old one. A stop ends it too, and the answer is false if nothing has come by then.
    wait = [this, stop] {
        std::unique_lock hold(byteLock);
        return bytesCame.wait(hold, stop, [this] { return taken < bytes.size() || broadcast != openBroadcast; });
    };
    if (!container) { // nothing is there yet, and the graph shall run all the same
        pictures->PutEnd();
        sound->PutEnd();
    }
    while (!stop.stop_requested()) {
        PacketPtr packet(av_packet_alloc());
        if (container && av_read_frame(container, packet.get()) >= 0)
            Send(std::move(packet));
        else if (!stop.stop_requested())
            (void)Open();
    }
}

// Gives FFmpeg what is there, even if it is less than it asked for: with 100 bytes waiting and
// 32768 wanted, it gets 100. `taken` moves on instead of the bytes, which are cleared once all are
// used.
int StreamDemultiplexer::ReadBytes(std::span<uint8_t> to)
{
    for (;;) {
        {
            std::lock_guard hold(byteLock);
            if (broadcast != openBroadcast)
                return AVERROR_EOF;
            if (const size_t count = std::min(bytes.size() - taken, to.size())) {
                std::memcpy(to.data(), bytes.data() + taken, count);
                taken += count;
                if (taken == bytes.size()) {
                    bytes.clear();
                    taken = 0;
                }
                return int(count);
            }
        }
        // The lock must be free here, for the wait that Capture sets takes it itself.
        if (!wait())
            return AVERROR_EXIT;
    }
}

bool StreamDemultiplexer::Open()
{
    Close();
    {
        // Noted before the first read, else ReadBytes would report the end at once. If yet another
        // broadcast begins meanwhile, opening fails and Capture tries again.
        std::lock_guard hold(byteLock);
        openBroadcast = broadcast;
    }
    const auto read = [](void* self, uint8_t* to, int count) {
        return static_cast<StreamDemultiplexer*>(self)->ReadBytes({ to, size_t(count) });
    };
    reader = avio_alloc_context(static_cast<uint8_t*>(av_malloc(readSize)), readSize, 0, this, read, nullptr, nullptr);
    container = avformat_alloc_context();
    container->pb = reader;
    container->flags |= AVFMT_FLAG_CUSTOM_IO | AVFMT_FLAG_NOBUFFER;
    container->max_analyze_duration = longestLook;
    if (avformat_open_input(&container, nullptr, nullptr, nullptr) < 0
        || avformat_find_stream_info(container, nullptr) < 0) {
        Close();
        return false;
    }
    ChooseTracks();
    isNewPicture = isNewSound = true;
    return pictureStream >= 0 || soundStream >= 0;
}

void StreamDemultiplexer::Close()
{
    // Also right when nothing is open or opening failed halfway. With custom input FFmpeg leaves
    // the reader to us, and freeing the reader doesn't free its buffer; that pointer is taken from
    // the reader because FFmpeg may have replaced the buffer.
    avformat_close_input(&container);
    if (reader)
        av_freep(&reader->buffer);
    avio_context_free(&reader);
    pictureStream = soundStream = -1;
}

void StreamDemultiplexer::ChooseTracks()
{
    // One entry for each stream of the container, so that an index here is also the stream's
    // number there. Those that can't be used stay empty, and Info refuses them.
    std::vector<Stream> found(container->nb_streams);
    pictureStream = soundStream = -1;
    for (unsigned i = 0; i < container->nb_streams; i++) {
        const AVStream& stream = *container->streams[i];
        const auto types = TypesOf(stream);
        const bool isPicture = stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
        if (types.empty() || (!isPicture && stream.codecpar->codec_type != AVMEDIA_TYPE_AUDIO))
            continue;
        const auto* language = av_dict_get(stream.metadata, "language", nullptr, 0);
        found[i] = { types.front(), false, isPicture ? pictureGroup : soundGroup, {},
            QString::fromUtf8(language ? language->value : "") };
        int& chosen = isPicture ? pictureStream : soundStream;
        if (chosen < 0)
            chosen = int(i);
    }
    // A choice made by Enable doesn't outlast the broadcast: its number may mean something else in
    // the next one.
    wantedSound = soundStream;
    hasPicture = pictureStream >= 0;
    // Identify opens the container before it makes the pins, so they can still be null.
    if (pictures && pictureStream < 0)
        pictures->PutEnd();
    if (sound && soundStream < 0)
        sound->PutEnd();
    std::lock_guard hold(trackLock);
    tracks = std::move(found);
}

void StreamDemultiplexer::Send(PacketPtr packet)
{
    // Enable runs on other threads and only sets the atomic. Its choice takes effect here, with
    // the next packet.
    soundStream = wantedSound;
    const bool isPicture = packet->stream_index == pictureStream;
    if (!isPicture && packet->stream_index != soundStream)
        return;
    const AVStream& stream = *container->streams[packet->stream_index];
    {
        std::lock_guard hold(byteLock);
        if (broadcast != openBroadcast) // the clock is another's already
            return;
        for (int64_t* time : { &packet->pts, &packet->dts }) {
            // A stamp half a second ahead of the sender's clock is due half a second after that
            // clock's reading was shown here, and 600 ms are added to that.
            const auto due = *time == AV_NOPTS_VALUE ? std::nullopt : clock.Place(*time);
            *time = due ? *due + delay : AV_NOPTS_VALUE;
        }
    }
    if (packet->pts == AV_NOPTS_VALUE && packet->dts == AV_NOPTS_VALUE)
        return;
    packet->duration = av_rescale_q(packet->duration, stream.time_base, graphTime);
    // Each packet of sound can be decoded alone, so the pin may drop any of them; pictures keep
    // the flags that FFmpeg gave them.
    packet->flags |= isPicture ? 0 : AV_PKT_FLAG_DISPOSABLE;
    LivePin& pin = isPicture ? *pictures : *sound;
    pin.SetTypes(TypesOf(stream));
    // Only the first packet of each kind after Open is marked as new.
    pin.Put(std::move(packet), std::exchange(isPicture ? isNewPicture : isNewSound, false));
}

// ---- tracks ---------------------------------------------------------------------------------------

int StreamDemultiplexer::Count()
{
    std::lock_guard hold(trackLock);
    return int(tracks.size());
}

Result StreamDemultiplexer::Info(int index, Stream& stream)
{
    std::lock_guard hold(trackLock);
    if (index < 0 || index >= int(tracks.size()) || tracks[size_t(index)].type.major == GUID_NULL)
        return S_FALSE;
    stream = tracks[size_t(index)];
    stream.isEnabled = stream.group == pictureGroup || index == wantedSound;
    return S_OK;
}

Result StreamDemultiplexer::Enable(int index)
{
    Stream stream;
    if (Info(index, stream) != S_OK)
        return E_INVALIDARG;
    if (stream.group == soundGroup)
        wantedSound = index;
    return S_OK;
}
