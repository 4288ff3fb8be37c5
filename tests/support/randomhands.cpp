/*
 * Draws texts, numbers and acts from the one generator `dice`, so each draw shifts what the later
 * ones give. `WorkToolBars` picks a bar and one of its entries, then presses it or sets a value
 * that suits its type.
 */
#include "support/randomhands.h"

#include <cmath>
#include <limits>
#include <vector>

#include "platform/tweakbar.h"

using platform::BarValue;

std::string RandomHands::Text() {
    static const std::string texts[] = {
        "",        "A",     "12",   "-5",      "1e30",        "nan",          "a\"b", "x{",
        "}",       "; q",   "//x",  "LAYER=",  "=",           "a,b",          " ",    "%s%n",
        "(1,2,3)", "..\\x", "C:\\", "new.ini", "default.ini", "backdrop.tga", "MAIN", std::string(130, 'W')};
    return texts[Below(int(std::size(texts)))];
}

double RandomHands::Number() {
    constexpr double limit = std::numeric_limits<int32_t>::max();
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const double odd[] = {0, -1, 1e-30, 1e30, -1e30, limit, -limit, infinity, std::nan("")};
    // One in four is an odd value. The others are whole numbers from -1000 to 1000 times 0.001 to
    // 10, so they stay within 10000 either way.
    return OneIn(4) ? odd[Below(int(std::size(odd)))] : (Below(2001) - 1000) * std::pow(10, Below(5) - 3);
}

void RandomHands::WorkToolBars(const std::function<bool(std::string_view entry)>& mayTouch) {
    const auto& bars = platform::GetToolBars();
    // `Below` divides by its limit, so an empty list must return before the draw.
    if (bars.empty()) return;
    platform::ToolBar& bar = *bars[size_t(Below(int(bars.size())))];
    const std::vector<std::string> entries = bar.ListEntries();
    if (entries.empty() || bar.GetParameter("", "visible") == "false") return;
    const std::string entry = entries[size_t(Below(int(entries.size())))];
    if (bar.GetParameter(entry, "visible") == "false" || (mayTouch && !mayTouch(entry))) return;
    std::optional<BarValue> value = bar.GetValue(entry);
    if (!value) return void(bar.Press(entry));
    // Whole numbers get 0 to 11, which suits short lists of choices; other numbers get the wild
    // ones of `Number`.
    if (std::holds_alternative<std::string>(*value))
        bar.SetValue(entry, Text());
    else
        bar.SetValue(entry, std::holds_alternative<int32_t>(*value) ? double(Below(12)) : Number());
}
