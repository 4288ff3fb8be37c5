// A list with room for a fixed number of elements inside itself, for code that must not allocate.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

template <class T, size_t capacity>
class BoundedList {
  public:
    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    T* data() { return items.data(); }
    const T* data() const { return items.data(); }
    T* begin() { return data(); }
    T* end() { return data() + count; }
    const T* begin() const { return data(); }
    const T* end() const { return data() + count; }
    T& operator[](size_t i) { return items[i]; }
    const T& operator[](size_t i) const { return items[i]; }
    T& back() { return items[count - 1]; }
    const T& back() const { return items[count - 1]; }

    void clear() { count = 0; }
    // A full list stays as it is and answers false.
    bool push_back(const T& item) { return insert(end(), item); }
    bool insert(T* before, T item) {
        if (count == capacity) return false;
        std::move_backward(before, end(), end() + 1);
        *before = item;
        ++count;
        return true;
    }
    void erase(T* item) {
        std::move(item + 1, end(), item);
        --count;
    }
    template <class Predicate>
    void erase_if(Predicate unwanted) {
        count = size_t(std::remove_if(begin(), end(), unwanted) - begin());
    }

  private:
    std::array<T, capacity> items{};
    size_t count = 0;
};
