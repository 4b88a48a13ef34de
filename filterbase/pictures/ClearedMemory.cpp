#include "filterbase/pictures/ClearedMemory.h"

#include <cstdint>
#include <cstdlib>
#include <new>

#include <sys/mman.h>
#include <unistd.h>

// The system clears a page when it is first used. For a large photo that took longer than decoding it, so it's asked
// for pages of megabytes.
void* TakeClearedMemory(size_t bytes)
{
    constexpr size_t large = 4 << 20; // from there on, the C library takes new memory each time
    void* const memory = std::calloc(bytes, 1);
    if (!memory)
        throw std::bad_alloc();
    if (bytes >= large) {
        const auto page = size_t(getpagesize());
        const size_t before = -reinterpret_cast<uintptr_t>(memory) % page;
        (void)madvise(static_cast<char*>(memory) + before, (bytes - before) / page * page, MADV_HUGEPAGE);
    }
    return memory;
}

void GiveMemoryBack(void* memory) { std::free(memory); }
