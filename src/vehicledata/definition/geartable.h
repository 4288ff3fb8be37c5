// The pairs of tooth counts that a car's gear file offers.
#pragma once

#include <string_view>
#include <vector>

struct GearPair {
    int driving = 0, driven = 0;

    double GetRatio() const { return driving != 0 ? double(driven) / driving : 0; }
};

class GearTable {
  public:
    std::vector<GearPair> gears, finalDrives;  // shortest gear (greatest ratio) first
    GearPair bevel{30, 42};                    // multiplies every final drive

    // The table is empty afterwards when the file cannot be opened.
    void Read(std::string_view fileName);
    void Clear() { *this = GearTable(); }
    double GetFinalDriveRatio(int i) const;  // with the bevel pair; 0 when there is none
    GearPair GetGear(int i) const { return At(gears, i); }
    GearPair GetFinalDrive(int i) const { return At(finalDrives, i); }

  private:
    static GearPair At(const std::vector<GearPair>& list, int i) {
        return i >= 0 && size_t(i) < list.size() ? list[size_t(i)] : GearPair();
    }
};
