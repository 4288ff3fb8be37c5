// The CUSTOMDATA block of a widget as a table: one list of its values serves for reading, writing and editing
// them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

class BuilderMenu;
class ScriptLines;
class ScriptWriter;

struct CustomField {
    std::string_view key;
    std::variant<int*, float*, uint32_t*> value;  // a `uint32_t` is a colour
    std::string_view label;                       // stands before the value in the builder's menu
    std::string_view prompt;
    int decimals = 6;  // places after the point that the menu shows of a real number
};
using CustomFields = std::span<const CustomField>;

void ReadCustomFields(ScriptLines& lines, CustomFields fields);
void WriteCustomFields(ScriptWriter& out, CustomFields fields);
void AddCustomFields(BuilderMenu& menu, CustomFields fields);  // adds an entry for each field
// Shows the builder's menu again after each change, until the user leaves it.
void EditCustomFields(std::string_view title, CustomFields fields);
