// The table of tyre brands of the loaded mod.
#pragma once

#include <optional>
#include <string_view>

#include "foundation/pooledlist.h"
#include "tyre/tirebrand.h"

class TireManager {
  public:
    // Reads every brand file below the vehicles folder, those of the deepest folders first.
    void ScanBrands();
    void Clear() { brands.Release(); }
    // The brand is in the table whatever its file holds.
    bool LoadBrandFile(std::string_view path);
    // A name with the folder of a car gives the brand in that folder, or else the nearest above it: two cars
    // may each have a brand of one name. Where none lies there, and for a bare name, it is the first brand of
    // that name. Without a qualifier any brand will do. None, with a trace line, when there is none.
    const TireBrand* FindBrand(std::string_view name, std::optional<std::string_view> qualifier = {}) const;
    const TireBrand* GetBrandAt(int index) const { return brands.GetAt(index); }
    int Count() const { return brands.Count(); }

  private:
    PooledList<TireBrand> brands;
};

inline TireManager tireManager;
