#include "foundation/numbertext.h"

#include <cmath>
#include <cstdlib>

#include "foundation/text.h"

std::string FormatRoundTripNumber(double number) {
    if (std::isinf(number)) return number < 0 ? "-1e999" : "1e999";
    for (const int digits : {15, 16})
        if (std::string text = FormatText("%.*g", digits, number);
            std::strtod(text.c_str(), nullptr) == number)
            return text;
    return FormatText("%.17g", number);
}
