// Mod definitions and track databases may hold keys of any name, which the menus can show. So an unknown key
// is reported only when it looks like a misspelt one, and a value only when it is an impossible number or
// date.
#pragma once

#include <string_view>

class KeyValueNode;

// Writes a trace line for each such fault in the node and in its seasons.
void ReportContentFaults(const KeyValueNode& node, std::string_view fileName);
