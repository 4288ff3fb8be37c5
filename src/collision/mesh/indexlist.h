// A list of indices that is nearly always short, as that of the triangles at a vertex: it takes nothing from
// the heap until it has more than six.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>

class IndexList {
  public:
    IndexList() = default;
    IndexList(const IndexList& other) {
        for (const uint32_t index : other) push_back(index);
    }
    IndexList(IndexList&& other) noexcept { Swap(other); }
    IndexList& operator=(IndexList other) noexcept { return Swap(other), *this; }

    uint32_t* begin() { return more ? more.get() : few; }
    const uint32_t* begin() const { return more ? more.get() : few; }
    const uint32_t* end() const { return begin() + count; }
    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    uint32_t operator[](size_t place) const { return begin()[place]; }

    void clear() { count = 0; }
    void push_back(uint32_t index) {
        if (count == capacity) {
            auto larger = std::make_unique<uint32_t[]>(capacity *= 2);
            std::copy_n(begin(), count, larger.get());
            more = std::move(larger);
        }
        begin()[count++] = index;
    }
    void Remove(uint32_t index) { count = uint32_t(std::remove(begin(), begin() + count, index) - begin()); }
    void RemoveUnordered(uint32_t index) {  // the last index takes its place
        uint32_t* const found = std::find(begin(), begin() + count, index);
        if (found != end()) *found = begin()[--count];
    }

  private:
    void Swap(IndexList& other) {
        std::swap(more, other.more), std::swap(few, other.few);
        std::swap(count, other.count), std::swap(capacity, other.capacity);
    }

    std::unique_ptr<uint32_t[]> more;
    uint32_t few[6] = {};
    uint32_t count = 0, capacity = std::size(few);
};
