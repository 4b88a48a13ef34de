// Loads the libraries behind the stand-ins; see LazyLibraries.cmake.
#include <atomic>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <unistd.h>

namespace {

struct TEntry {
    std::atomic<void*> Target;
    const char* Name;
    const char* Library;
};

// What the loader itself does when a program starts without one of its libraries.
[[noreturn]] void GiveUp()
{
    std::fprintf(stderr, "vantorel: %s\n", dlerror());
    _exit(127);
}

} // namespace

extern "C" {
[[gnu::visibility("hidden")]] extern TEntry __start_lazyEntries[], __stop_lazyEntries[]; // by the linker

// On any thread. The first call loads all of the libraries, so a missing one shows at the start, not in mid-film.
[[gnu::visibility("hidden")]] void* lazyLoad(TEntry& entry)
{
    static const bool areThere = [] {
        const char* last = "";
        for (const TEntry* each = __start_lazyEntries; each != __stop_lazyEntries; each++) {
            if (std::strcmp(each->Library, last) != 0 && !dlopen(last = each->Library, RTLD_LAZY))
                GiveUp();
        }
        return true;
    }();
    void* function = areThere ? dlsym(dlopen(entry.Library, RTLD_LAZY), entry.Name) : nullptr;
    if (!function)
        GiveUp();
    entry.Target = function;
    return function;
}
}
