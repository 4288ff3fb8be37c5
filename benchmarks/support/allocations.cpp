/*
 * Replaces the global operator new and delete with versions over malloc and free, so that calls to
 * new raise a process-wide and a per-thread counter.
 */
#include "support/allocations.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

namespace {
std::atomic<int64_t> count = 0;
thread_local int64_t threadCount = 0;
}  // namespace

int64_t CountAllocations() { return count; }
int64_t CountThreadAllocations() { return threadCount; }

double CountHeapBytes() {
    const struct mallinfo2 heap = mallinfo2();
    // uordblks leaves out the blocks that malloc maps separately; hblkhd adds those.
    return double(heap.uordblks + heap.hblkhd);
}

void* operator new(size_t size) {
    ++count, ++threadCount;
    if (void* const memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }
