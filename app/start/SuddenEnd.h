// When the screen has gone, because a session has crashed or ended without a word, the toolkit calls exit() from within
// its event handling. Songs and films play on meanwhile, so nothing that their threads use may be destroyed then.
#pragma once

class TSettingsStore;

// While one lives, exit() on its thread stores the settings and does nothing else. Plug-ins that other threads are
// trying aren't blamed for it.
class TSuddenEnd {
public:
    explicit TSuddenEnd(TSettingsStore& settings);
    ~TSuddenEnd();
    TSuddenEnd(const TSuddenEnd&) = delete;
};
