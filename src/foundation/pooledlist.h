// A list of item pointers with a cursor, which owns those of its items that it is told to own.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

template <class Item>
class PooledList {
  public:
    PooledList() = default;
    PooledList(const PooledList&) = delete;
    PooledList& operator=(const PooledList&) = delete;
    ~PooledList() { Release(); }

    bool Append(Item* item, bool owned) {  // false for a null item, which is not added
        if (item) entries.push_back({item, owned});
        return item != nullptr;
    }
    bool Remove(const Item* item) {
        const auto found = std::find_if(entries.begin(), entries.end(),
                                        [&](const Entry& entry) { return entry.item == item; });
        if (found == entries.end()) return false;
        const int index = int(found - entries.begin());
        const Entry removed = *found;
        entries.erase(found);
        if (cursor >= index) --cursor;  // Next then gives the item that followed
        if (removed.owned) delete removed.item;
        return true;
    }
    void Release() {
        std::vector<Entry> old;
        old.swap(entries);
        cursor = -1;
        for (const Entry& entry : old)
            if (entry.owned) delete entry.item;
    }

    int Count() const { return int(entries.size()); }
    Item* GetAt(int i) const { return i >= 0 && i < Count() ? entries[size_t(i)].item : nullptr; }
    Item* At(int i) {  // moves the cursor there
        cursor = i >= 0 && i < Count() ? i : -1;
        return Current();
    }
    Item* First() { return At(0); }
    Item* Next() { return At(cursor + 1); }
    Item* Current() const { return GetAt(cursor); }

    template <class Less>
    void Sort(Less less) {  // stable
        std::stable_sort(entries.begin(), entries.end(),
                         [&](const Entry& a, const Entry& b) { return less(*a.item, *b.item); });
        cursor = -1;
    }

  private:
    struct Entry {
        Item* item;
        bool owned;
    };
    std::vector<Entry> entries;
    int cursor = -1;
};
