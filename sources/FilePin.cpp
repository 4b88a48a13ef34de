#include "sources/FilePin.h"

#include "platform/text/Files.h"

#include <thread>

using namespace std::chrono_literals;

TFilePin::TFilePin(Filter& filter, QString name, std::shared_ptr<IByteSource> bytes)
    : TSeekingPin(filter, std::move(name))
    , bytes(std::move(bytes))
{
}

std::shared_ptr<Allocator> TFilePin::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(8, LargestSample());
}

void TFilePin::SetTimes(Sample& sample, Time from, Time to) const
{
    sample.start = Time(double(from - segment) / Rate);
    sample.stop = Time(double(to - segment) / Rate);
}

void TFilePin::OnThreadStartPlay()
{
    bytes->Interrupt(false);
    segment = Position = Start;
    TSeekingPin::OnThreadStartPlay();
}

Result TFilePin::FillBuffer(Sample& sample, std::stop_token stop)
{
    const std::stop_callback letGo(stop, [this] { bytes->Interrupt(true); });
    constexpr int mostFailures = 20;
    for (int failures = 0; !stop.stop_requested(); failures++) {
        try {
            const bool isOver = Position >= Stop || (Duration > 0 && Position >= Duration);
            const Result result = isOver ? S_FALSE : MakeSample(sample, stop);
            reached = Position;
            return result;
        } catch (const EReadFailed&) {
            if (failures == mostFailures)
                return E_FAIL;
            std::this_thread::sleep_for(10ms); // a disk may need a second try
        }
    }
    return S_FALSE;
}

Result TFilePin::ChangeStop()
{
    if (reached >= Stop)
        Restart();
    return S_OK;
}

std::shared_ptr<TFileSource> TFilePinSource::Open(const QString& name)
{
    fileName = name;
    const auto entry = LookAt(name);
    if (!entry || entry->IsFolder || entry->Size == 0) // what is read of a pipe would be lost
        return nullptr;
    const auto opened = std::make_shared<TFileSource>();
    {
        std::lock_guard hold(lock);
        if (isLeft)
            return nullptr;
        file = opened;
    }
    return opened->Open(name) ? opened : nullptr;
}

void TFilePinSource::Interrupt()
{
    std::lock_guard hold(lock);
    isLeft = true;
    if (file)
        file->InterruptForGood();
}
