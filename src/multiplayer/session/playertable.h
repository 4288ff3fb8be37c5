// The players of the session, as each node has published itself, and whose each vehicle slot is.
#pragma once

#include <array>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "multiplayer/netplayerinfo.h"
#include "net/nettypes.h"

struct NetPlayer {
    int node = noNode;
    NetPlayerInfo info;
};

class PlayerTable {
  public:
    static constexpr int noSlot = GameEvent::noSlot;
    static constexpr int spareSlot = 71;  // given away last; events of nodes without a slot name it

    PlayerTable();
    void Clear();

    // --- the nodes ---
    std::span<const NetPlayer> GetEntries() const { return {entries.data(), count}; }
    const NetPlayer* FindNode(int node) const;
    const NetPlayer* FindDriver(int slot) const;  // its owner, when his record names it

    [[nodiscard]] std::vector<NetPlayer> CopyEntries() const;
    [[nodiscard]] std::optional<NetPlayer> GetPlayerInfo(int entry) const;
    [[nodiscard]] std::optional<NetPlayer> GetPlayerInfoOfNode(int node) const;
    [[nodiscard]] std::optional<NetPlayer> GetPlayerInfoOfSlot(int slot) const;
    [[nodiscard]] std::string GetNodeName(int node) const;  // "?" for a stranger
    [[nodiscard]] int GetPlayerInfoCount() const;
    [[nodiscard]] int GetEntryIndex(int node) const;  // -1 for a stranger
    [[nodiscard]] int GetMyEntryIndex() const;
    [[nodiscard]] int GetDriverCount() const { return Count(PlayerKind::driver); }
    [[nodiscard]] int GetPassengerCount() const { return Count(PlayerKind::passenger); }
    [[nodiscard]] int GetOccupiedVehicleCount() const { return GetDriverCount() + GetPassengerCount(); }

    // --- the slots; the AI's belong to the hosting node ---
    [[nodiscard]] int GetSlotOwner(int slot) const;   // `noNode` for a free one, and outside the field
    [[nodiscard]] int GetSlotOfNode(int node) const;  // the slot that a person drives there, else `noSlot`
    [[nodiscard]] bool IsSlotOwner(int node) const { return GetSlotOfNode(node) != noSlot; }
    [[nodiscard]] int GetMySlot() const;  // -1 without one

    // --- a host gives them out: that which has been free the longest, or -1 ---
    [[nodiscard]] int PickFreeSlot() const;
    [[nodiscard]] int PickFreeAISlot() const;
    [[nodiscard]] int CountFreeAISlots() const;
    void SetSlotOwner(int node, int slot, bool forAI = false);
    void ReleaseSlot(int slot);
    void AllowHandOver(int slot, int node);  // its driver has named that node as the next one
    void ForgetNode(int node);

    void RebuildNodeMaps();  // asks the network layer for every node's record
    void OnNodeData(int node, NodeKind kind, NetBytes data);

  private:
    struct Slot {
        int owner = noNode;
        bool ai = false;
        int nextDriver = noNode;
        int releaseOrder = 0;
    };
    int Count(PlayerKind kind) const;
    bool IsFree(int slot) const;
    int PickAmong(int first, int last) const;
    void GrantClaims();
    void RefuseClaim(NetPlayer& player);
    void FreeOrphanedSlot(int slot);
    void FollowClaims(uint32_t aiSlotMask);

    mutable std::recursive_mutex lock;
    std::vector<NetPlayer> entries;  // of fixed size, so that a rebuild reuses their texts' room
    size_t count = 0;
    std::vector<NetPlayer> delivered;  // the records that the network layer gives during a rebuild
    size_t deliveredCount = 0;
    std::array<Slot, VehicleSlot::fieldCount> slots;
    int releaseCounter = 0;
    NodeSet withoutSlot;  // drivers of which the log has been told
};
