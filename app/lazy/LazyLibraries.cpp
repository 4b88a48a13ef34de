// Loads a library when one of its functions is first called; see LazyLibraries.cmake.
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>

#include LAZY_STUBS

extern "C" {
[[gnu::visibility("hidden")]] extern std::atomic<void*> lazyTable[];
[[gnu::visibility("hidden")]] extern const char* const lazyNames[];
[[gnu::visibility("hidden")]] extern const char* const lazyLibraries[];

// On any thread. The loader knows which libraries are there already.
[[gnu::visibility("hidden")]] void* lazyLoad(size_t index)
{
    void* library = dlopen(lazyLibraries[index], RTLD_LAZY);
    void* function = library ? dlsym(library, lazyNames[index]) : nullptr;
    if (!function) {
        std::fprintf(stderr, "%s\n", dlerror());
        std::abort();
    }
    lazyTable[index] = function;
    return function;
}
}
