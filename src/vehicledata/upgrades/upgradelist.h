// The upgrades that a driver has bought for a car, and which of them are installed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class SmartFile;
struct MasFile;

struct UpgradeListEntry {
    std::string name;    // of the upgrade type
    uint64_t owned = 1;  // one bit for each level; level 0 is always owned
    int installed = 0;
};

class UpgradeList {
  public:
    static constexpr int levelCount = 64;

    std::vector<UpgradeListEntry> entries;

    int GetLevel(std::string_view name) const;  // the installed level
    bool HasLevel(std::string_view name, int level) const;
    void InstallLevel(std::string_view name, int level);  // the level is then owned as well
    void RemoveLevel(std::string_view name, int level);   // the highest one that is left gets installed

    // A block of lines NAME=installed,owned 0-31,owned 32-63. Reading appends to the list and ends with the
    // line that ends the block.
    void Write(SmartFile& file) const;
    void Read(MasFile& file);
    bool ReadLine(const std::string& text);  // false for a line without "="

  private:
    UpgradeListEntry* Find(std::string_view name);
    const UpgradeListEntry* Find(std::string_view name) const {
        return const_cast<UpgradeList*>(this)->Find(name);
    }
};
