#include "app/start/FreshMemory.h"

#include <cstdint>
#include <cstdlib>

#include <malloc.h>
#include <sys/mman.h>

constexpr int largePage = 2 << 20;
constexpr int usedByStart = 3 * largePage;
constexpr int room = usedByStart + largePage; // for their alignment

// The heap grows by little at a time, and pages become large only where all of one is there before it is touched. So it
// gets its room at once. Pictures stay outside: their memory goes back to the system with them.
void TakeLargePages()
{
    constexpr int leastPicture = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, room);
    mallopt(M_TRIM_THRESHOLD, room + largePage);   // else it gives the room back at once
    void* volatile block = std::malloc(room - 64); // volatile: else the compiler leaves it out
    const auto start = (reinterpret_cast<uintptr_t>(block) + largePage - 1) / largePage * largePage;
    if (block)
        madvise(reinterpret_cast<void*>(start), usedByStart, MADV_HUGEPAGE); // where it is refused, nothing is lost
    std::free(block);
    mallopt(M_MMAP_THRESHOLD, leastPicture);
}
