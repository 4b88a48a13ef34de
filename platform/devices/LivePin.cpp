/*
 * Queues packets from a live device and delivers them downstream on a thread of its own. Put adds
 * packets under queueLock, dropping old ones if the queue falls behind; Work takes them out one at
 * a time, and DeliverPiece sets their times and sends them without copying. Each piece carries the
 * types valid when it was put, so a change of format takes effect at the right packet. A piece
 * without a packet marks the end of the stream.
 */
#include "platform/devices/LivePin.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

// Behind its time by this much, a packet isn't waited for any more.
constexpr Time tooLate = 400 * millisecond;

// A paused graph gets so much to begin with. What comes later is newer when it runs.
constexpr Time enoughToBegin = 150 * millisecond;

bool IsDisposable(const AVPacket& packet) { return packet.flags & AV_PKT_FLAG_DISPOSABLE; }

Time DueOf(const AVPacket& packet) { return packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts; }

// Times may run backwards for a moment, where a broadcast begins anew.
constexpr size_t mostPackets = 4000;

// Uncompressed pictures lie there row by row, others are one piece.
SamplePlanes PlanesOf(const AVPacket& packet, const MediaType& type)
{
    SamplePlanes planes;
    const AVPixelFormat pixels = PixelsOf(type);
    const auto* bitmap = BitmapOf(type);
    if (pixels == AV_PIX_FMT_NONE || !bitmap) {
        // One row as long as the packet, which is what BytesOf relies on.
        planes.plane[0] = { reinterpret_cast<const std::byte*>(packet.data), packet.size, packet.size, 1 };
        return planes;
    }
    // A bitmap's height is negative when its rows run from the top down.
    const int height = std::abs(bitmap->biHeight);
    const auto* about = av_pix_fmt_desc_get(pixels);
    uint8_t* rows[4] = {};
    int pitch[4] = {};
    // The call returns the size that such a picture needs. A packet that is too short gets no
    // planes, so nobody reads past its end.
    if (av_image_fill_arrays(rows, pitch, packet.data, pixels, bitmap->biWidth, height, 1) > packet.size)
        return planes;
    for (size_t i = 0; i < 4 && rows[i]; i++) {
        // Planes 1 and 2 hold colour and may have fewer rows, rounded up: 575 rows at half height
        // give 288.
        const int count = i == 1 || i == 2 ? AV_CEIL_RSHIFT(height, about->log2_chroma_h) : height;
        planes.plane[i] = { reinterpret_cast<const std::byte*>(rows[i]), pitch[i], pitch[i], count };
    }
    return planes;
}

} // namespace

std::span<const std::byte> BytesOf(Sample& sample)
{
    const auto* planes = sample.Planes();
    // For a picture stored in rows this is just the first row of its first plane.
    return planes ? std::span(planes->plane[0].rows, size_t(planes->plane[0].rowBytes)) : sample.Data();
}

LivePin::LivePin(Filter& filter, QString name, std::vector<MediaType> types)
    : OutputPin(filter, std::move(name))
    , types(std::make_shared<const std::vector<MediaType>>(std::move(types)))
{
}

std::vector<MediaType> LivePin::Types() const
{
    std::lock_guard hold(queueLock);
    return *types;
}

std::shared_ptr<Allocator> LivePin::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(8, 0); // packets aren't copied
}

void LivePin::SetTypes(std::vector<MediaType> newTypes)
{
    std::lock_guard hold(queueLock);
    // Queued pieces share the old list, so it is replaced and never changed in place. An equal
    // list keeps its pointer, which spares DeliverPiece the comparison of types.
    if (newTypes != *types)
        types = std::make_shared<const std::vector<MediaType>>(std::move(newTypes));
}

void LivePin::PutEnd()
{
    std::lock_guard hold(queueLock);
    // What was still waiting is given up, and the end goes out next. A packet put afterwards has
    // to be able to begin a stream and is marked as a cut.
    queue.clear();
    queue.push_back({ nullptr, types });
    needsKey = isCut = true;
    came.notify_all();
}

void LivePin::Put(PacketPtr packet, bool isAnew)
{
    std::lock_guard hold(queueLock);
    if (!packet || !IsConnected())
        return;
    // Comes before the test for a key, since dropping may itself make one necessary.
    DropLate();
    needsKey |= isAnew;
    // Stays set if this packet is refused below, so the mark goes to the next one that is queued.
    isCut |= isAnew;
    const bool isKey = packet->flags & AV_PKT_FLAG_KEY;
    if (needsKey && !isKey && !IsDisposable(*packet))
        return;
    needsKey = false;
    queue.push_back({ std::move(packet), types, std::exchange(isCut, false) });
    came.notify_all();
}

// Devices that need the sound sooner have all of it come later.
Time LivePin::Now() const { return MachineTime() - (filter.Graph() ? filter.Graph()->LiveDelay() : 0); }

// The caller holds queueLock. Packets go once the front one is 400 ms late, and the new front must
// be less than 200 ms late, so that the next packet doesn't cause another drop at once.
void LivePin::DropLate()
{
    const Time now = Now();
    const bool isInTime = queue.empty() || !queue.front().packet || DueOf(*queue.front().packet) > now - tooLate;
    if (isInTime && queue.size() < mostPackets)
        return;
    // Up to one with which a decoder can begin anew.
    const auto next = std::ranges::find_if(queue, [&](const Piece& piece) {
        if (!piece.packet)
            return false;
        const bool canBegin = piece.packet->flags & (AV_PKT_FLAG_KEY | AV_PKT_FLAG_DISPOSABLE);
        return canBegin && DueOf(*piece.packet) > now - tooLate / 2;
    });
    // A cut among the dropped packets must not be lost: its mark moves to the new front, or to the
    // next packet put if none is left.
    const bool wasCut = std::any_of(queue.begin(), next, [](const Piece& piece) { return piece.isAnew; });
    bool& nextIsCut = next == queue.end() ? isCut : next->isAnew;
    nextIsCut |= wasCut;
    needsKey |= next == queue.end();
    queue.erase(queue.begin(), next);
}

void LivePin::Start()
{
    {
        std::lock_guard hold(queueLock);
        DropLate();
    }
    // Reset before the thread starts, because ZeroFor uses it there without a lock.
    firstDue.reset();
    delivering = std::jthread([this](std::stop_token stop) { Work(stop); });
}

// The pools are closed: nobody waits for anything but the queue.
void LivePin::Halt()
{
    // Assigning an empty thread asks the old one to stop and joins it. This must happen before the
    // lock is taken, as Work needs the same lock to finish.
    delivering = {};
    std::lock_guard hold(queueLock);
    queue.clear();
    needsKey = true;
}

void LivePin::Work(std::stop_token stop)
{
    DeliverNewSegment(0, 0, 1);
    while (!stop.stop_requested()) {
        Piece piece;
        {
            std::unique_lock hold(queueLock);
            // False when a stop is requested while the queue is empty.
            if (!came.wait(hold, stop, [this] { return !queue.empty(); }))
                return;
            piece = std::move(queue.front());
            queue.pop_front();
        }
        // Called without the lock, so Put can go on while delivery blocks.
        if (!DeliverPiece(std::move(piece)))
            return;
    }
}

// On the machine's clock: when the stream's time was 0. A graph that stands still shows it where it stands.
Time LivePin::ZeroFor(Time due)
{
    const FilterGraph* graph = filter.Graph();
    if (!graph)
        return due;
    if (filter.GetState() == State::Running) {
        // The next pause then starts from its own first packet.
        firstDue.reset();
        return filter.RunStart() + graph->GetClock().OnMachine(0) - graph->LiveDelay();
    }
    if (!firstDue)
        firstDue = due;
    // The first packet lands on the graph's position. With a first due time of 90 s and a position
    // of 10 s, zero is 80 s, and a packet due at 90.04 s starts at 10.04 s.
    return *firstDue - graph->Position();
}

// False: nobody wants more.
bool LivePin::DeliverPiece(Piece piece)
{
    if (!piece.packet) {
        (void)DeliverEndOfStream();
        // After an end the thread keeps waiting, since the device may put more.
        return filter.GetState() != State::Stopped;
    }
    const AVPacket& packet = *piece.packet;
    const Time due = DueOf(packet), zero = ZeroFor(due);
    // ZeroFor has just set or cleared firstDue, which selects the rule: more than 150 ms past the
    // first packet while paused, or over 100 ms late while running. Other packets are sent even
    // when late, because later ones may depend on them.
    if (IsDisposable(packet) && (firstDue ? due > *firstDue + enoughToBegin : due < Now() - tooLate / 4))
        return true;
    // The quick comparison of pointers comes first. If the current type isn't in the new list, its
    // types are tried in order until one is accepted.
    if (piece.types != sentTypes && !std::ranges::count(*piece.types, *SharedType())) {
        const auto changes = [this](const MediaType& type) { return Succeeded(ChangeType(type)); };
        // sentTypes stays as it was, so the next packet tries again.
        if (std::ranges::none_of(*piece.types, changes))
            return true; // nothing below can take it, but what follows may fit again
    }
    sentTypes = piece.types;
    SampleRef sample = GetBuffer();
    if (!sample)
        return false;
    sample->start = due - zero;
    if (packet.duration > 0)
        sample->stop = due + packet.duration - zero;
    sample->discontinuity = piece.isAnew;
    sample->syncPoint = packet.flags & AV_PKT_FLAG_KEY;
    SamplePlanes planes = PlanesOf(packet, *SharedType());
    auto source = std::make_shared<PacketSource>();
    // The planes point into the packet's memory, so the sample takes the packet along and keeps it
    // alive. The reference above stays valid, as only ownership moves.
    source->packet = std::move(piece.packet);
    source->timeBase = graphTime;
    source->zero = zero;
    planes.source = std::move(source);
    sample->SetPlanes(std::move(planes));
    const Result result = Deliver(std::move(sample));
    // A success code other than S_OK ends the thread, while a failure ends it only once the filter
    // is stopped.
    return result == S_OK || (Failed(result) && filter.GetState() != State::Stopped);
}
