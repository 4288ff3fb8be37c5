// Finds a rule in the mod definition. Nothing here allocates memory, because the simulation step reads rules.
#include "racecontrol/rules/rules.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"

namespace {

// A node without a value reads as an empty string, so the number parsers below get a valid pointer
// and yield 0.
const char* GetValue(const KeyValueNode& node) { return node.value ? node.value->c_str() : ""; }

}  // namespace

const KeyValueNode* GetRulesNode(std::string_view key) {
    return FindKeyInTrees(key, GetSeasonRacesNode(), FindSeasonNode(),
                          contentSettings.root.Find("DefaultScoring"));
}

// A key that is present without a value gives an empty view, not nullopt. The view points into the
// node's own string, so it must not outlive the node.
std::optional<std::string_view> GetRuleText(std::string_view key) {
    const KeyValueNode* node = GetRulesNode(key);
    if (!node) return std::nullopt;
    return GetValue(*node);
}

int32_t GetRuleInt(std::string_view key, int32_t absent) {
    const KeyValueNode* node = GetRulesNode(key);
    if (!node) return absent;
    // Parsing in 64 bits and then clamping keeps large values from wrapping: "3000000000" gives
    // 2147483647.
    return int32_t(std::clamp<int64_t>(std::strtoll(GetValue(*node), nullptr, 10), INT32_MIN, INT32_MAX));
}

float GetRuleFloat(std::string_view key, float absent) {
    const KeyValueNode* node = GetRulesNode(key);
    if (!node) return absent;
    const float value = std::strtof(GetValue(*node), nullptr);
    // strtof accepts "inf" and "nan" and overflows to infinity. These become 0, not `absent`,
    // because the rule does exist.
    return std::isfinite(value) ? value : 0;
}

int GetFreeSettings() {
    constexpr int usual = 11, all = 255;
    const int free = GetRuleInt("FreeSettings", usual);
    // Out of range falls back to 11 instead of being clamped, so 300 and -1 both give 11, while 0
    // is accepted.
    return free >= 0 && free <= all ? free : usual;
}
