// Numbers and seasons in the mod's definition.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class KeyValueNode;

// The fall-back stands for a missing node and for a value that is not finite.
[[nodiscard]] float GetNodeNumber(const KeyValueNode* node, float fallback);
[[nodiscard]] float GetSeasonNumber(std::string_view key, float fallback);  // by `FindSeasonKey`

// What it takes to enter a season.
struct SeasonOffer {
    std::string name, fullName, vehicleFilter;
    int32_t minExperience = 0, entryFee = 0;
};
[[nodiscard]] std::vector<SeasonOffer> ListSeasonOffers();  // of the loaded mod, in its order
