#include "app/start/SuddenEnd.h"

#include "core/settings/TntRegistry.h"

#include <cstdlib>
#include <memory>

static void End(TTntRegistry* settings)
{
    settings->Flush();
    std::_Exit(EXIT_FAILURE);
}

// exit() destroys the objects of its thread before any others.
static thread_local std::unique_ptr<TTntRegistry, void (*)(TTntRegistry*)> stored(nullptr, End);

TSuddenEnd::TSuddenEnd(TTntRegistry& settings) { stored.reset(&settings); }
TSuddenEnd::~TSuddenEnd() { (void)stored.release(); }
