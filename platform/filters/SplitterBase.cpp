#include "platform/filters/SplitterBase.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/PatientFile.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/text/CodePage.h"
#include "platform/text/Log.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// The reader goes on until every picture and sound queue holds so many packets, but never beyond the bytes.
constexpr size_t enoughPackets = 24;
constexpr size_t mostBytes = 96 << 20;

// Sound is read further ahead, for its renderer keeps little in hand and a disk or a server may pause.
constexpr Time enoughSound = 2 * second;
constexpr size_t mostSoundPackets = 2500; // their times may stand still

// Where subtitles are needed long before their picture, that may take more: 15 s of a disc's 4K are 200 MB.
constexpr size_t mostBytesAhead = 512 << 20, mostPacketsAhead = 20'000;

// Once awake it reads so many times as far: waking for each packet costs more than reading it.
constexpr double inOneGo = 1.2;

// At the end of the file it waits until a queue is about to run dry, since the file may still grow.
constexpr size_t nearlyDry = 3;

// Then it waits for what another program is still writing: long where the film isn't all there, by the length that it
// states; else only as long as writers usually rest.
constexpr auto untilWhole = 50s, untilNext = 3s;

// When the reader hasn't answered for so long and a queue is empty, the film stands until there is enough to begin.
constexpr auto longSilence = 200ms;
constexpr size_t enoughToBegin = 12;

// Data may also trickle in. Then it stands just before the renderers have nothing left, and needs a second to go on,
// the next time two, and so forth: so it seldom waits for a server that is too slow, and never long for one that isn't.
constexpr Time leastSound = 80 * millisecond;  // to be held before it ends
constexpr Time usualSound = 250 * millisecond; // beyond what the device has taken already, which it can't give back
constexpr int mostDryTimes = 5;

} // namespace

int64_t FreshLengthOf(IAsyncReader& reader)
{
    int64_t length = 0, available = 0;
    (void)reader.Length(length, available);
    std::byte next[1];
    if (size_t got = 0; length > 0 && reader.SyncRead(length, next, got) == S_OK)
        (void)reader.Length(length, available);
    return length;
}

// What the filter of that reader is besides.
template <class Role> static std::shared_ptr<Role> RoleOf(IAsyncReader* reader)
{
    const auto* const pin = dynamic_cast<Pin*>(reader);
    return pin ? Query<Role>(&pin->filter) : nullptr;
}

bool IsBeingWritten(IAsyncReader* reader)
{
    const auto file = RoleOf<IReadsFile>(reader);
    return file && file->FileKind() == PatientFile::Kind::BeingWritten;
}

void PassOverSpots(IAsyncReader& reader)
{
    if (const auto file = RoleOf<IReadsFile>(&reader))
        file->PassOverSpots();
}

static bool IsGone(IAsyncReader* reader) // with its disk
{
    const auto file = RoleOf<IReadsFile>(reader);
    if (file)
        (void)FreshLengthOf(*reader);
    return file && file->FileKind() == PatientFile::Kind::Gone;
}

int64_t ArrivedInOrder(IAsyncReader& reader)
{
    constexpr int64_t blockSize = 4096; // whoever wants a byte there asks for so many
    const auto download = RoleOf<IAMOpenProgress>(&reader);
    return download ? download->ArrivedInOrder() - blockSize : INT64_MAX;
}

int64_t ReadyAhead(IAsyncReader& reader)
{
    if (dynamic_cast<IAddress*>(&reader))
        return 0;
    const auto download = RoleOf<IAMOpenProgress>(&reader);
    int64_t length = 0, available = 0;
    (void)reader.Length(length, available);
    return download ? int64_t(download->ReadyAhead() * double(length)) : INT64_MAX;
}

bool IsArriving(IAsyncReader& reader)
{
    const auto download = RoleOf<IAMOpenProgress>(&reader);
    return download && download->QueryProgress() < 1;
}

// ---- pins -----------------------------------------------------------------------------------------

SplitterBase::SourcePin::SourcePin(SplitterBase& splitter)
    : InputPin(splitter, "Input")
    , splitter(splitter)
{
}

Result SplitterBase::SourcePin::Connected()
{
    const auto reader = Query<IAsyncReader>(ConnectedTo());
    return reader ? splitter.Open(reader) : VFW_E_NO_TRANSPORT;
}

void SplitterBase::SourcePin::Disconnected()
{
    splitter.RemovePins();
    splitter.Close();
}

SplitterBase::StreamPin::StreamPin(SplitterBase& splitter, QString name, int stream, int group)
    : OutputPin(splitter, std::move(name))
    , group(group)
    , ownStream(stream)
    , stream(stream)
    , nextStream(stream)
    , splitter(splitter)
{
}

std::shared_ptr<Object> SplitterBase::StreamPin::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? splitter.Shared() : OutputPin::AnsweringFor(role);
}

std::shared_ptr<Allocator> SplitterBase::StreamPin::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(8, 0); // packets aren't copied
}

Result SplitterBase::StreamPin::ChangeToOneOf(const std::vector<MediaType>& types)
{
    const auto changes = [this](const MediaType& type) { return Succeeded(ChangeType(type)); };
    return std::ranges::count(types, *SharedType()) || std::ranges::any_of(types, changes) ? S_OK
                                                                                           : VFW_E_TYPE_NOT_ACCEPTED;
}

SplitterBase::SplitterBase()
    : input(*this)
{
}

SplitterBase::~SplitterBase() = default;

bool SplitterBase::AcceptsInput(const MediaType& type) const { return type.major == MEDIATYPE_Stream; }

std::vector<Pin*> SplitterBase::Pins()
{
    std::vector<Pin*> all { &input };
    for (const auto& pin : pins)
        all.push_back(pin.get());
    return all;
}

void SplitterBase::AddPin(const QString& name, int stream, int group)
{
    const auto before = std::ranges::count_if(pins, [&](const auto& pin) { return pin->group == group; });
    const QString numbered = before ? name + ' ' + QString::number(before + 1) : name;
    pins.push_back(std::make_unique<StreamPin>(*this, numbered, stream, group));
}

void SplitterBase::RemovePins()
{
    SetContents({}, {});
    for (auto& pin : pins) {
        if (FilterGraph* graph = Graph())
            (void)graph->Disconnect(*pin);
        retired.push_back(std::move(pin));
    }
    pins.clear();
    hasGrown = isMeasured = false;
    duration = position = segment = stopAt = 0;
    std::lock_guard hold(queueLock);
    subtitlesRead.clear();
    subtitlesFrom = readFrom = lastEnd = 0;
}

// ---- threads --------------------------------------------------------------------------------------

Result SplitterBase::Pause()
{
    std::lock_guard hold(stateLock);
    const bool wasStopped = GetState() == State::Stopped;
    const Result result = Filter::Pause();
    if (Succeeded(result) && wasStopped && !pins.empty()) {
        Choose();
        Start();
    }
    return result;
}

Result SplitterBase::Stop()
{
    std::lock_guard hold(stateLock);
    const Result result = Filter::Stop();
    Halt();
    return result;
}

// Which streams are read, now that nothing flows.
void SplitterBase::Choose()
{
    flowing.clear();
    std::vector<int> streams;
    for (const auto& pin : pins) {
        if (!pin->IsConnected()) { // another pin plays what was chosen here
            pin->stream = pin->nextStream = pin->ownStream;
            pin->former.reset();
            continue;
        }
        if (const int next = pin->nextStream;
            next != pin->stream && Succeeded(pin->ChangeToOneOf(TypesOfStream(next)))) {
            pin->former = pin->former == next ? std::nullopt : std::optional(pin->former.value_or(pin->stream));
            pin->stream = next;
        }
        flowing.push_back(pin.get());
        streams.push_back(pin->stream);
    }
    Select(streams);
}

void SplitterBase::Start()
{
    {
        std::lock_guard hold(queueLock);
        lastEnd = 0;
        readFrom = subtitlesFrom;
    }
    lookedBack = readsEarlier ? 0 : LooksBack();
    timeCheck.Restart();
    laterSubtitles.clear();
    rate = nextRate;
    readsAhead = ReadsAhead();
    for (StreamPin* pin : flowing) {
        pin->hasEnded = false;
        pin->queuedTo = segment;
        pin->suppliedTo = pin->packetLength = pin->lastStart = pin->leftOut = 0;
        if (Packet cover = CoverOf(pin->stream); cover.bytes) {
            queuedBytes += size_t(cover.bytes->size);
            pin->queue.push_back(std::move(cover));
            pin->queue.emplace_back();
            pin->hasEnded = true;
        }
    }
    dryTimes = 0;
    readingSince.reset();
    SetStarved(false);
    for (StreamPin* pin : flowing) // each looks at the others' queues
        delivering.emplace_back([this, pin](std::stop_token stop) { Deliver(*pin, stop); });
    reading = std::jthread([this](std::stop_token stop) { ReadPackets(stop); });
}

// The pools are closed, or what lies below is flushing: nobody waits for anything but a queue.
void SplitterBase::Halt()
{
    reading.request_stop();
    for (auto& thread : delivering)
        thread.request_stop();
    if (reading.joinable()) {
        InterruptReading(true);
        reading.join();
        InterruptReading(false);
    }
    delivering.clear();
    std::lock_guard hold(queueLock);
    Join(subtitlesRead, SinceSeek());
    for (const auto& pin : pins)
        pin->queue.clear();
    subtitlesUnderWay = 0;
    queuedBytes = 0;
}

// ---- subtitles ------------------------------------------------------------------------------------

void SplitterBase::ReadAhead(Time by)
{
    if (subtitlesAhead.exchange(by) >= by)
        return;
    std::lock_guard hold(queueLock);
    queueChanged.notify_all();
}

void SplitterBase::LookBack(Time by)
{
    subtitlesBefore = by;
    lookedBack = 0;
    if (FilterGraph* graph = Graph())
        (void)graph->Seek(graph->Position());
}

void SplitterBase::Join(std::vector<Span>& spans, Span more)
{
    if (more.to <= more.from)
        return;
    std::erase_if(spans, [&more](const Span& other) {
        if (other.to < more.from || other.from > more.to)
            return false;
        more = { std::min(more.from, other.from), std::max(more.to, other.to) };
        return true;
    });
    spans.push_back(more);
}

SplitterBase::Span SplitterBase::SinceSeek() const
{
    // Until those before have come, the others wait.
    return readsEarlier || subtitlesUnderWay > 0 ? Span() : Span { readFrom, lastEnd };
}

SplitterBase::Span SplitterBase::SubtitlesAround(Time place) const
{
    std::lock_guard hold(queueLock);
    std::vector<Span> spans = subtitlesRead;
    Join(spans, SinceSeek());
    const auto around =
        std::ranges::find_if(spans, [place](const Span& span) { return span.from <= place && place <= span.to; });
    return around == spans.end() ? Span { place, place } : *around;
}

// ---- packets --------------------------------------------------------------------------------------

// Some picture or sound pin has fewer packets than that, and will get more.
bool SplitterBase::HasDryPin(size_t packets) const
{
    return std::any_of(flowing.begin(), flowing.end(), [&](const StreamPin* pin) {
        return pin->group != subtitleGroup && !pin->hasEnded && pin->queue.size() < packets;
    });
}

void SplitterBase::NoteFilled()
{
    constexpr double mostInSecond = 100; // packets, where their times don't tell
    const double seconds = std::min(dryTimes, mostDryTimes) * rate;
    double least = 1;
    for (const StreamPin* pin : flowing) {
        if (pin->group == subtitleGroup || pin->hasEnded || IsFarBehind(*pin))
            continue;
        const double packets = double(pin->queue.size());
        const double length = double(LengthOf(*pin)) / second;
        least =
            std::min(least, dryTimes ? std::max(length, packets / mostInSecond) / seconds : packets / enoughToBegin);
    }
    filled = int(least * 100);
}

Time SplitterBase::LengthOf(const StreamPin& pin)
{
    const auto first = pin.queue.empty() ? std::nullopt : pin.queue.front().Start();
    return first ? std::max<Time>(pin.queuedTo - *first, 0) : 0;
}

// A pin far behind all others has a pause, or has ended.
bool SplitterBase::IsFarBehind(const StreamPin& pin) const
{
    constexpr Time far = 4 * second; // pictures and their sound lie closer together in any file
    return std::ranges::any_of(flowing,
        [&](const StreamPin* other) { return other->group != subtitleGroup && other->queuedTo > pin.queuedTo + far; });
}

Time SplitterBase::StreamTimeNow() const
{
    const FilterGraph* graph = Graph();
    return graph ? graph->GetClock().Now() - RunStart() : 0;
}

// Its queue is empty, and what lies below is about to have nothing either.
bool SplitterBase::RunsDry(const StreamPin& pin) const
{
    if (pin.group == subtitleGroup || !readingSince)
        return false;
    if (std::chrono::steady_clock::now() - *readingSince >= longSilence)
        return true;
    const Time end = pin.suppliedTo
        + (pin.group == pictureGroup ? pin.packetLength
                : pin.hasPlenty      ? -usualSound
                                     : -leastSound);
    return GetState() == State::Running && StreamTimeNow() > end && !IsFarBehind(pin);
}

void SplitterBase::StreamPin::Lateness(Time by)
{
    if (group == pictureGroup && splitter.GetState() == State::Running)
        suppliedTo = splitter.StreamTimeNow() - by;
}

bool SplitterBase::HasHungryPin(double plenty) const
{
    const Time subtitles = readsEarlier ? 0 : Time(subtitlesAhead);
    const Time ahead = subtitles ? subtitles + enoughSound : 0;
    const size_t mostPackets = ahead ? mostPacketsAhead : mostSoundPackets;
    const auto wantsMore = [&](const StreamPin* pin) {
        const auto& queue = pin->queue;
        if (pin->group == subtitleGroup || pin->hasEnded || queue.empty() || queue.size() >= mostPackets)
            return false;
        const Time enough = std::max({ readsAhead, ahead, pin->group == soundGroup ? enoughSound : 0 });
        const auto first = queue.front().Start(), last = queue.back().Start();
        return enough && first && last && std::abs(double(*last) - double(*first)) < double(enough) * plenty;
    };
    return queuedBytes < (ahead ? mostBytesAhead : mostBytes)
        && ((isStarved && filled < 100) || HasDryPin(size_t(enoughPackets * plenty))
            || std::ranges::any_of(flowing, wantsMore));
}

void SplitterBase::SetStarved(bool starved)
{
    if (isStarved.exchange(starved) == starved)
        return;
    if (FilterGraph* graph = Graph())
        graph->LookAgain();
}

void SplitterBase::ReadPackets(std::stop_token stop)
{
    while (!stop.stop_requested()) {
        {
            std::unique_lock hold(queueLock);
            if (isStarved)
                NoteFilled();
            const bool isHungry = HasHungryPin();
            if (!isHungry || filled == 100)
                SetStarved(false);
            if (readsEarlier && !isHungry) {
                readingSince = std::chrono::steady_clock::now();
                hold.unlock();
                QueueEarlier();
                std::lock_guard again(queueLock);
                readingSince.reset();
                continue;
            }
            if (!HasHungryPin(inOneGo) && !queueChanged.wait(hold, stop, [this] { return HasHungryPin(); }))
                return;
            readingSince = std::chrono::steady_clock::now();
        }
        Packet packet = Read();
        {
            std::lock_guard hold(queueLock);
            readingSince.reset();
        }
        if (packet.bytes) {
            hasHadPacket = true;
            QueueRead(std::move(packet));
            continue;
        }
        if (stop.stop_requested())
            return;
        if (HasFailed()) {
            Abort(VFW_E_TIMEOUT);
            return;
        }
        for (const StreamPin* pin : flowing)
            QueueChecked(timeCheck.TakeRest(pin->stream, isMeasured ? 0 : Time(duration)));
        if (readsEarlier) {
            QueueEarlier();
            QueueLater();
        }
        {
            std::unique_lock hold(queueLock); // the film may be waiting for what a growing file will have
            if (!queueChanged.wait(hold, stop, [this] { return isStarved || HasDryPin(nearlyDry); }))
                return;
        }
        const bool isWithin = !duration || segment <= duration; // else it is another file, played along, that has more
        if (lastEnd && lastEnd + second < segment && isWithin) {
            GoAsFarAsPossible();
            return;
        }
        if (WaitForMore(stop))
            continue;
        if (stop.stop_requested())
            return;
        if (IsGone(Reader())) {
            Abort(VFW_E_TIMEOUT);
            return;
        }
        if (!hasHadPacket && segment == 0) {
            Abort(VFW_E_INVALID_FILE_FORMAT);
            return;
        }
        // What a truncated file or a guess announced too much is taken back, and what nobody knew is known now.
        if (lastEnd && (lastEnd + second < duration || !duration))
            ChangeDuration(lastEnd);
        QueueEnds();
        return;
    }
}

// The asked-for place isn't in the file. Or not in what was known of it.
void SplitterBase::GoAsFarAsPossible()
{
    const bool isNew = missed != segment && !IsBeingWritten(Reader()) && LookForMore(lastEnd);
    missed = isNew ? std::optional(segment) : std::nullopt;
    if (FilterGraph* graph = Graph()) {
        const Time place = isNew ? segment : std::max<Time>(lastEnd - second, 0);
        graph->Later([place](FilterGraph& graph) { (void)graph.Seek(place); });
    }
}

bool SplitterBase::WaitForMore(std::stop_token stop)
{
    const auto from = std::chrono::steady_clock::now();
    {
        std::lock_guard hold(queueLock);
        readingSince = from;
    }
    for (;;) {
        if (LookForMore(lastEnd))
            return hasGrown = true;
        const bool isCutOff = lastEnd + second < duration;
        const bool isComing = isCutOff ? hasGrown || IsBeingWritten(Reader()) : hasGrown && IsBeingWritten(Reader());
        if (!isComing || std::chrono::steady_clock::now() - from > (isCutOff ? untilWhole : untilNext))
            return false;
        std::unique_lock hold(queueLock);
        if (queueChanged.wait_for(hold, stop, longSilence, [&] { return stop.stop_requested(); }))
            return false;
    }
}

SplitterBase::StreamPin* SplitterBase::PinOf(const Packet& packet) const
{
    const auto found = std::ranges::find(flowing, packet.bytes->stream_index, &StreamPin::stream);
    return found == flowing.end() ? nullptr : *found;
}

void SplitterBase::QueueRead(Packet packet)
{
    const StreamPin* const pin = PinOf(packet);
    if (pin && pin->group != subtitleGroup)
        QueueChecked(timeCheck.Take(std::move(packet), pin->group == pictureGroup, CanSeek()));
    else if (readsEarlier)
        laterSubtitles.push_back(std::move(packet));
    else
        Queue(std::move(packet));
}

void SplitterBase::QueueChecked(std::vector<Packet> packets)
{
    for (Packet& packet : packets) {
        NoteEnd(packet);
        Queue(std::move(packet));
    }
}

void SplitterBase::Queue(Packet packet)
{
    std::lock_guard hold(queueLock);
    StreamPin* pin = PinOf(packet);
    if (!pin || pin->hasEnded)
        return;
    queuedBytes += size_t(packet.bytes->size);
    subtitlesUnderWay += pin->group == subtitleGroup;
    pin->queuedTo = std::max(pin->queuedTo, packet.Start().value_or(0));
    pin->queue.push_back(std::move(packet));
    if (pin->queue.size() == 1)
        (pin->group == subtitleGroup ? subtitlesCame : queueChanged).notify_all();
}

void SplitterBase::QueueEarlier()
{
    if (auto subtitles = ReadEarlier()) {
        for (Packet& packet : *subtitles)
            Queue(std::move(packet));
        QueueLater();
    } else if (IsLaterDue()) {
        QueueLater();
    }
}

// From now on they pass at once.
void SplitterBase::QueueLater()
{
    for (Packet& packet : std::exchange(laterSubtitles, {}))
        Queue(std::move(packet));
    std::lock_guard hold(queueLock);
    readFrom = subtitlesFrom;
    readsEarlier = false;
    lookedBack = LooksBack();
}

bool SplitterBase::IsLaterDue()
{
    constexpr Time notice = second / 2;
    const Time now = segment + (GetState() == State::Running ? Time(double(StreamTimeNow()) * rate) : 0);
    return !AreMoreWanted() && !laterSubtitles.empty() && laterSubtitles.front().Start().value_or(0) < now + notice;
}

bool SplitterBase::MayReadEarlier()
{
    std::lock_guard hold(queueLock);
    return !HasDryPin(enoughToBegin) && !IsLaterDue();
}

void SplitterBase::QueueEnds()
{
    std::lock_guard hold(queueLock);
    readingSince.reset();
    SetStarved(false);
    for (StreamPin* pin : flowing) {
        if (!std::exchange(pin->hasEnded, true))
            pin->queue.emplace_back();
    }
    queueChanged.notify_all();
    subtitlesCame.notify_all();
}

void SplitterBase::NoteEnd(const Packet& packet)
{
    const StreamPin* pin = PinOf(packet);
    const auto start = packet.Start();
    if (!pin || pin->group == subtitleGroup || !start)
        return;
    const Time length = av_rescale_q(packet.bytes->duration, packet.bytes->time_base, graphTime);
    lastEnd = std::max<Time>(lastEnd, *start + packet.leftOut + length);
    if (!IsLive() && lastEnd > duration + second / 2) { // a growing file, or a container that doesn't know
        isMeasured = true;
        ChangeDuration(lastEnd);
    }
}

void SplitterBase::ChangeDuration(Time length)
{
    duration = length;
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_LENGTH_CHANGED });
}

void SplitterBase::Deliver(StreamPin& pin, std::stop_token stop)
{
    pin.DeliverNewSegment(segment, stopAt, rate);
    for (bool isFirst = true;; isFirst = false) {
        Packet packet;
        {
            std::unique_lock hold(queueLock);
            auto& came = pin.group == subtitleGroup ? subtitlesCame : queueChanged;
            while (pin.queue.empty()) {
                if (!isStarved && RunsDry(pin)) {
                    dryTimes += GetState() == State::Running && pin.suppliedTo > 0; // before, there was nothing to play
                    pin.hasPlenty = false;
                    NoteFilled();
                    SetStarved(true);
                }
                const auto glance = pin.group == subtitleGroup ? longSilence : 20ms;
                (void)came.wait_for(hold, stop, glance, [&] { return !pin.queue.empty(); });
                if (stop.stop_requested())
                    return;
            }
            packet = std::move(pin.queue.front());
            pin.queue.pop_front();
            if (packet.bytes)
                queuedBytes -= size_t(packet.bytes->size);
            CatchUp(pin, packet);
            if (HasHungryPin() || HasDryPin(nearlyDry))
                queueChanged.notify_all();
        }
        if (!packet.bytes) {
            (void)pin.DeliverEndOfStream();
            return;
        }
        if (const auto start = isFirst ? packet.Start() : std::nullopt)
            Log("First packet of ", pin.name, ", from the place that was sought: ", InSeconds(*start - segment), " s");
        const bool goesOn = DeliverPacket(pin, std::move(packet), isFirst);
        subtitlesUnderWay -= pin.group == subtitleGroup;
        if (!goesOn)
            break;
    }
    // Nobody wants more of it before the next seek, so its packets must not fill the room of the others.
    std::lock_guard hold(queueLock);
    pin.hasEnded = true;
    for (const Packet& packet : std::exchange(pin.queue, {})) {
        queuedBytes -= packet.bytes ? size_t(packet.bytes->size) : 0;
        subtitlesUnderWay -= packet.bytes && pin.group == subtitleGroup;
    }
    queueChanged.notify_all();
}

// Where each picture needs those before it, a slow decoder can leave out none, and what waits for it would fill the
// room of the sound. So it goes on at the latest key frame that is due. `next` was the first of the queue.
void SplitterBase::CatchUp(StreamPin& pin, Packet& next)
{
    constexpr Time farBehind = second;
    if (pin.group != pictureGroup || !next.bytes || GetState() != State::Running)
        return;
    const auto isDue = [this, now = StreamTimeNow()](const Packet& packet, Time since) {
        const auto start = packet.bytes ? packet.Start() : std::nullopt;
        return start && double(*start - segment) / rate < double(now - since);
    };
    if (!isDue(next, farBehind))
        return;
    const auto key = std::find_if(pin.queue.rbegin(), pin.queue.rend(),
        [&](const Packet& packet) { return isDue(packet, 0) && packet.bytes->flags & AV_PKT_FLAG_KEY; });
    if (key == pin.queue.rend())
        return;
    next.isOvertaken = true;
    std::for_each(std::next(key), pin.queue.rend(), [](Packet& packet) { packet.isOvertaken = true; });
}

bool SplitterBase::DeliverPacket(StreamPin& pin, Packet queued, bool isFirst)
{
    PacketPtr packet = std::move(queued.bytes);
    const AVRational timeBase = packet->time_base;
    const Time zero = segment + queued.zero;
    const auto streamTime = [&](int64_t time) {
        return Time(double(av_rescale_q(time, timeBase, graphTime) - zero) / rate);
    };

    if (queued.types && Failed(pin.ChangeToOneOf(*queued.types)))
        return true; // nothing below could take it, but what follows may fit again
    if (std::exchange(pin.leftOut, queued.leftOut) != queued.leftOut) {
        pin.DeliverNewSegment(segment + queued.leftOut, stopAt, rate);
        if (FilterGraph* graph = Graph(); graph && packet->pts != AV_NOPTS_VALUE)
            graph->Leap(streamTime(packet->pts), segment + queued.leftOut);
    }
    SampleRef sample = pin.GetBuffer();
    if (!sample)
        return false;
    if (packet->pts != AV_NOPTS_VALUE) {
        sample->start = streamTime(packet->pts);
        if (packet->duration > 0)
            sample->stop = streamTime(packet->pts + packet->duration);
        position = segment + queued.leftOut + Time(double(*sample->start) * rate);
        if (stopAt && position >= stopAt) {
            (void)pin.DeliverEndOfStream();
            return false;
        }
    }
    sample->syncPoint = packet->flags & AV_PKT_FLAG_KEY;
    sample->discontinuity = isFirst;
    auto source = std::make_shared<PacketSource>();
    SamplePlanes planes;
    planes.plane[0] = { reinterpret_cast<const std::byte*>(packet->data), packet->size, packet->size, 1 };
    source->packet = std::move(packet);
    source->timeBase = timeBase;
    source->zero = zero;
    source->rate = rate;
    source->isFramed = queued.isFramed;
    source->isOvertaken = queued.isOvertaken;
    planes.source = std::move(source);
    sample->SetPlanes(std::move(planes));
    const Time start = sample->start.value_or(pin.lastStart + pin.packetLength);
    const Time before = std::exchange(pin.lastStart, start);
    pin.packetLength = std::max<Time>(sample->stop ? *sample->stop - start : start - before, 0);
    const Result result = pin.Deliver(std::move(sample));
    if (pin.group == soundGroup) {
        pin.suppliedTo = start + pin.packetLength;
        pin.hasPlenty |= pin.suppliedTo - StreamTimeNow() > usualSound + usualSound / 4;
    }
    const bool isFault =
        Failed(result) && result != VFW_E_WRONG_STATE && GetState() != State::Stopped && !pin.Peer()->IsFlushing();
    if (isFault && pin.group == subtitleGroup) // the film is worth more
        (void)pin.DeliverEndOfStream();
    else if (isFault && pin.former)
        GoBack(pin);
    else if (isFault)
        Abort(result);
    else if (result == S_OK)
        pin.former.reset();
    return result == S_OK;
}

// A decoder opens with the first packet of a track, so only that shows whether the track can be played.
void SplitterBase::GoBack(StreamPin& pin)
{
    pin.nextStream = *pin.former;
    if (FilterGraph* graph = Graph()) {
        graph->Later([](FilterGraph& graph) { (void)graph.Seek(graph.Position()); });
        graph->Notify({ EC_STREAM_ERROR_STILLPLAYING });
    }
}

void SplitterBase::Abort(Result why)
{
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_ERRORABORT, int32_t(why) });
}

// ---- seeking --------------------------------------------------------------------------------------

uint32_t SplitterBase::Capabilities()
{
    const uint32_t always = AM_SEEKING_CanGetStopPos | AM_SEEKING_CanGetDuration;
    const uint32_t moving = AM_SEEKING_CanSeekAbsolute | AM_SEEKING_CanSeekForwards | AM_SEEKING_CanSeekBackwards;
    return CanSeek() ? always | moving : always;
}

Result SplitterBase::GetDuration(Time& length)
{
    length = duration;
    return S_OK;
}

Result SplitterBase::GetStopPosition(Time& stop)
{
    stop = stopAt ? stopAt : Time(duration);
    return S_OK;
}

Result SplitterBase::GetPositions(Time& current, Time& stop)
{
    current = position;
    return GetStopPosition(stop);
}

Result SplitterBase::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    std::lock_guard hold(stateLock);
    const uint32_t moves = current ? currentFlags & AM_SEEKING_PositioningBitsMask : AM_SEEKING_NoPositioning;
    const uint32_t ends = stop ? stopFlags & AM_SEEKING_PositioningBitsMask : AM_SEEKING_NoPositioning;
    if (moves == AM_SEEKING_IncrementalPositioning)
        return E_INVALIDARG;
    if (!CanSeek())
        return E_FAIL;
    if (ends == AM_SEEKING_AbsolutePositioning)
        stopAt = *stop;
    if (!moves)
        return S_OK;
    const Time wanted = moves == AM_SEEKING_RelativePositioning ? position + *current : *current;
    const Time target = std::max(wanted, Earliest());

    const bool isActive = GetState() != State::Stopped;
    if (isActive) {
        for (StreamPin* pin : flowing)
            pin->DeliverBeginFlush();
        Halt();
    }
    Choose();
    const bool toKeyFrame = currentFlags & AM_SEEKING_SeekToKeyFrame;
    const bool isForward = toKeyFrame && currentFlags & AM_SEEKING_NextKeyFrame;
    filled = 0;
    SetStarved(true); // a server may take its time
    std::vector<Packet> earlier;
    lookedBack = 0;
    soughtBefore = subtitlesBefore.exchange(0);
    auto reached = Seek(target, isForward, earlier);
    const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    const auto download = RoleOf<IAMOpenProgress>(Reader());
    while (download && !HasCome() && std::chrono::steady_clock::now() < latest
        && download->WaitShortlyFor(double(target) / double(std::max<Time>({ duration, target, 1 })))) {
        earlier.clear();
        reached = Seek(target, isForward, earlier);
    }
    for (StreamPin* pin : flowing)
        pin->hasEnded = false; // or it would take none of these
    for (Packet& packet : earlier)
        Queue(std::move(packet));
    // Where it goes on elsewhere, a step forward mustn't lead back.
    const Time least = HasCome() ? 0 : std::min(target, std::max<Time>(segment, position));
    segment = reached && (toKeyFrame || !HasCome()) ? std::max(*reached, least) : std::max<Time>(target, 0);
    position = segment;
    *current = segment;
    SetStarved(false);
    if (isActive) {
        for (StreamPin* pin : flowing)
            pin->DeliverEndFlush();
        Start();
    }
    return S_OK;
}

Result SplitterBase::SetRate(double newRate)
{
    if (!(newRate > 0))
        return E_INVALIDARG;
    nextRate = newRate; // from the next segment on; who sets the rate seeks then
    return S_OK;
}

Result SplitterBase::GetRate(double& current)
{
    current = nextRate;
    return S_OK;
}

// ---- tracks ---------------------------------------------------------------------------------------

void SplitterBase::SetContents(std::vector<Track> newTracks, std::vector<Chapter> newChapters)
{
    for (Track& track : newTracks)
        track.about.name = Shortened(track.about.name);
    for (Chapter& chapter : newChapters)
        chapter.name = Shortened(chapter.name);
    std::lock_guard hold(trackLock);
    tracks = std::move(newTracks);
    chapters = std::move(newChapters);
}

std::vector<Chapter> SplitterBase::Chapters() const
{
    std::lock_guard hold(trackLock);
    return chapters;
}

int SplitterBase::Count()
{
    std::lock_guard hold(trackLock);
    return int(tracks.size());
}

Result SplitterBase::Info(int index, Stream& stream)
{
    std::lock_guard hold(trackLock);
    if (index < 0 || index >= int(tracks.size()))
        return S_FALSE;
    const Track& track = tracks[size_t(index)];
    stream = track.about;
    stream.isEnabled = std::any_of(pins.begin(), pins.end(),
        [&](const auto& pin) { return pin->IsConnected() && pin->nextStream == track.stream; });
    return S_OK;
}

void SplitterBase::ChangeTo(int stream)
{
    std::lock_guard hold(trackLock);
    const auto track = std::ranges::find(tracks, stream, &Track::stream);
    for (const auto& pin : pins) {
        if (track != tracks.end() && pin->group == track->about.group && pin->IsConnected()
            && pin->Peer()->Accepts(track->about.type))
            pin->nextStream = stream;
    }
}

Result SplitterBase::Play(int index)
{
    std::unique_lock hold(trackLock);
    if (index < 0 || index >= int(tracks.size()))
        return E_INVALIDARG;
    Track track = tracks[size_t(index)];
    hold.unlock();                  // the seek may wait for a disk, and menus must not
    (void)Info(index, track.about); // its type may be another by now
    for (const auto& pin : pins) {
        if (pin->group != track.about.group || !pin->IsConnected())
            continue;
        if (!pin->Peer()->Accepts(track.about.type))
            return VFW_E_TYPE_NOT_ACCEPTED;
        pin->nextStream = track.stream;
        if (FilterGraph* graph = Graph())
            (void)graph->Seek(graph->Position()); // what is queued is of the old one
        return S_OK;
    }
    return VFW_E_NOT_CONNECTED;
}

bool SplitterBase::ShareProgramme(const Track& one, const Track& other)
{
    return one.programmes.empty() || other.programmes.empty()
        || std::ranges::find_first_of(one.programmes, other.programmes) != one.programmes.end();
}

// Picture and sound belong to one programme. Another one is played from its start.
Result SplitterBase::Enable(int index)
{
    const Result result = Play(index);
    std::unique_lock hold(trackLock);
    const std::vector<Track> known = tracks;
    hold.unlock();
    if (Failed(result) || size_t(index) >= known.size() || known[size_t(index)].about.group == subtitleGroup)
        return result;
    std::optional<int> partner;
    for (int i = 0; i < std::ssize(known); i++) {
        Stream other;
        if (Info(i, other) != S_OK || other.group == known[size_t(index)].about.group || other.group == subtitleGroup
            || !ShareProgramme(known[size_t(index)], known[size_t(i)]))
            continue;
        if (other.isEnabled)
            return S_OK;
        partner = partner.value_or(i);
    }
    if (partner && Succeeded(Play(*partner)) && Graph())
        (void)Graph()->Seek(0);
    return S_OK;
}
