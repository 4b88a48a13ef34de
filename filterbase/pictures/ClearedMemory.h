// For a vector of pixels: memory that is cleared, and that isn't touched before somebody uses it.
#pragma once

#include <cstddef>

void* TakeClearedMemory(size_t bytes); // std::bad_alloc when there is none
void GiveMemoryBack(void* memory);

template <class T> struct TClearedMemory {
    using value_type = T;

    TClearedMemory() = default;
    template <class Other> TClearedMemory(const TClearedMemory<Other>&) { }
    bool operator==(const TClearedMemory&) const = default;

    T* allocate(size_t count) { return static_cast<T*>(TakeClearedMemory(count * sizeof(T))); }
    void deallocate(T* memory, size_t) { GiveMemoryBack(memory); }
    void construct(T*) const { } // it is zero; so the vector must not grow into what it has used before
};
