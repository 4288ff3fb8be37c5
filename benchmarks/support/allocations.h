// Counts what the program takes from the heap, for benchmarks of code that must not.
#pragma once

#include <cstdint>

int64_t CountAllocations();        // so far
int64_t CountThreadAllocations();  // those of the calling thread
double CountHeapBytes();           // in use now

template <class Work>
double AllocationsOf(Work work) {
    const int64_t before = CountAllocations();
    work();
    return double(CountAllocations() - before);
}
