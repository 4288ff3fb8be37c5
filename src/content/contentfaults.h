// Mod definitions and track databases may hold keys of any name, which the menus can show. So only those are
// told of that look like a misspelt one, and numbers and dates that cannot be.
#pragma once

#include <string_view>

class KeyValueNode;

// A trace line for each such key of the node and of its seasons.
void ReportContentFaults(const KeyValueNode& node, std::string_view fileName);
