// What the standard containers lack.
#pragma once

#include <algorithm>
#include <vector>

template <class T>
void AddOnce(std::vector<T*>& list, T* item) {
    if (std::ranges::find(list, item) == list.end()) list.push_back(item);
}
