#include "ui/location.h"

#include "foundation/text.h"

void Options_BaseLocation::SetName(std::string_view text) { name = UpperCase(text); }

bool Options_BaseLocation::HasName(std::string_view text) const {
    return !text.empty() && TextEqualNoCase(name, text);
}
