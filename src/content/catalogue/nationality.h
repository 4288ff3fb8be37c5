// The nationalities of drivers.
#pragma once

#include <string_view>

[[nodiscard]] int GetNationalityIndex(std::string_view text);  // 0 for an unknown one
