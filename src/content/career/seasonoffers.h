// Reads numbers and the list of seasons from the mod's definition.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class KeyValueNode;

// Gives the fallback when there is no node, or when its value is not finite.
[[nodiscard]] float GetNodeNumber(const KeyValueNode* node, float fallback);
// The number of the node that `FindSeasonKey` finds for the key; the fallback when there is none or it is not
// finite.
[[nodiscard]] float GetSeasonNumber(std::string_view key, float fallback);

// A season that the player may enter, and what that takes.
struct SeasonOffer {
    std::string name, fullName, vehicleFilter;
    int32_t minExperience = 0, entryFee = 0;
};
[[nodiscard]] std::vector<SeasonOffer> ListSeasonOffers();  // the seasons of the loaded mod, in its order
