#include "content/career/seasonoffers.h"

#include "content/career/career.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"

float GetNodeNumber(const KeyValueNode* node, float fallback) {
    if (!node || !node->value) return fallback;
    const float number = std::strtof(node->value->c_str(), nullptr);
    return std::isfinite(number) ? number : fallback;
}

float GetSeasonNumber(std::string_view key, float fallback) {
    return GetNodeNumber(FindSeasonKey(key), fallback);
}

std::vector<SeasonOffer> ListSeasonOffers() {
    std::vector<SeasonOffer> offers;
    for (const auto& node : contentSettings.root.children) {
        if (!TextEqualNoCase(node->name, "Season") || !node->value) continue;
        const auto text = [&](std::string_view key, std::string_view fallback = {}) {
            return std::string(node->GetValue(key).value_or(fallback));
        };
        const auto amount = [&](std::string_view key) {
            return AddSaturating(0, std::strtoll(text(key).c_str(), nullptr, 10));
        };
        offers.push_back({*node->value, text("FullSeasonName", *node->value), text("Vehicle Filter"),
                          amount("MinExperience"), amount("EntryFee")});
    }
    return offers;
}
