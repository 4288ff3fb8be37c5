// Players who may not come back, kept in "bans.txt" of the user-data folder.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct BanEntry {
    std::string address;  // "a.b.c.d"
    int16_t uniqueId = -1;
    std::string name;

    bool operator==(const BanEntry&) const = default;
    // Whether the player is the banned one. Address, name and id need not all agree, so that changing one of
    // them does not help him.
    [[nodiscard]] bool Recognises(const BanEntry& player) const;
};

class BanList {
  public:
    bool LoadBans();  // also tells the network layer; false when there is a file that cannot be read
    void SaveBans();  // when there are new ones
    void AddBan(const BanEntry& player);
    // Called for a node that says it is ready. True when it is banned: the list has learnt what is new about
    // it, and the node has been booted.
    [[nodiscard]] bool TurnAway(int node, std::string_view name, int16_t uniqueId);
    void BanSlot(int slot);

    const std::vector<BanEntry>& GetEntries() const { return entries; }

  private:
    std::vector<BanEntry> entries, unsaved;
    std::vector<std::string> otherLines;  // lines that are no bans: they go back into the file as they were
};
