// Counts what the program takes from the heap, for benchmarks of code that must not allocate.
#pragma once

#include <cstdint>

int64_t CountAllocations();        // allocations since the program's start
int64_t CountThreadAllocations();  // allocations of the calling thread
double CountHeapBytes();           // bytes in use now

template <class Work>
double AllocationsOf(Work work) {
    const int64_t before = CountAllocations();
    work();
    return double(CountAllocations() - before);
}
