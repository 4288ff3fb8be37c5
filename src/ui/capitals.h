// Capital letters for texts that people read, accented letters included. `UpperCase`, which is meant for
// names that are compared, leaves those as they are.
#pragma once

#include <string>
#include <string_view>

[[nodiscard]] std::string CapitalLetters(std::string_view latin1);
