// Runs a module of a visualisation plug-in. Nobody waits for its thread, which may ask the interface for something.
#pragma once

#include "audio/visual/SoundWindow.h"
#include "filterbase/CodecModule.h"

#include <vantorel/plugins.h>

#include <atomic>
#include <memory>
#include <stop_token>

// What all plug-ins share.
struct TVisualFeed {
    TSoundWindow Sound;
    std::atomic<int> FPS = 20;
    std::atomic<int> Priority = 3; // 0 to 6; 3 is that of the player
};

class TVisualPlugInThread {
public:
    struct TJob {
        QString FileName;
        int Module = 0;
        VTLWindow OwnerWindow = 0;
        std::shared_ptr<const TVisualFeed> Feed;
    };
    // A library has its variables once, so its next module waits for the end of the one before.
    static std::shared_ptr<TVisualPlugInThread> Start(const TJob& job);

    // Before the player ends, on the interface's thread: all modules are stopped, and what they ask for is done until
    // they have ended, or won't.
    static void EndAll();

    void Stop() { stop.request_stop(); }
    int CurrentIndex() const; // of the module, from its start until it is stopped or has failed; then -1
    const void* Library() const { return initialised; } // null until the module has made its windows

    // The module, with all that the player sets before its first call. Null: the library has none of this number.
    static winampVisModule* FindModule(const TCodecModule& library, const TJob& job);

private:
    explicit TVisualPlugInThread(const TJob& job)
        : job(job)
    {
    }
    void Execute();
    void Run(winampVisModule& module);

    const TJob job;
    std::stop_source stop;
    std::stop_source ended;
    std::atomic<const void*> initialised = nullptr;
};
