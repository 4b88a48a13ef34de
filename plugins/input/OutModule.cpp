#include "plugins/input/OutModule.h"

#include "platform/graph/Time.h"

namespace {

constexpr int latencyMs = 2000; // that plug-ins are told of
constexpr std::chrono::seconds patience(10);
constexpr Time onTrial = 2 * second;

struct TCurrent {
    std::mutex Lock;
    std::condition_variable_any Changed;
    std::shared_ptr<TPlugInPlaying> Source; // guarded by Lock
};
TCurrent& Current()
{
    static auto& current = *new TCurrent; // a plug-in's thread may ask until the very end
    return current;
}

int ToMs(Time time) { return int(time / millisecond); }

std::atomic<int> isPaused { 0 }; // nobody asks for it but the plug-in itself

// ---- the module's functions -----------------------------------------------------------------------

void Nothing() { }
void ShowNothing(VTLWindow) { }

int Open(int sampleRate, int channels, int bitsPerSample, int, int)
{
    isPaused = 0;
    const auto source = CurrentPlugInSource();
    return !source || source->Sound.Open(sampleRate, channels, bitsPerSample) ? latencyMs : -1;
}

int Write(const char* samples, int bytes)
{
    if (const auto source = CurrentPlugInSource(); source && samples && bytes > 0) {
        source->Sound.Write(std::as_bytes(std::span(samples, size_t(bytes))));
        source->LookAtTrial();
    }
    return 0;
}

int CanWrite()
{
    const auto source = CurrentPlugInSource();
    return source ? source->Sound.CanWrite() : 0;
}

int IsPlaying()
{
    const auto source = CurrentPlugInSource();
    return source && source->Sound.IsPlaying();
}

int Pause(int pause) { return isPaused.exchange(pause); }

void Flush(int)
{
    if (const auto source = CurrentPlugInSource())
        source->Sound.Flush();
}

int GetOutputTime()
{
    const auto source = CurrentPlugInSource();
    return source ? ToMs(source->Sound.OutputTime()) : 0;
}

int GetWrittenTime()
{
    const auto source = CurrentPlugInSource();
    return source ? ToMs(source->Sound.WrittenTime()) : 0;
}

} // namespace

Out_Module PlugInOutModule {
    .version = 0x10,
    .description = "VTL Out Module for Winamp",
    .id = 0x0C285150,
    .hMainWindow = 0,
    .hDllInstance = nullptr,
    .Config = ShowNothing,
    .About = ShowNothing,
    .Init = Nothing,
    .Quit = Nothing,
    .Open = Open,
    .Close = Nothing,
    .Write = Write,
    .CanWrite = CanWrite,
    .IsPlaying = IsPlaying,
    .Pause = Pause,
    .SetVolume = [](int) {},
    .SetPan = [](int) {},
    .Flush = Flush,
    .GetOutputTime = GetOutputTime,
    .GetWrittenTime = GetWrittenTime,
};

void TPlugInPlaying::LookAtTrial()
{
    if (Sound.WrittenTime() >= onTrial)
        Trial.store(nullptr);
}

std::shared_ptr<TPlugInPlaying> CurrentPlugInSource()
{
    std::lock_guard hold(Current().Lock);
    return Current().Source;
}

bool BeginPlugInSource(std::shared_ptr<TPlugInPlaying> next, std::stop_token stop)
{
    TCurrent& current = Current();
    std::unique_lock hold(current.Lock);
    if (!current.Changed.wait_for(hold, stop, patience, [&] { return !current.Source; }))
        return false;
    current.Source = std::move(next);
    return true;
}

void EndPlugInSource(const TPlugInPlaying& ended)
{
    TCurrent& current = Current();
    std::lock_guard hold(current.Lock);
    if (current.Source.get() == &ended) {
        current.Source.reset();
        current.Changed.notify_all();
    }
}

bool FinishPlugInSource()
{
    const auto source = CurrentPlugInSource();
    if (source)
        source->Sound.End();
    return source != nullptr;
}
