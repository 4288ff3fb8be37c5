// Room for long lists that are filled at once: the machine hands out fresh memory much faster in large pages.
#pragma once

#include <cstddef>
#include <vector>

namespace platform {

void PreferLargePages(void* memory, size_t bytes);

template <class T>
void ReserveInLargePages(std::vector<T>& list, size_t count) {
    list.reserve(count);
    PreferLargePages(list.data(), list.capacity() * sizeof(T));
}

}  // namespace platform
