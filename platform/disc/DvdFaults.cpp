// Without <cassert>, which says that this function never throws.
#include "platform/disc/DvdFaults.h"

#include <cstdlib>

#include <dlfcn.h>

static thread_local int guards = 0; // of this thread

DvdGuard::DvdGuard() { guards++; }
DvdGuard::~DvdGuard() { guards--; }

// Takes the place of the C library's function in all libraries.
extern "C" [[noreturn]] void __assert_fail(const char* what, const char* file, unsigned line, const char* function)
{
    if (guards > 0)
        throw DvdFault();
    using Function = void (*)(const char*, const char*, unsigned, const char*);
    if (const auto real = reinterpret_cast<Function>(dlsym(RTLD_NEXT, "__assert_fail")))
        real(what, file, line, function);
    std::abort();
}
