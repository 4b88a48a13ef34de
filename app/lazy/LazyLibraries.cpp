// Loads the libraries behind the stand-ins; see LazyLibraries.cmake.
#include <atomic>
#include <cstdio>
#include <dlfcn.h>
#include <unistd.h>

namespace {

struct TEntry {
    std::atomic<void*> Target;
    const char* Name;
};

} // namespace

// On any thread. The first call loads all of the libraries, so a missing one shows at the start, not in mid-film.
extern "C" [[gnu::visibility("hidden")]] void* lazyLoad(TEntry& entry)
{
    static void* const libraries = dlopen("$ORIGIN/libvantorel-media.so", RTLD_LAZY);
    void* const function = libraries ? dlsym(libraries, entry.Name) : nullptr;
    if (!function) { // what the loader itself does when a program starts without one of its libraries
        std::fprintf(stderr, "vantorel: %s\n", dlerror());
        _exit(127);
    }
    entry.Target = function;
    return function;
}
