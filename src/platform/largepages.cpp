#include "platform/largepages.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>

namespace platform {

void PreferLargePages(void* memory, size_t bytes) {
    constexpr size_t usualSize = 2 << 20;  // of a large page
    if (bytes < usualSize) return;
    // Advice is for whole small pages. Where it is not taken, nothing is lost.
    const size_t page = size_t(sysconf(_SC_PAGESIZE)), offset = uintptr_t(memory) % page;
    madvise(static_cast<char*>(memory) - offset, bytes + offset, MADV_HUGEPAGE);
}

}  // namespace platform
