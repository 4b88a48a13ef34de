#include "platform/filters/Tee.h"

#include "platform/graph/Roles.h"

#include <algorithm>
#include <ranges>
#include <thread>

namespace {

struct SharedSample : SampleSource {
    SampleRef sample;
};

} // namespace

Tee::Tee()
    : input(*this)
{
    AddOutput();
}

std::vector<Pin*> Tee::Pins()
{
    std::vector<Pin*> all { &input };
    for (const auto& output : outputs)
        all.push_back(output.get());
    return all;
}

void Tee::AddOutput()
{
    outputs.push_back(std::make_unique<TeeOutput>(*this, QString("Output%1").arg(outputs.size() + 1)));
}

Result Tee::Stop()
{
    const Result result = Filter::Stop();
    std::lock_guard hold(input.receiveLock); // nobody is on the way through any more
    return result;
}

Tee::TeeInput::TeeInput(Tee& tee)
    : InputPin(tee, "Input")
    , tee(tee)
{
}

bool Tee::TeeInput::Accepts(const MediaType& type) const
{
    return std::all_of(tee.outputs.begin(), tee.outputs.end(),
        [&](const auto& output) { return !output->IsConnected() || output->Peer()->Accepts(type); });
}

Result Tee::TeeInput::SetType(const MediaType& type)
{
    for (const auto& output : tee.outputs) {
        if (output->IsConnected())
            (void)output->ChangeType(type);
    }
    return InputPin::SetType(type);
}

Result Tee::TeeInput::Receive(SampleRef sample)
{
    std::lock_guard hold(receiveLock);
    const Result result = Prepare(*sample);
    if (result != S_OK)
        return result;

    // Each branch gets the same bytes. One that wants to write in them gathers its own copy.
    SamplePlanes planes;
    if (const auto* elsewhere = sample->Planes()) {
        planes = *elsewhere;
    } else {
        const auto bytes = sample->Data();
        planes.plane[0] = { bytes.data(), ptrdiff_t(bytes.size()), int(bytes.size()), 1 };
        auto source = std::make_shared<SharedSample>();
        source->sample = sample;
        planes.source = std::move(source);
    }
    int takers = 0;
    for (const auto& output : tee.outputs) {
        SampleRef branch = output->IsConnected() ? output->GetBuffer() : nullptr;
        if (!branch)
            continue;
        static_cast<SampleProperties&>(*branch) = *sample;
        branch->SetPlanes(planes);
        takers += output->Deliver(std::move(branch)) == S_OK;
    }
    return takers ? S_OK : S_FALSE;
}

// The end comes to all branches at once, since each returns only when its last sound was heard.
Result Tee::TeeInput::EndOfStream()
{
    std::lock_guard hold(receiveLock);
    std::vector<std::jthread> others;
    for (const auto& output : tee.outputs | std::views::drop(1))
        others.emplace_back([&output] { (void)output->DeliverEndOfStream(); });
    (void)tee.outputs.front()->DeliverEndOfStream();
    return S_OK;
}

void Tee::TeeInput::NewSegment(Time start, Time stop, double rate)
{
    std::lock_guard hold(receiveLock);
    InputPin::NewSegment(start, stop, rate);
    for (const auto& output : tee.outputs)
        output->DeliverNewSegment(start, stop, rate);
}

void Tee::TeeInput::BeginFlush()
{
    InputPin::BeginFlush();
    for (const auto& output : tee.outputs)
        output->DeliverBeginFlush();
}

void Tee::TeeInput::EndFlush()
{
    std::lock_guard hold(receiveLock);
    for (const auto& output : tee.outputs)
        output->DeliverEndFlush();
    InputPin::EndFlush();
}

Tee::TeeOutput::TeeOutput(Tee& tee, QString name)
    : OutputPin(tee, std::move(name))
    , tee(tee)
{
}

std::shared_ptr<Object> Tee::TeeOutput::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? tee.AnsweringAbove(role) : OutputPin::AnsweringFor(role);
}

std::vector<MediaType> Tee::TeeOutput::Types() const
{
    return tee.input.IsConnected() ? std::vector { tee.input.Type() } : std::vector<MediaType> {};
}

Result Tee::TeeOutput::Connected()
{
    if (tee.outputs.back().get() == this)
        tee.AddOutput();
    return S_OK;
}
