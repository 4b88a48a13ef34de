#include "audio/switchers/SoundSwitcher.h"

#include "filterbase/graph/GraphTools.h"
#include "platform/text/FileName.h"

namespace {

constexpr size_t mostInputs = 101;
constexpr int longestName = 50;

// Outside filters that don't work beside a switcher.
constexpr Guid otherSwitchers[] = { "{18C16B08-6497-420E-AD14-22D21C2CEAB7}"_guid,
    "{D3CD7858-971A-4838-ACEC-40CA5D529DC8}"_guid };
constexpr Guid refusedBelow = "{9BC1B780-85E3-11D2-98D0-0080C84E9C39}"_guid;

// "film.mkv / Audio 2"
QString NameOfStream(const InputPin& input)
{
    QString pinName;
    for (const OutputPin* from = input.Peer(); from;) {
        if (OutputsOf(from->filter).size() > 1)
            pinName = from->name;
        if (const auto source = Query<IFileSourceFilter>(&from->filter)) {
            QStringList parts { NameInFolder(source->FileName()), pinName };
            parts.removeAll(QString());
            return parts.isEmpty() ? input.name : parts.join(" / ").left(longestName);
        }
        const InputPin* above = GetPinByIndex<InputPin>(from->filter, 0);
        from = above ? above->Peer() : nullptr;
    }
    return input.name;
}

} // namespace

// ---- inputs ---------------------------------------------------------------------------------------

TStreamSwitcherInputPin::TStreamSwitcherInputPin(TSoundSwitcher& switcher, QString name)
    : InputPin(switcher, std::move(name))
    , switcher(switcher)
{
}

Result TStreamSwitcherInputPin::CheckConnect(Pin& other)
{
    const bool isSwitcher = &other.filter == &switcher || std::ranges::count(otherSwitchers, other.filter.ClassId());
    return isSwitcher ? E_FAIL : InputPin::CheckConnect(other);
}

bool TStreamSwitcherInputPin::Accepts(const MediaType& type) const
{
    const InputPin* below = switcher.output.Peer();
    return switcher.CheckMediaType(type) && (!below || below->Accepts(type));
}

Result TStreamSwitcherInputPin::Connected() { return switcher.NoteConnected(*this); }

Result TStreamSwitcherInputPin::Receive(SampleRef sample)
{
    std::lock_guard hold(receiveLock);
    if (switcher.active != this)
        return S_FALSE;
    if (const Result result = Prepare(*sample); result != S_OK)
        return result;
    OutputPin& output = switcher.output;
    if (const auto type = SharedType(); *type != *output.SharedType()) {
        if (const Result result = output.ChangeType(*type); Failed(result))
            return result;
    }
    SampleRef passed = switcher.Transform(std::move(sample));
    return passed ? output.Deliver(std::move(passed)) : S_FALSE;
}

Result TStreamSwitcherInputPin::EndOfStream()
{
    std::lock_guard hold(receiveLock);
    return switcher.active == this ? switcher.output.DeliverEndOfStream() : S_OK;
}

void TStreamSwitcherInputPin::NewSegment(Time start, Time stop, double rate)
{
    std::lock_guard hold(receiveLock);
    InputPin::NewSegment(start, stop, rate);
    if (switcher.active == this)
        switcher.output.DeliverNewSegment(start, stop, rate);
}

void TStreamSwitcherInputPin::BeginFlush()
{
    InputPin::BeginFlush();
    if (switcher.active == this)
        switcher.output.DeliverBeginFlush();
}

void TStreamSwitcherInputPin::EndFlush()
{
    std::lock_guard hold(receiveLock);
    if (switcher.active == this) {
        switcher.Restart();
        switcher.output.DeliverEndFlush();
    }
    InputPin::EndFlush();
}

// ---- the output -----------------------------------------------------------------------------------

TStreamSwitcherOutputPin::TStreamSwitcherOutputPin(TSoundSwitcher& switcher, QString name)
    : OutputPin(switcher, std::move(name))
    , switcher(switcher)
{
}

std::shared_ptr<Object> TStreamSwitcherOutputPin::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? switcher.passThru.Shared() : OutputPin::AnsweringFor(role);
}

Result TStreamSwitcherOutputPin::CheckConnect(Pin& other)
{
    return other.filter.ClassId() == refusedBelow ? VFW_E_CANNOT_CONNECT : OutputPin::CheckConnect(other);
}

std::vector<MediaType> TStreamSwitcherOutputPin::Types() const
{
    const InputPin* active = switcher.active;
    return active->IsConnected() ? std::vector { active->Type() } : std::vector<MediaType> {};
}

void TStreamSwitcherOutputPin::Lateness(Time by)
{
    if (OutputPin* above = switcher.active.load()->Peer())
        above->Lateness(by);
}

// ---- seeking --------------------------------------------------------------------------------------

TStreamSwitcherPassThru::TStreamSwitcherPassThru(TSoundSwitcher& switcher)
    : TSeekingPassThru(switcher)
    , switcher(switcher)
{
}

std::shared_ptr<IMediaSeeking> TStreamSwitcherPassThru::Above() const
{
    return Query<IMediaSeeking>(switcher.active.load()->Peer());
}

std::vector<std::shared_ptr<IMediaSeeking>> TStreamSwitcherPassThru::AllAbove() const
{
    std::vector<std::shared_ptr<IMediaSeeking>> all;
    for (const InputPin* input : switcher.Streams()) {
        if (auto seeker = Query<IMediaSeeking>(input->Peer()); seeker && !std::ranges::count(all, seeker))
            all.push_back(std::move(seeker));
    }
    return all;
}

// The first input is the film's own: the key frame that it finds holds for the others.
Result TStreamSwitcherPassThru::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    Result outcome = E_NOTIMPL;
    for (const auto& seeker : AllAbove()) {
        const Result result = seeker->SetPositions(current, currentFlags, stop, stopFlags);
        if (result == S_OK && (currentFlags & AM_SEEKING_PositioningBitsMask))
            currentFlags = AM_SEEKING_AbsolutePositioning;
        if (seeker == Above())
            outcome = result;
    }
    return outcome;
}

Result TStreamSwitcherPassThru::SetRate(double rate)
{
    Result outcome = E_NOTIMPL;
    for (const auto& seeker : AllAbove()) {
        if (const Result result = seeker->SetRate(rate); seeker == Above())
            outcome = result;
    }
    return outcome;
}

// ---- the filter -----------------------------------------------------------------------------------

TSoundSwitcher::TSoundSwitcher(QString inputName, QString outputName)
    : inputName(std::move(inputName))
    , output(*this, std::move(outputName))
    , passThru(*this)
{
    inputs.push_back(std::make_unique<TStreamSwitcherInputPin>(*this, this->inputName.arg(1)));
    active = chosen = inputs.front().get();
}

std::vector<Pin*> TSoundSwitcher::Pins()
{
    std::lock_guard hold(pinListLock);
    std::vector<Pin*> all { &output };
    for (const auto& input : inputs)
        all.push_back(input.get());
    return all;
}

std::vector<InputPin*> TSoundSwitcher::Streams() const
{
    std::lock_guard hold(pinListLock);
    std::vector<InputPin*> connected;
    for (const auto& input : inputs) {
        if (input->IsConnected())
            connected.push_back(input.get());
    }
    return connected;
}

bool TSoundSwitcher::CheckMediaType(const MediaType& type) const
{
    constexpr Guid subtypes[] = { MEDIASUBTYPE_PCM, MEDIASUBTYPE_IEEE_FLOAT, MEDIASUBTYPE_DOLBY_AC3_SPDIF };
    const auto* wave = type.As<WaveFormat>();
    if (!wave || type.major != MEDIATYPE_Audio || !std::ranges::count(subtypes, type.subtype))
        return false;
    const bool isExtensible = wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE;
    const bool isPlain = wave->nChannels <= 2 && std::ranges::count(subtypes, SubtypeOf(wave->wFormatTag));
    const int bits = wave->wBitsPerSample;
    return (isExtensible || isPlain) && wave->nSamplesPerSec > 0 && bits % 8 == 0 && bits >= 8 && bits <= 32;
}

Result TSoundSwitcher::NoteConnected(InputPin& input)
{
    if (Streams().size() == 1)
        active = chosen = &input;
    std::lock_guard hold(pinListLock);
    if (!std::ranges::all_of(inputs, &Pin::IsConnected))
        return S_OK;
    if (inputs.size() == mostInputs)
        return E_FAIL;
    inputs.push_back(std::make_unique<TStreamSwitcherInputPin>(*this, inputName.arg(inputs.size() + 1)));
    return S_OK;
}

Result TSoundSwitcher::Stop()
{
    const Result result = Filter::Stop();
    std::lock_guard hold(active.load()->receiveLock); // nobody is on the way through any more
    Restart();
    return result;
}

int TSoundSwitcher::Count() { return int(Streams().size()); }

Result TSoundSwitcher::Info(int index, Stream& stream)
{
    const auto streams = Streams();
    if (index < 0 || size_t(index) >= streams.size())
        return E_INVALIDARG;
    const InputPin* input = streams[size_t(index)];
    constexpr int sound = 1;
    stream = { input->Type(), input == chosen, sound, NameOfStream(*input), {} };
    return S_OK;
}

Result TSoundSwitcher::Enable(int index)
{
    const auto streams = Streams();
    if (index < 0 || size_t(index) >= streams.size())
        return E_INVALIDARG;
    chosen = streams[size_t(index)];
    Graph()->Later([this, keeps = Shared()](FilterGraph& graph) {
        Switch(*chosen);
        (void)graph.Seek(graph.Position());
    });
    return S_OK;
}

// What lies below stays flushing until the seek has flushed the new input too, so nothing gets through from a wrong
// place.
void TSoundSwitcher::Switch(InputPin& to)
{
    const bool flows = GetState() != State::Stopped;
    if (flows)
        output.DeliverBeginFlush();
    {
        std::lock_guard hold(active.load()->receiveLock);
        active = &to;
    }
    if (flows && !(passThru.Capabilities() & AM_SEEKING_CanSeekAbsolute))
        output.DeliverEndFlush();
}
