// The rules of the current series: the track's entry in the mod comes first, then the season, then
// "DefaultScoring".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

class KeyValueNode;

[[nodiscard]] const KeyValueNode* GetRulesNode(std::string_view key);  // none when there is no such rule
[[nodiscard]] std::optional<std::string_view> GetRuleText(std::string_view key);
// `GetRuleInt` and `GetRuleFloat` give `absent` when there is no such rule. A value that is no number reads
// as 0.
[[nodiscard]] int32_t GetRuleInt(std::string_view key, int32_t absent);
[[nodiscard]] float GetRuleFloat(std::string_view key, float absent);

[[nodiscard]] int GetFreeSettings();  // groups of settings that stay free when a setup is imposed
