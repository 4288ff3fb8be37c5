// The CUSTOMDATA block of a widget as a table: one list of its values serves reading, writing and editing.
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
    std::variant<int*, float*, uint32_t*> value;  // the last is a colour
    std::string_view label;                       // in the builder's menu, before the value
    std::string_view prompt;
    int decimals = 6;  // of a real number in the menu
};
using CustomFields = std::span<const CustomField>;

void ReadCustomFields(ScriptLines& lines, CustomFields fields);
void WriteCustomFields(ScriptWriter& out, CustomFields fields);
void AddCustomFields(BuilderMenu& menu, CustomFields fields);  // an entry for each
// Shows the builder's menu again and again until it is left.
void EditCustomFields(std::string_view title, CustomFields fields);
