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
    // Adds the brand to the table, even when its file is faulty.
    bool LoadBrandFile(std::string_view path);
    // A name with the folder of a car gives the brand in that folder, or else the nearest above it: two cars
    // may each have a brand of one name. Where no such brand lies there, and for a name without a folder, the
    // first brand of that name is given. A qualifier, if any, must match as well. Null, with a trace line,
    // when there is no such brand.
    const TireBrand* FindBrand(std::string_view name, std::optional<std::string_view> qualifier = {}) const;
    const TireBrand* GetBrandAt(int index) const { return brands.GetAt(index); }
    int Count() const { return brands.Count(); }

  private:
    PooledList<TireBrand> brands;
};

inline TireManager tireManager;
