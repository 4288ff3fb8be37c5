// The nodes of a session and what each has published. A node's index is its place in the table.
#pragma once

#include <algorithm>

#include "net/nettypes.h"

struct NodeRecord {
    int id = noNode;
    NodeKind kind = NodeKind::none;
    std::vector<uint8_t> data{};
    uint8_t updateCounter = 0;  // rounds in which it is still to be sent

    [[nodiscard]] bool IsMarked() const { return updateCounter > 0; }
    void Mark() { updateCounter += updateCounter < UINT8_MAX; }
    void Unmark() { updateCounter -= IsMarked(); }
};

class NodeTable {
  public:
    std::vector<NodeRecord> records;

    [[nodiscard]] int IndexOf(int id) const {  // -1 when it is absent
        const auto found = std::ranges::find(records, id, &NodeRecord::id);
        return found == records.end() ? -1 : int(found - records.begin());
    }
    [[nodiscard]] NodeRecord* Find(int id) {
        const int index = IndexOf(id);
        return index < 0 ? nullptr : &records[index];
    }
    [[nodiscard]] NodeSet GetIds() const {
        NodeSet ids;
        for (const NodeRecord& record : records) ids.set(record.id);
        return ids;
    }
    [[nodiscard]] int GetSmallestFreeId() const {
        int id = 0;
        while (IndexOf(id) >= 0) ++id;
        return id;
    }
};
