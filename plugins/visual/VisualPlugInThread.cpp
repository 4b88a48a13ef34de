#include "plugins/visual/VisualPlugInThread.h"

#include "filterbase/PlugInModule.h"
#include "platform/threads/Background.h"
#include "plugins/input/HostCallbacks.h"
#include "plugins/messages/InterfaceCalls.h"
#include "plugins/visual/VisualFrame.h"
#include "plugins/visual/VisualHeader.h"

#include <cstring>
#include <map>
#include <sys/resource.h>
#include <unistd.h>

namespace {

// False: there is no need to go on.
bool Wait(std::stop_token until, std::optional<std::chrono::milliseconds> atMost = {})
{
    std::mutex lock;
    std::condition_variable_any stopped;
    std::unique_lock hold(lock);
    const auto never = [] { return false; };
    if (atMost)
        stopped.wait_for(hold, until, *atMost, never);
    else
        stopped.wait(hold, until, never);
    return !until.stop_requested();
}

std::chrono::milliseconds FrameTime(int fps)
{
    const int used = fps < 5 ? 5 : fps > 50 ? 100 : fps;
    return std::chrono::milliseconds(1000 / used);
}

// With plug-ins of other kinds.
void Share(const winampVisModule& module)
{
    VTLSoundData& shared = SharedSoundData();
    std::memcpy(shared.spectrumData, module.spectrumData, sizeof shared.spectrumData);
    std::memcpy(shared.waveformData, module.waveformData, sizeof shared.waveformData);
}

// Only an administrator may raise it again: a fresh thread begins with that of the player.
void ChoosePriority(int priority)
{
    constexpr int usual = 3, step = 5;
    setpriority(PRIO_PROCESS, id_t(gettid()), (usual - priority) * step);
}

} // namespace

// The latest thread for each file. Interface's thread only.
static std::map<QString, std::shared_ptr<TVisualPlugInThread>> latest;

std::shared_ptr<TVisualPlugInThread> TVisualPlugInThread::Start(const TJob& job)
{
    const std::shared_ptr<TVisualPlugInThread> thread(new TVisualPlugInThread(job));
    RunInBackground([thread, before = std::exchange(latest[job.FileName], thread)]() mutable {
        if (before)
            Wait(before->ended.get_token());
        before.reset();
        thread->Execute();
        thread->ended.request_stop();
    });
    return thread;
}

void TVisualPlugInThread::EndAll()
{
    constexpr std::chrono::milliseconds patience(1000);
    std::vector<std::stop_token> ends;
    for (const auto& [fileName, thread] : latest) {
        thread->Stop();
        if (!thread->ended.stop_requested())
            ends.push_back(thread->ended.get_token());
    }
    if (ends.empty())
        return;
    std::stop_source over;
    RunInBackground([ends, over, patience]() mutable {
        const auto latestEnd = std::chrono::steady_clock::now() + patience;
        for (const std::stop_token& end : ends) {
            const auto left = latestEnd - std::chrono::steady_clock::now();
            Wait(end, std::max(std::chrono::duration_cast<std::chrono::milliseconds>(left), {}));
        }
        over.request_stop();
    });
    ServeUntil(over.get_token());
}

int TVisualPlugInThread::CurrentIndex() const
{
    return stop.stop_requested() || ended.stop_requested() ? -1 : job.Module;
}

winampVisModule* TVisualPlugInThread::FindModule(const TCodecModule& library, const TJob& job)
{
    const winampVisHeader* header = VisualHeaderOf(library, job.FileName);
    winampVisModule* module = header ? header->getModule(job.Module) : nullptr;
    if (!module)
        return nullptr;
    TSoundBlock sound; // in the usual format as long as nothing has been heard
    job.Feed->Sound.Take(1, sound);
    module->hwndParent = job.OwnerWindow;
    module->hDllInstance = library.Handle();
    module->sampleRate = sound.Format().Rate;
    module->channels = sound.Format().Channels;
    return module;
}

void TVisualPlugInThread::Execute()
{
    if (stop.stop_requested())
        return;
    const TCodecModule library = LoadPlugIn(job.FileName);
    CallPlugIn(job.FileName, [&] {
        if (winampVisModule* module = FindModule(library, job))
            Run(*module);
    });
    SharedSoundData() = {};
}

void TVisualPlugInThread::Run(winampVisModule& module)
{
    // A plug-in that ends the program as soon as it draws would do so at every start.
    constexpr auto onTrial = std::chrono::seconds(2);
    std::optional<TPlugInTrial> trial(job.FileName);
    const auto begin = std::chrono::steady_clock::now();

    TVisualFrame frame;
    TSoundBlock sound;
    if (module.Init)
        module.Init(&module);
    initialised = module.hDllInstance;
    for (int priority = -1; Wait(stop.get_token(), FrameTime(job.Feed->FPS));) {
        if (const int wanted = job.Feed->Priority; std::exchange(priority, wanted) != wanted)
            ChoosePriority(wanted);
        if (job.Feed->Sound.Take(TVisualFrame::framesNeeded, sound)) {
            module.sampleRate = sound.Format().Rate;
            module.channels = sound.Format().Channels;
            frame.Prepare(sound, module);
            Share(module);
        }
        if (module.Render)
            module.Render(&module);
        if (trial && std::chrono::steady_clock::now() - begin > onTrial)
            trial.reset();
    }
    if (module.Quit)
        module.Quit(&module);
}
