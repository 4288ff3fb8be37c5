// Capital letters for texts that are read. Names that are compared have `UpperCase`, which knows no accents.
#pragma once

#include <string>
#include <string_view>

[[nodiscard]] std::string CapitalLetters(std::string_view latin1);
