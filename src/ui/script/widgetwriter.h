// One widget in the text of a menu script.
#pragma once

#include <string_view>

#include "ui/location.h"

class Options_BaseGizmo;
class ScriptWriter;

// Its place counts from the corner of what holds it.
void WriteGizmo(ScriptWriter& out, const Options_BaseGizmo& gizmo, const MenuRect& holder,
                std::string_view blockKey = "Gizmo");
