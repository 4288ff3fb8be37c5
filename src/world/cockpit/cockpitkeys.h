// Whether a line belongs to the cockpit: a vehicle file may hold such lines in place of a cockpit file.
#pragma once

#include <string_view>

[[nodiscard]] bool IsCockpitLine(std::string_view line);
