#include "platform/largepages.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>

namespace platform {

void PreferLargePages(void* memory, size_t bytes) {
    constexpr size_t usualSize = 2 << 20;  // of a large page
    if (bytes < usualSize) return;
    // `madvise` takes only addresses at which a page begins. Its failure does no harm.
    const size_t page = size_t(sysconf(_SC_PAGESIZE)), offset = uintptr_t(memory) % page;
    madvise(static_cast<char*>(memory) - offset, bytes + offset, MADV_HUGEPAGE);
}

}  // namespace platform
