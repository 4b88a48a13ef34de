#include "platform/filters/Splitter.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// The reader goes on until every picture and sound queue holds so many packets, but never beyond the bytes.
constexpr size_t enoughPackets = 24;
constexpr size_t mostBytes = 96 << 20;

// Sound is read further ahead, for its renderer keeps little in hand and a disk or a server may pause.
constexpr Time enoughSound = 2 * second;
constexpr size_t mostSoundPackets = 2500; // their times may stand still

// At the end of the file it waits until a queue is about to run dry, since the file may still grow.
constexpr size_t nearlyDry = 3;

// When the reader hasn't answered for so long and a queue is empty, the film stands until there is enough again.
constexpr auto longSilence = 200ms;
constexpr size_t enoughAgain = 12;

constexpr int soundGroup = 1, subtitleGroup = 2;

int GroupOf(const AVStream& stream)
{
    switch (stream.codecpar->codec_type) {
    case AVMEDIA_TYPE_VIDEO:
        return 0;
    case AVMEDIA_TYPE_AUDIO:
        return soundGroup;
    default:
        return subtitleGroup;
    }
}

bool IsCover(const AVStream& stream) { return stream.disposition & AV_DISPOSITION_ATTACHED_PIC; }

QString Text(const AVStream& stream, const char* key)
{
    const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
    return entry ? QString::fromUtf8(entry->value) : QString();
}

} // namespace

// ---- pins -----------------------------------------------------------------------------------------

Splitter::SourcePin::SourcePin(Splitter& splitter)
    : InputPin(splitter, "Input")
    , splitter(splitter)
{
}

bool Splitter::SourcePin::Accepts(const MediaType& type) const { return type.major == MEDIATYPE_Stream; }

Result Splitter::SourcePin::Connected()
{
    reader = Query<IAsyncReader>(ConnectedTo());
    return reader ? splitter.Open() : VFW_E_NO_TRANSPORT;
}

void Splitter::SourcePin::Disconnected()
{
    splitter.Close();
    reader.reset();
}

Splitter::StreamPin::StreamPin(Splitter& splitter, QString name, int stream, int group)
    : OutputPin(splitter, std::move(name))
    , group(group)
    , stream(stream)
    , nextStream(stream)
    , splitter(splitter)
{
}

std::shared_ptr<Object> Splitter::StreamPin::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? splitter.Shared() : OutputPin::AnsweringFor(role);
}

Orientation Splitter::StreamPin::PictureOrientation() const
{
    return splitter.container ? OrientationOf(*splitter.container->Streams()[size_t(stream)]) : Orientation {};
}

std::vector<MediaType> Splitter::StreamPin::Types() const
{
    if (!splitter.container)
        return {};
    return TypesOf(*splitter.container->Streams()[size_t(stream)]);
}

std::shared_ptr<Allocator> Splitter::StreamPin::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(8, 0); // packets aren't copied
}

// ---- the file -------------------------------------------------------------------------------------

Splitter::Splitter()
    : input(*this)
{
}

Splitter::~Splitter() { Halt(); }

std::vector<Pin*> Splitter::Pins()
{
    std::vector<Pin*> all { &input };
    for (const auto& pin : pins)
        all.push_back(pin.get());
    return all;
}

Result Splitter::Open()
{
    QString name;
    if (const auto source = Query<IFileSourceFilter>(&input.Peer()->filter))
        name = source->FileName();
    Result result = S_OK;
    container = Container::Open(input.reader, name, result);
    if (!container)
        return result;
    int numbers[3] = {};
    const auto streams = container->Streams();
    for (size_t i = 0; i < streams.size(); i++) {
        if (TypesOf(*streams[i]).empty())
            continue;
        static const char* const kinds[] = { "Video", "Audio", "Subtitle" };
        const int group = GroupOf(*streams[i]);
        const int number = ++numbers[group];
        QString pinName = kinds[group];
        if (number > 1)
            pinName += " " + QString::number(number);
        pins.push_back(std::make_unique<StreamPin>(*this, pinName, int(i), group));
    }
    NoteTracks();
    durationAtStart = container->Duration();
    duration = durationAtStart;
    int64_t available = 0;
    (void)input.reader->Length(lengthAtStart, available);
    return numbers[0] + numbers[1] == 0 ? VFW_E_INVALID_FILE_FORMAT : S_OK; // subtitles alone are no item
}

void Splitter::Close()
{
    for (auto& pin : pins) {
        if (FilterGraph* graph = Graph())
            (void)graph->Disconnect(*pin);
        retired.push_back(std::move(pin));
    }
    pins.clear();
    NoteTracks();
    container.reset();
    earlierSubtitles = {};
    duration = position = segment = stopAt = 0;
}

MediaType Splitter::TypeOfStream(int stream) const
{
    const auto types = TypesOf(*container->Streams()[size_t(stream)]);
    return types.empty() ? MediaType {} : types.front();
}

// ---- threads --------------------------------------------------------------------------------------

Result Splitter::Pause()
{
    std::lock_guard hold(stateLock);
    const bool wasStopped = GetState() == State::Stopped;
    const Result result = Filter::Pause();
    if (Succeeded(result) && wasStopped && container) {
        Choose();
        Start();
    }
    return result;
}

Result Splitter::Stop()
{
    std::lock_guard hold(stateLock);
    const Result result = Filter::Stop();
    if (input.reader)
        input.reader->BeginFlush();
    Halt();
    if (input.reader)
        input.reader->EndFlush();
    return result;
}

std::vector<Splitter::StreamPin*> Splitter::Flowing() const
{
    std::vector<StreamPin*> connected;
    for (const auto& pin : pins) {
        if (pin->IsConnected())
            connected.push_back(pin.get());
    }
    return connected;
}

// Which streams are read, now that nothing flows.
void Splitter::Choose()
{
    flowing = Flowing();
    std::vector<int> streams;
    for (StreamPin* pin : flowing) {
        if (pin->stream != pin->nextStream && Succeeded(pin->ChangeType(TypeOfStream(pin->nextStream))))
            pin->stream = pin->nextStream;
        streams.push_back(pin->stream);
    }
    container->Select(streams);
}

void Splitter::Start()
{
    lastEnd = 0;
    rate = nextRate;
    for (StreamPin* pin : flowing) {
        pin->hasEnded = false;
        const AVStream& stream = *container->Streams()[size_t(pin->stream)];
        if (IsCover(stream)) { // it comes with the file, not with its packets
            pin->queue.emplace_back(av_packet_clone(&stream.attached_pic));
            queuedBytes += size_t(stream.attached_pic.size);
            pin->queue.emplace_back(nullptr);
            pin->hasEnded = true;
        }
        delivering.emplace_back([this, pin](std::stop_token stop) { Deliver(*pin, stop); });
    }
    SetStarved(false);
    reading = std::jthread([this](std::stop_token stop) { ReadPackets(stop); });
}

// The pools are closed, or what lies below is flushing: nobody waits for anything but a queue.
void Splitter::Halt()
{
    reading.request_stop();
    for (auto& thread : delivering)
        thread.request_stop();
    if (reading.joinable())
        reading.join();
    delivering.clear();
    for (const auto& pin : pins)
        pin->queue.clear();
    queuedBytes = 0;
}

// Some picture or sound pin has fewer packets than that, and will get more.
bool Splitter::HasDryPin(size_t packets) const
{
    return std::any_of(flowing.begin(), flowing.end(), [&](const StreamPin* pin) {
        return pin->group != subtitleGroup && !pin->hasEnded && pin->queue.size() < packets;
    });
}

void Splitter::NoteFilled()
{
    size_t least = enoughAgain;
    for (const StreamPin* pin : flowing) {
        if (pin->group != subtitleGroup && !pin->hasEnded)
            least = std::min(least, pin->queue.size());
    }
    filled = int(least * 100 / enoughAgain);
}

bool Splitter::HasHungryPin() const
{
    const auto wantsSound = [&](const StreamPin* pin) {
        const auto& queue = pin->queue;
        if (pin->group != soundGroup || pin->hasEnded || queue.empty() || queue.size() >= mostSoundPackets)
            return false;
        const int64_t first = queue.front()->pts, last = queue.back()->pts;
        const AVRational base = container->Streams()[size_t(pin->stream)]->time_base;
        return first != AV_NOPTS_VALUE && last != AV_NOPTS_VALUE
            && std::abs(double(last) - double(first)) * av_q2d(base) * second < enoughSound;
    };
    return queuedBytes < mostBytes && (HasDryPin(enoughPackets) || std::ranges::any_of(flowing, wantsSound));
}

void Splitter::SetStarved(bool starved)
{
    if (isStarved.exchange(starved) == starved)
        return;
    if (FilterGraph* graph = Graph())
        graph->LookAgain();
}

void Splitter::ReadPackets(std::stop_token stop)
{
    while (!stop.stop_requested()) {
        {
            std::unique_lock hold(queueLock);
            if (isStarved)
                NoteFilled();
            if (isStarved && filled == 100)
                SetStarved(false);
            if (!HasHungryPin())
                SetStarved(false);
            if (!queueChanged.wait(hold, stop, [this] { return HasHungryPin(); }))
                return;
        }
        {
            std::lock_guard hold(queueLock);
            readingSince = std::chrono::steady_clock::now();
        }
        PacketPtr packet = container->Read();
        {
            std::lock_guard hold(queueLock);
            readingSince.reset();
        }
        if (packet) {
            hasHadPacket = true;
            NoteEnd(*packet);
            MakePlainText(*container->Streams()[size_t(packet->stream_index)], *packet);
            Queue(std::move(packet));
            continue;
        }
        if (stop.stop_requested())
            return;
        if (container->HasLostServer()) {
            Abort(E_FAIL);
            return;
        }
        {
            std::unique_lock hold(queueLock);
            SetStarved(false);
            if (!queueChanged.wait(hold, stop, [this] { return HasDryPin(nearlyDry); }))
                return;
        }
        int64_t length = 0;
        int64_t available = 0;
        (void)input.reader->Length(length, available);
        std::byte next[1];
        if (size_t got = 0; length > 0 && input.reader->SyncRead(length, next, got) == S_OK) // that length was old
            (void)input.reader->Length(length, available);
        if (length > lengthAtStart) {
            LookAtLength();
            container->GoOn();
            continue;
        }
        if (!hasHadPacket && segment == 0) {
            Abort(VFW_E_INVALID_FILE_FORMAT);
            return;
        }
        // What a truncated file or a guess announced too much is taken back, and what nobody knew is known now.
        if (lastEnd && (lastEnd + second < duration || !duration)) {
            duration = lastEnd;
            if (FilterGraph* graph = Graph())
                graph->Notify({ EC_LENGTH_CHANGED });
        }
        QueueEnds();
        return;
    }
}

void Splitter::Queue(PacketPtr packet)
{
    std::lock_guard hold(queueLock);
    for (StreamPin* pin : flowing) {
        if (pin->stream != packet->stream_index || pin->hasEnded)
            continue;
        queuedBytes += size_t(packet->size);
        pin->queue.push_back(std::move(packet));
        (pin->group == subtitleGroup ? subtitlesCame : queueChanged).notify_all();
        return;
    }
}

void Splitter::QueueEnds()
{
    std::lock_guard hold(queueLock);
    for (StreamPin* pin : flowing) {
        if (!std::exchange(pin->hasEnded, true))
            pin->queue.emplace_back(nullptr);
    }
    queueChanged.notify_all();
    subtitlesCame.notify_all();
}

void Splitter::NoteEnd(const AVPacket& packet)
{
    const auto& stream = *container->Streams()[size_t(packet.stream_index)];
    if (GroupOf(stream) == subtitleGroup || packet.pts == AV_NOPTS_VALUE)
        return;
    const Time end = av_rescale_q(packet.pts + packet.duration, stream.time_base, graphTime) - container->StartTime();
    lastEnd = std::max(lastEnd, end);
    if (container->IsLive())
        return;
    if (lastEnd > duration + second / 2) { // a growing file, or a container that doesn't know
        duration = lastEnd;
        if (FilterGraph* graph = Graph())
            graph->Notify({ EC_LENGTH_CHANGED });
    }
}

void Splitter::LookAtLength()
{
    int64_t length = 0;
    int64_t available = 0;
    if (!input.reader || Failed(input.reader->Length(length, available)) || length <= lengthAtStart || !lengthAtStart)
        return;
    // Until the packets say it, the bytes do.
    if (durationAtStart)
        duration = std::max(lastEnd, av_rescale(durationAtStart, length, lengthAtStart));
    durationAtStart = duration;
    lengthAtStart = length;
}

void Splitter::Deliver(StreamPin& pin, std::stop_token stop)
{
    pin.DeliverNewSegment(segment, stopAt, rate);
    for (bool isFirst = true;; isFirst = false) {
        PacketPtr packet;
        {
            std::unique_lock hold(queueLock);
            auto& came = pin.group == subtitleGroup ? subtitlesCame : queueChanged;
            while (!came.wait_for(hold, stop, longSilence, [&] { return !pin.queue.empty(); })) {
                if (stop.stop_requested())
                    return;
                const bool isSilent = readingSince && std::chrono::steady_clock::now() - *readingSince >= longSilence;
                if (isSilent && pin.group != subtitleGroup)
                    SetStarved(true);
            }
            packet = std::move(pin.queue.front());
            pin.queue.pop_front();
            if (packet)
                queuedBytes -= size_t(packet->size);
            queueChanged.notify_all();
        }
        if (!packet) {
            (void)pin.DeliverEndOfStream();
            return;
        }
        if (!DeliverPacket(pin, std::move(packet), isFirst))
            break;
    }
    // Nobody wants more of it before the next seek, so its packets must not fill the room of the others.
    std::lock_guard hold(queueLock);
    pin.hasEnded = true;
    for (const PacketPtr& packet : std::exchange(pin.queue, {}))
        queuedBytes -= packet ? size_t(packet->size) : 0;
    queueChanged.notify_all();
}

bool Splitter::DeliverPacket(StreamPin& pin, PacketPtr packet, bool isFirst)
{
    const AVRational timeBase = container->Streams()[size_t(packet->stream_index)]->time_base;
    const Time zero = segment + container->StartTime();
    const auto streamTime = [&](int64_t time) {
        return Time(double(av_rescale_q(time, timeBase, graphTime) - zero) / rate);
    };

    SampleRef sample = pin.GetBuffer();
    if (!sample)
        return false;
    if (packet->pts != AV_NOPTS_VALUE) {
        sample->start = streamTime(packet->pts);
        if (packet->duration > 0)
            sample->stop = streamTime(packet->pts + packet->duration);
        position = segment + Time(double(*sample->start) * rate);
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
    planes.source = std::move(source);
    sample->SetPlanes(std::move(planes));
    const Result result = pin.Deliver(std::move(sample));
    const bool isFault =
        Failed(result) && result != VFW_E_WRONG_STATE && GetState() != State::Stopped && !pin.Peer()->IsFlushing();
    if (isFault && pin.group == subtitleGroup) // the film is worth more
        (void)pin.DeliverEndOfStream();
    else if (isFault)
        Abort(result);
    return result == S_OK;
}

void Splitter::Abort(Result why)
{
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_ERRORABORT, int32_t(why) });
}

// ---- seeking --------------------------------------------------------------------------------------

uint32_t Splitter::Capabilities()
{
    const uint32_t always = AM_SEEKING_CanGetStopPos | AM_SEEKING_CanGetDuration;
    const uint32_t moving = AM_SEEKING_CanSeekAbsolute | AM_SEEKING_CanSeekForwards | AM_SEEKING_CanSeekBackwards;
    return container && container->CanSeek() ? always | moving : always;
}

Result Splitter::GetDuration(Time& length)
{
    length = duration;
    return S_OK;
}

Result Splitter::GetStopPosition(Time& stop)
{
    stop = stopAt ? stopAt : Time(duration);
    return S_OK;
}

Result Splitter::GetPositions(Time& current, Time& stop)
{
    current = position;
    return GetStopPosition(stop);
}

Result Splitter::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    std::lock_guard hold(stateLock);
    const uint32_t moves = current ? currentFlags & AM_SEEKING_PositioningBitsMask : AM_SEEKING_NoPositioning;
    const uint32_t ends = stop ? stopFlags & AM_SEEKING_PositioningBitsMask : AM_SEEKING_NoPositioning;
    if (moves == AM_SEEKING_IncrementalPositioning)
        return E_INVALIDARG;
    if (!container || !container->CanSeek())
        return E_FAIL;
    if (ends == AM_SEEKING_AbsolutePositioning)
        stopAt = *stop;
    if (!moves)
        return S_OK;
    const Time target = std::max<Time>(moves == AM_SEEKING_RelativePositioning ? position + *current : *current, 0);

    const bool isActive = GetState() != State::Stopped;
    if (isActive) {
        for (StreamPin* pin : flowing)
            pin->DeliverBeginFlush();
        input.reader->BeginFlush();
        Halt();
        input.reader->EndFlush();
    }
    Choose();
    // Key after key in one direction: the next one must not be the one that is seen already.
    const bool toKeyFrame = currentFlags & AM_SEEKING_SeekToKeyFrame;
    const bool isForward = toKeyFrame && Graph() && target > Graph()->Position();
    filled = 0;
    SetStarved(true); // a server may take its time
    const auto reached = container->Seek(target, isForward ? Container::KeyFrame::After : Container::KeyFrame::Before);
    for (StreamPin* pin : flowing)
        pin->hasEnded = false; // or it would take none of these
    for (PacketPtr& packet : earlierSubtitles.Before(*container, reached.value_or(0)))
        Queue(std::move(packet));
    segment = reached && toKeyFrame ? std::max<Time>(*reached, 0) : target;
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

Result Splitter::SetRate(double newRate)
{
    if (!(newRate > 0))
        return E_INVALIDARG;
    nextRate = newRate; // from the next segment on; who sets the rate seeks then
    return S_OK;
}

Result Splitter::GetRate(double& current)
{
    current = nextRate;
    return S_OK;
}

// ---- tracks ---------------------------------------------------------------------------------------

void Splitter::NoteTracks()
{
    std::vector<Track> found;
    for (const auto& pin : pins) {
        const AVStream& stream = *container->Streams()[size_t(pin->stream)];
        Track track;
        track.stream = pin->stream;
        track.about.type = TypeOfStream(pin->stream);
        track.about.group = pin->group;
        track.about.name = Text(stream, "title");
        track.about.language = Text(stream, "language");
        found.push_back(std::move(track));
    }
    std::lock_guard hold(trackLock);
    tracks = std::move(found);
    chapters = pins.empty() ? std::vector<Chapter>() : container->Chapters();
}

std::vector<AttachedFont> Splitter::Fonts() const
{
    std::lock_guard hold(stateLock);
    return container ? FontsAmong(container->Streams()) : std::vector<AttachedFont>();
}

std::vector<Chapter> Splitter::Chapters() const
{
    std::lock_guard hold(trackLock);
    return chapters;
}

int Splitter::Count()
{
    std::lock_guard hold(trackLock);
    return int(tracks.size());
}

Result Splitter::Info(int index, Stream& stream)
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

Result Splitter::Enable(int index)
{
    std::lock_guard hold(trackLock);
    if (index < 0 || index >= int(tracks.size()))
        return E_INVALIDARG;
    const Track& track = tracks[size_t(index)];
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
