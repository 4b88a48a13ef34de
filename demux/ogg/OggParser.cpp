// https://www.rfc-editor.org/rfc/rfc3533
#include "demux/ogg/OggParser.h"

#include "demux/PacketChain.h"
#include "demux/ogg/OggLibraries.h"
#include "demux/ogg/OggMappings.h"
#include "tags/TagText.h"

#include <cmath>

#ifdef HAS_OGG

namespace {

constexpr int readSize = 8 << 10;
constexpr int64_t mostBeforeFirstTime = 4 << 20; // bytes of data in which every track must have begun
// Checked after the stream is added, so 256 streams pass and the 257th throws.
constexpr size_t mostStreams = 256;

// Finds the pages of a file, from any byte.
class TPageReader {
public:
    TPageReader(const TOggLibrary& library, TByteReader& stream)
        : library(library)
        , stream(stream)
    {
        library.SyncInit(&sync);
    }
    TPageReader(const TPageReader&) = delete;
    ~TPageReader() { library.SyncClear(&sync); }

    ogg_page Page {}; // lasts until the next call
    // Where Page begins in the file. PacketsOf and the seek marks build on it.
    int64_t Position = 0;
    // While true, Next throws once one call has passed over more than largestHole bytes without a
    // page, and Walk stops at a page of an unexpected stream.
    bool IsOpening = true;

    void Restart(int64_t from)
    {
        library.SyncReset(&sync);
        stream.SeekTo(from);
        next = from;
    }

    // SyncPageSeek gives a page's length, 0 when it needs more bytes, or minus the count of bytes
    // it skipped. Either count moves next on, so Position ends at the page itself: from next =
    // 1000, a result of -200 and then 4500 gives Position 1200 and next 5700.
    bool Next()
    {
        for (const int64_t from = next;;) {
            if (IsOpening && next - from > TPacketChain::largestHole)
                throw EHandOver("a hole");
            const long length = library.SyncPageSeek(&sync, &Page); // below 0: so many bytes were no page
            Position = std::exchange(next, next + std::abs(length));
            if (length > 0)
                return true;
            if (length == 0 && !Feed())
                return false;
        }
    }

private:
    bool Feed()
    {
        const QByteArrayView bytes = stream.Peek(readSize);
        // The buffer may move here, which is why Page dies with the next call.
        char* to = library.SyncBuffer(&sync, readSize);
        if (bytes.isEmpty() || !to)
            return false;
        std::ranges::copy(bytes, to);
        library.SyncWrote(&sync, long(bytes.size()));
        return stream.Skip(bytes.size());
    }

    const TOggLibrary& library;
    TByteReader& stream;
    ogg_sync_state sync;
    // The file offset up to which libogg has gone through the bytes. The byte stream itself is
    // ahead of it by whatever is still buffered.
    int64_t next = 0;
};

struct TOggPacket {
    QByteArrayView Bytes; // last until the stream's next page
    int64_t Position = 0; // of the page on which it begins
};

struct TTimedFrame : TOggFrame {
    int64_t Position = 0;        // reading from here brings it, with its time
    std::optional<double> Start; // in units
    double Padding = 0;          // units at its end
};

// Puts the packets of one stream together, and gives them times.
class TOggLogicalStream {
public:
    TOggLogicalStream(const TOggLibrary& library, int serial, int number)
        : Number(number)
        , library(library)
    {
        library.StreamInit(&state, serial);
    }
    TOggLogicalStream(const TOggLogicalStream&) = delete;
    ~TOggLogicalStream() { library.StreamClear(&state); }

    // Counts the first pages from 0, also those of streams without a track, and serves as the
    // track's number.
    const int Number;
    std::unique_ptr<TOggMapping> Mapping; // null: it has no track
    std::optional<int64_t> DataBegin;     // the page of the first packet that is no header
    std::optional<Time> FirstTime;

    void Restart();
    std::vector<TOggPacket> PacketsOf(ogg_page& page, int64_t position);
    std::vector<TTimedFrame> FramesOf(const ogg_page& page, std::span<const TOggPacket> packets);

    // The clamp keeps llround within 64 bits and leaves room to subtract zero afterwards.
    Time TimeOf(double units) const { return std::llround(std::clamp(units * Mapping->UnitTime, -1e17, 1e17)); }

private:
    void GiveTimes(const ogg_page& page, std::vector<TTimedFrame>& frames);

    const TOggLibrary& library;
    ogg_stream_state state;
    std::optional<int64_t> begun;        // the page on which the next packet has begun
    std::optional<int64_t> lastPosition; // of the frame before
    // Empty after a restart, a hole or a frame of unknown length, until a page states a time
    // again.
    std::optional<double> end;           // of the page before, in units
};

// Drops half-built packets and the running count of time. DataBegin and FirstTime stay, since they
// describe the file and not the reading place.
void TOggLogicalStream::Restart()
{
    library.StreamReset(&state);
    begun = lastPosition = {};
    end = {};
    if (Mapping)
        Mapping->Restart();
}

// Gives each packet the page on which it began, which may lie before the one that completes it. If
// the page at 1000 ends packet A and starts B, and the page at 5500 continues B, both get 1000,
// and what follows B gets 5500.
std::vector<TOggPacket> TOggLogicalStream::PacketsOf(ogg_page& page, int64_t position)
{
    std::vector<TOggPacket> packets;
    if (library.StreamPageIn(&state, &page) != 0)
        return packets;
    // A continued page keeps the earlier begin. After a restart there is none: libogg drops the
    // tail of the cut packet, and the next one begins here.
    if (!begun || !library.PageIsContinued(&page))
        begun = position;
    ogg_packet packet;
    while (const int result = library.StreamPacketOut(&state, &packet)) {
        if (result > 0)
            packets.push_back({ QByteArrayView(packet.packet, packet.bytes), *begun });
        else // a hole
            end = {};
        begun = position;
    }
    return packets;
}

// Packets must come in file order, as the mapping may remember the last one. A sound frame gets
// the position of the frame before it: packets that begin at 1000, 5500 and 5500 give 1000, 1000
// and 5500.
std::vector<TTimedFrame> TOggLogicalStream::FramesOf(const ogg_page& page, std::span<const TOggPacket> packets)
{
    std::vector<TTimedFrame> frames;
    for (const TOggPacket& packet : packets) {
        const auto frame = Mapping->FrameOf(packet.Bytes);
        if (!frame)
            continue;
        // The length of sound may depend on the packet before it.
        const int64_t before = std::exchange(lastPosition, packet.Position).value_or(packet.Position);
        frames.push_back({ *frame, Mapping->Kind == TOggMapping::Sound ? before : packet.Position, {}, 0 });
    }
    GiveTimes(page, frames);
    return frames;
}

// A page has the time of its last packet only; the others are counted back from it.
void TOggLogicalStream::GiveTimes(const ogg_page& page, std::vector<TTimedFrame>& frames)
{
    const int64_t granule = library.PageGranule(&page);
    if (frames.empty())
        return;
    std::optional<double> stated;
    if (granule >= 0) {
        // Makes the stated time the end of the last packet in both conventions: a start of 90 with
        // a length of 1 becomes 91.
        const int64_t last = Mapping->GranuleIsStart ? frames.back().Units.value_or(0) : 0;
        stated = double(Mapping->UnitsOf(granule)) + double(last);
    }
    // The last page of sound may end before its packets do.
    const bool isTrimmed = Mapping->Kind == TOggMapping::Sound && !Mapping->GranuleIsStart && library.PageIsLast(&page);
    const bool countsOn = isTrimmed || !stated; // some writers leave the time out
    // The data of a stream begins at 0, with a primer lying wholly before it. A mapping that sets
    // IsPrimer must therefore give Units too.
    if (countsOn && frames.front().Position == DataBegin && !end)
        end = frames.front().IsPrimer ? -double(*frames.front().Units) : 0;

    if (end && countsOn) {
        // With end at 10000, three frames of 1024 and a stated 11500, the frames end at 11024,
        // 12048 and 13072, so their padding is 0, 548 and the full 1024. A frame without a length
        // stops the count, and those after it get no Start.
        for (auto frame = frames.begin(); frame != frames.end() && end; frame++) {
            frame->Start = end;
            end = frame->Units ? std::optional(*end + double(*frame->Units)) : std::nullopt;
            if (end && stated)
                frame->Padding = std::clamp(*end - *stated, 0.0, double(*frame->Units));
        }
    } else if (stated) {
        double at = *stated;
        // From a stated 5000, three frames of 1024 start at 3976, 2952 and 1928. Only the last
        // frame may lack a length, and then starts at the stated time; an earlier one without it
        // ends the count.
        for (auto frame = frames.rbegin(); frame != frames.rend() && (frame->Units || frame == frames.rbegin());
             frame++)
            frame->Start = at -= double(frame->Units.value_or(0));
        if (!frames.front().Start && frames.front().Position == DataBegin && !end)
            frames.front().Start = 0;
        // The stated time replaces the counted one, so errors don't add up from page to page.
        end = stated;
    }
}

// Open reads the first pages, headers and first data, adds the tracks, measures the length and
// seeks to 0. After that ReadPacket takes one page at a time and Emit sorts its frames into the
// queues. Measuring and seeking go through Walk, which shares the page reader and the streams'
// state with ReadPacket, so reading can only go on after a Restart.
class TOggParser : public TDemuxParser {
public:
    explicit TOggParser(TDemuxContext& context)
        : context(context)
    {
        chain.Walk = [this](int64_t from, const TPacketChain::TVisitor& visit) { Walk(from, visit); };
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;

private:
    void AddStream();
    void TakeOpeningPage(TOggLogicalStream& stream);
    bool HaveAllBegun() const;
    void AddTracks();
    void MeasureLength();

    void Restart(int64_t from);
    TOggLogicalStream* StreamOfPage();
    std::vector<TTimedFrame> FramesOfPage(TOggLogicalStream& stream);
    void Walk(int64_t from, const TPacketChain::TVisitor& visit);
    TPacketQueue* QueueOf(const TOggLogicalStream& stream);
    void Emit(const TOggLogicalStream& stream, const TTimedFrame& frame, TPacketQueue& queue);

    TDemuxContext& context;
    // Must stand before pages and streams, which refer to it and still call it in their
    // destructors.
    const TOggLibrary library;
    TPageReader pages { library, context.Stream };
    std::map<int, TOggLogicalStream> streams; // by their serial numbers
    TPacketChain chain;
    std::optional<int64_t> dataBegin;
    // The earliest start among pictures and sound, subtracted from all times handed out.
    Time zero = 0;
    bool isChained = false;

    TSeekPlace place;
    // Set by each seek: sound is dropped until a frame has a time that can be relied on.
    bool soundAwaitsTime = false;
};

// ---- opening --------------------------------------------------------------------------------------

bool TOggParser::Open()
{
    pages.Restart(0);
    bool hasPage = pages.Next();
    // The first pages of all streams come before any other page. The page that ends this loop is
    // already read and goes into the next one.
    for (; hasPage && library.PageIsFirst(&pages.Page); hasPage = pages.Next())
        AddStream();
    for (; hasPage && !streams.empty(); hasPage = !HaveAllBegun() && pages.Next()) {
        if (TOggLogicalStream* stream = StreamOfPage(); stream && stream->Mapping)
            TakeOpeningPage(*stream);
        if (isChained || (dataBegin && pages.Position - *dataBegin > mostBeforeFirstTime))
            break;
    }
    if (!dataBegin)
        return false;
    AddTracks();
    MeasureLength();
    // Only after the length is measured, as that walk must still stop at chained streams and throw
    // at holes.
    pages.IsOpening = false;
    Seek(0, false);
    return true;
}

void TOggParser::AddStream()
{
    const int serial = library.PageSerial(&pages.Page);
    // The number is the map's size before the insertion. A serial number seen twice finds the old
    // entry, and isNew is false.
    const auto [at, isNew] = streams.try_emplace(serial, library, serial, int(streams.size()));
    const auto packets = at->second.PacketsOf(pages.Page, pages.Position);
    if (!isNew || packets.size() != 1 || streams.size() > mostStreams)
        throw EHandOver("the first pages are not one for each stream");
    at->second.Mapping = RecogniseOggStream(packets.front().Bytes, library);
}

void TOggParser::TakeOpeningPage(TOggLogicalStream& stream)
{
    const auto packets = stream.PacketsOf(pages.Page, pages.Position);
    auto data = packets.begin();
    // Once DataBegin is known, no packet is offered as a header again.
    while (data != packets.end() && !stream.DataBegin && stream.Mapping->TakeHeader(data->Bytes))
        data++;
    if (data == packets.end() || stream.FirstTime)
        return;
    stream.DataBegin = stream.DataBegin.value_or(data->Position);
    dataBegin = std::min(dataBegin.value_or(INT64_MAX), *stream.DataBegin);
    for (const TTimedFrame& frame : stream.FramesOf(pages.Page, { data, packets.end() })) {
        // With TrimsStart, a first frame at -312 counts as 0, so that zero doesn't move back to
        // sound that isn't part of the stream.
        if (frame.Start && !stream.FirstTime)
            stream.FirstTime = stream.TimeOf(stream.Mapping->TrimsStart ? std::max(*frame.Start, 0.0) : *frame.Start);
    }
}

// Text doesn't hold up the opening, since its first line may come late in the file.
bool TOggParser::HaveAllBegun() const
{
    return dataBegin && std::ranges::all_of(streams, [](const auto& each) {
        const TOggLogicalStream& stream = each.second;
        return !stream.Mapping || stream.Mapping->Kind == TOggMapping::Text || stream.FirstTime;
    });
}

void TOggParser::AddTracks()
{
    std::optional<Time> first;
    for (auto& [serial, stream] : streams) {
        if (!stream.Mapping)
            continue;
        TDemuxTrack& track = stream.Mapping->AddTrack(context, stream.Number);
        ApplyOggComments(stream.Mapping->Comments, track, context.Chapters);
        if (stream.FirstTime && stream.Mapping->Kind != TOggMapping::Text)
            first = std::min(first.value_or(INT64_MAX), *stream.FirstTime);
    }
    // If sound begins at 500 and pictures at 700, zero is 500 and the pictures start at 200.
    zero = first.value_or(0);
    chain.Begin = *dataBegin;
    chain.End = context.Stream.Size();
}

void TOggParser::MeasureLength()
{
    if (chain.End < 0)
        return;
    const bool jumps = chain.ClockJumps();
    context.Duration = chain.Length = chain.EndTime();
    // Asked only after the chain's calls, because Walk is what sets isChained beyond the opening
    // pages.
    if (isChained)
        throw EHandOver("chained streams");
    if (jumps || context.Duration <= 0)
        throw EHandOver(jumps ? "the clock jumps" : "no length");
}

// ---- reading --------------------------------------------------------------------------------------

void TOggParser::Restart(int64_t from)
{
    pages.Restart(from);
    for (auto& [serial, stream] : streams)
        stream.Restart();
}

// Null: one that begins within the file.
TOggLogicalStream* TOggParser::StreamOfPage()
{
    const auto found = streams.find(library.PageSerial(&pages.Page));
    if (found != streams.end() && !library.PageIsFirst(&pages.Page))
        return &found->second;
    isChained = true;
    return nullptr;
}

std::vector<TTimedFrame> TOggParser::FramesOfPage(TOggLogicalStream& stream)
{
    // Pages before the data hold headers, which FrameOf must not get.
    if (!stream.Mapping || pages.Position < stream.DataBegin.value_or(0))
        return {};
    return stream.FramesOf(pages.Page, stream.PacketsOf(pages.Page, pages.Position));
}

void TOggParser::Walk(int64_t from, const TPacketChain::TVisitor& visit)
{
    for (Restart(from); pages.Next();) {
        TOggLogicalStream* stream = StreamOfPage();
        if (!stream && pages.IsOpening) // that settles it
            return;
        if (!stream || !stream->Mapping || stream->Mapping->Kind == TOggMapping::Text)
            continue;
        const bool isPicture = stream->Mapping->Kind == TOggMapping::Pictures;
        // The times of such a page are counted on from the page before, so sound can't be entered
        // here: after a restart that count is missing.
        const bool needsPageBefore = library.PageIsLast(&pages.Page) || library.PageGranule(&pages.Page) < 0;
        const bool canEnter = isPicture || !needsPageBefore; // for its times
        for (const TTimedFrame& frame : FramesOfPage(*stream)) {
            if (!frame.Start)
                continue;
            const TPacketMark mark { frame.Position, stream->TimeOf(*frame.Start) - zero,
                std::max<Time>(stream->TimeOf(double(frame.Units.value_or(0)) - frame.Padding), 0), stream->Number,
                isPicture, frame.IsKey && canEnter && !frame.IsPrimer };
            // A frame that lies wholly past the trimmed end would otherwise count towards the
            // length.
            const bool isAllPadding = frame.Padding > 0 && mark.Duration == 0;
            if (!isAllPadding && !visit(mark))
                return;
        }
    }
}

TPacketQueue* TOggParser::QueueOf(const TOggLogicalStream& stream)
{
    if (stream.Number == context.VideoQueue.StreamId)
        return &context.VideoQueue;
    if (stream.Number == context.AudioQueue.StreamId)
        return &context.AudioQueue;
    return context.SubtitleTracks.contains(stream.Number) ? &context.SubtitleQueue : nullptr;
}

// Reads one page, whichever queue is hungry. True may mean that nothing was pushed; false means
// that there are no more pages.
bool TOggParser::ReadPacket(TPacketQueue&)
{
    if (!pages.Next())
        return false;
    TOggLogicalStream* stream = StreamOfPage();
    if (TPacketQueue* queue = stream ? QueueOf(*stream) : nullptr) {
        for (const TTimedFrame& frame : FramesOfPage(*stream))
            Emit(*stream, frame, *queue);
    }
    return true;
}

void TOggParser::Emit(const TOggLogicalStream& stream, const TTimedFrame& frame, TPacketQueue& queue)
{
    TDemuxPacket packet;
    if (frame.Start)
        packet.Start = stream.TimeOf(*frame.Start) - zero;
    packet.Duration = stream.TimeOf(double(frame.Units.value_or(0)));
    // The duration stays whole and the padding goes along separately, whereas Walk subtracts it.
    packet.CutAtEnd = stream.TimeOf(frame.Padding);
    packet.IsKey = frame.IsKey;
    packet.Track = stream.Number;
    packet.Position = frame.Position;
    packet.Data = frame.Payload.toByteArray();

    switch (stream.Mapping->Kind) {
    case TOggMapping::Pictures:
        // Asked before the next step moves Start into DecodeTime.
        if (!place.Admits(packet))
            return;
        if (stream.Mapping->IsDecodingOrder)
            packet.DecodeTime = std::exchange(packet.Start, {});
        break;
    case TOggMapping::Sound:
        // A primer's guessed length makes its time doubtful, except at the very start of the data,
        // where it really is the first. Once cleared, the flag stays so until the next seek.
        soundAwaitsTime = soundAwaitsTime && (!frame.Start || (frame.IsPrimer && frame.Position != stream.DataBegin));
        if (soundAwaitsTime)
            return;
        break;
    case TOggMapping::Text:
        if (!packet.Start || packet.Duration <= 0)
            return;
        packet.Data = TagText(packet.Data.constData()).trimmed().toUtf8(); // up to a zero
        break;
    }
    // An empty payload has done its work in GiveTimes, where its length moved the time on.
    if (!packet.Data.isEmpty())
        queue.Push(std::move(packet));
}

// Takes the size anew, so a file that has grown is searched to its present end. The search may
// move the reader, so Restart has to come last.
std::optional<Time> TOggParser::Seek(Time target, bool forward)
{
    chain.End = context.Stream.Size();
    place = chain.Find(target, forward, context.VideoQueue.StreamId, context.AudioQueue.StreamId);
    soundAwaitsTime = true;
    Restart(place.Position);
    return place.Key;
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeOggParser(TDemuxContext& context)
{
    // Peek consumes nothing, and Open starts from byte 0 in any case.
    return context.Stream.Peek(4).startsWith("OggS") ? std::make_unique<TOggParser>(context) : nullptr;
}

#else

std::unique_ptr<TDemuxParser> ProbeOggParser(TDemuxContext& context)
{
    // Null would pass the file off as some other format, so the missing library is reported by a
    // throw.
    if (context.Stream.Peek(4).startsWith("OggS"))
        throw EHandOver("the player was built without libogg");
    return nullptr;
}

#endif
