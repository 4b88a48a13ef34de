/*
 * Holds the settings in a thread-local pointer whose deleter stores them and ends the process, so
 * exit() gets no further than this thread's own objects.
 */
#include "app/start/SuddenEnd.h"

#include "core/settings/SettingsStore.h"
#include "filterbase/PlugInModule.h"

#include <cstdlib>
#include <memory>

static void End(TSettingsStore* settings)
{
    settings->Flush();
    ForgetTrialsOfOtherThreads();
    std::_Exit(EXIT_FAILURE);
}

// exit() destroys the objects of its thread before any others.
static thread_local std::unique_ptr<TSettingsStore, void (*)(TSettingsStore*)> stored(nullptr, End);

TSuddenEnd::TSuddenEnd(TSettingsStore& settings) { stored.reset(&settings); }
// Letting go without the deleter keeps an orderly return from ending the process here.
TSuddenEnd::~TSuddenEnd() { (void)stored.release(); }
