// The nationalities of drivers. Profiles and network messages hold them by text or by index, so neither the
// texts nor their order may change.
#pragma once

#include <span>
#include <string_view>

[[nodiscard]] std::span<const std::string_view> GetNationalities();
[[nodiscard]] int GetNationalityIndex(std::string_view text);  // 0 for an unknown text
